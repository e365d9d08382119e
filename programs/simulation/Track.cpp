#include "Track.h"

#include <array>

using namespace Qt::Literals::StringLiterals;

namespace feed {

namespace {

constexpr int InchesPerMile = 63360;
constexpr int Trap = 2362; // 60 m: a section below 70 m counts as a speed trap
constexpr int PitMouth = 1575; // the lane's end lines lie 40 m from their neighbours on the track
constexpr int PitLines = 3;
constexpr int TrapLines = 2;

struct Shape
{
    QString name;
    int length;
    int rejoin; // distance of the first line after the pit exit
    int entry; // what is left of the lap at the last line, where the pit lane turns off
    int topSpeed;
    std::array<int, 12> speeds; // round the lap, 1000 the average
};

const Shape &shapeOf(bool oval)
{
    static const Shape road{u"Ostrand Park"_s,
                            InchesPerMile * 137 / 40,
                            15700,
                            16500,
                            1500,
                            {1350, 1150, 1300, 800, 650, 1050, 1250, 750, 900, 1100, 800, 1250}};
    static const Shape speedway{
        u"Velden Speedway"_s,
        InchesPerMile * 3 / 2,
        12600,
        12600,
        1050,
        {1030, 1010, 980, 970, 1000, 1030, 1030, 1010, 980, 970, 1000, 1030}};
    return oval ? speedway : road;
}

/// Lines T1, T2, ... round the lap, with a trap's second line behind the first and the third.
void layLines(Track &track, const Shape &shape, int sectors)
{
    const int between = track.length - shape.rejoin - shape.entry;
    for (int i = 0; i < sectors; ++i) {
        const QString name = u"T%1"_s.arg(i + 1);
        const int distance =
            i == 0 ? 0 : shape.rejoin + int(qint64(between) * (i - 1) / (sectors - 2));
        if (i == 1)
            track.rejoin = int(track.lines.size());
        track.lines.push_back({name, distance});
        if (i == 0 || i == 2)
            track.lines.push_back({name + u'T', distance + Trap});
    }
}

/// The lap time is shared out by length and speed; what rounding leaves goes to the last part.
void shareLapTime(Track &track, const Shape &shape)
{
    std::vector<qint64> weights;
    qint64 total = 0;
    for (size_t i = 0; i < track.lines.size(); ++i) {
        const int from = track.lines[i].distance;
        const int to = i + 1 < track.lines.size() ? track.lines[i + 1].distance : track.length;
        const size_t part = (qint64(from) + to) / 2 * shape.speeds.size() / track.length;
        const int speed = to - from == Trap ? shape.topSpeed : shape.speeds[part];
        weights.push_back(qint64(to - from) * 1000000 / speed);
        total += weights.back();
    }
    int left = 1000000;
    for (const qint64 weight : weights) {
        track.shares.push_back(int(weight * 1000000 / total));
        left -= track.shares.back();
    }
    track.shares.back() += left;
}

void nameSections(Track &track, int sectors)
{
    const auto lineOf = [&track](int sector) {
        const QString name = u"T%1"_s.arg(sector + 1);
        return int(std::find_if(track.lines.begin(), track.lines.end(),
                                [&name](const TimeLine &line) { return line.name == name; })
                   - track.lines.begin());
    };
    const auto add = [&track](const QString &name, int start, int end) {
        const int length = track.lines[end].distance - track.lines[start].distance;
        track.sections.push_back({name, start, end, length > 0 ? length : length + track.length});
    };
    add(u"LAP"_s, 0, track.pitControl());
    for (int i = 0; i < sectors; ++i)
        add(u"S%1"_s.arg(i + 1, 2, 10, QChar(u'0')), lineOf(i), lineOf((i + 1) % sectors));
    for (int i = 0; i < 3; ++i)
        add(u"I%1"_s.arg(i + 1), lineOf(i * sectors / 3), lineOf((i + 1) * sectors / 3 % sectors));
    add(u"SP1"_s, 0, 1);
    add(u"SP2"_s, lineOf(2), lineOf(2) + 1);
    add(u"PIT"_s, track.pitIn(), track.pitOut());
}

} // namespace

int fewestLines()
{
    return 4 + TrapLines + PitLines;
}

int mostLines(bool oval)
{
    return oval ? 20 : 40;
}

Track makeTrack(bool oval, int lines)
{
    const Shape &shape = shapeOf(oval);
    const int sectors = std::clamp(lines, fewestLines(), mostLines(oval)) - TrapLines - PitLines;
    Track track;
    track.name = shape.name;
    track.oval = oval;
    track.length = shape.length;
    layLines(track, shape, sectors);
    shareLapTime(track, shape);
    // A line in the pit lane bears the number of the line beside it on the track.
    track.lines.push_back({u"P%1"_s.arg(sectors), track.length - shape.entry + PitMouth});
    track.lines.push_back({u"P1"_s, 0});
    track.lines.push_back({u"P2"_s, shape.rejoin - PitMouth});
    nameSections(track, sectors);
    return track;
}

} // namespace feed
