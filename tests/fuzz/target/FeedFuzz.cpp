#include "FuzzedFeed.h"

#include <QCoreApplication>

#include <cstdint>

extern "C" int LLVMFuzzerInitialize(int *argc, char ***argv)
{
    static QCoreApplication application(*argc, *argv);
    return 0;
}

/// Called by the fuzzer with ever new bytes.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size)
{
    const QStringList failures = decodeFeed(QByteArrayView(data, qsizetype(size)));
    if (!failures.isEmpty())
        qFatal("%s", qPrintable(failures.join(u'\n')));
    return 0;
}
