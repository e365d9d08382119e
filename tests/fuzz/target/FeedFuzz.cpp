#include "FuzzedFeed.h"
#include "RecordMutator.h"

#include <QCoreApplication>

#include <cstdint>

// What the fuzzer calls, and what it offers.

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t *data, std::size_t size, std::size_t maxSize);

extern "C" int LLVMFuzzerInitialize(int *argc, char ***argv)
{
    static QCoreApplication application(*argc, *argv);
    return 0;
}

/// Changes of single bytes rarely get past the checks of a record, so most keep to its fields.
extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t *data, std::size_t size,
                                               std::size_t maxSize, unsigned seed)
{
    if (seed % 4 == 0)
        return LLVMFuzzerMutate(data, size, maxSize);
    const QByteArray feed(reinterpret_cast<const char *>(data), qsizetype(size));
    const QByteArray mutated = mutateRecords(feed, seed).left(qsizetype(maxSize));
    std::copy(mutated.begin(), mutated.end(), data);
    return std::size_t(mutated.size());
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size)
{
    const QStringList failures = decodeFeed(QByteArrayView(data, qsizetype(size)));
    if (!failures.isEmpty())
        qFatal("%s", qPrintable(failures.join(u'\n')));
    return 0;
}
