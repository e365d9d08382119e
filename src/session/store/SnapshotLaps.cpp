#include "SnapshotLaps.h"

#include "Paths.h"
#include "Snapshot.h"
#include "TextLiterals.h"

#include <QFile>

namespace {

void addLaps(const TCompetitorInfo &car, SnapshotLaps &laps)
{
    for (int lap = 1; lap < car.LapList.size(); ++lap)
        if (const qint64 time = car.LapList[lap].LapTime; time > 0)
            laps.insert({car.Number, lap}, time);
}

template <class Part>
bool skipPart(QIODevice &stream)
{
    RecordReader reader(stream, RecordReader::Texts::WithoutPool);
    Part part;
    reader.read(part);
    return reader.finish();
}

/// Nothing for a file that holds no snapshot.
std::optional<SnapshotLaps> readLaps(const QString &path)
{
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    InflatingDevice stream(file);
    if (!skipPart<TTrackData>(stream) || !skipPart<TSessionInfo>(stream))
        return {};
    SnapshotLaps laps;
    RecordReader reader(stream, RecordReader::Texts::WithoutPool);
    for (int cars = reader.arraySize<TCompetitorInfo>(); cars > 0 && !reader.hasFailed(); --cars) {
        TCompetitorInfo car;
        reader.read(car);
        addLaps(car, laps);
    }
    return reader.hasFailed() ? std::optional<SnapshotLaps>() : laps;
}

} // namespace

SnapshotLaps lapsOf(const ArrayOfCompetitors &cars)
{
    SnapshotLaps laps;
    for (const TCompetitorInfo &car : cars)
        addLaps(car, laps);
    return laps;
}

bool holdsAll(const SnapshotLaps &laps, const SnapshotLaps &others)
{
    qsizetype equal = 0;
    for (auto lap = others.begin(); lap != others.end(); ++lap) {
        const auto found = laps.find(lap.key());
        if (found == laps.end())
            return false;
        equal += *found == *lap;
    }
    return equal * 2 >= others.size();
}

WrittenSnapshot keepSnapshot(const QString &name, const SnapshotLaps &laps,
                             DeflatingDevice &snapshot)
{
    QString file = name;
    for (int number = 0; QFile::exists(file); ++number) {
        const std::optional<SnapshotLaps> stored = readLaps(file);
        if (stored && holdsAll(laps, *stored))
            break;
        if (stored && holdsAll(*stored, laps))
            return {file, {true}};
        file = changeExtension(name, u"_%1.bin"_qs.arg(number));
    }
    return {file, writeSnapshotFile(file, snapshot)};
}
