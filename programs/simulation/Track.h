#pragma once

#include <QString>

#include <vector>

namespace feed {

/// Distances and lengths are inches, 63360 to the mile.
struct TimeLine
{
    QString name;
    int distance; // from the control line, in the direction of the race
};

struct Section
{
    QString name;
    int start; // index of the time line
    int end;
    int length;
};

struct Track
{
    QString name;
    bool oval = false;
    int length = 0;
    /// First the lines on the track, the control line at 0, then pit-in, pit control and pit-out.
    std::vector<TimeLine> lines;
    /// The whole lap, the sectors that add up to it, longer parts, speed traps, the pit lane.
    std::vector<Section> sections;
    /// From each line on the track to the next: its part of the lap time, in millionths.
    std::vector<int> shares;
    /// The first line that a car reaches after the pit lane.
    int rejoin = 0;

    int lastLine() const { return int(shares.size()) - 1; }
    int pitIn() const { return int(shares.size()); }
    int pitControl() const { return pitIn() + 1; }
    int pitOut() const { return pitIn() + 2; }
    bool inPitLane(int line) const { return line >= pitIn(); }
    /// Crossing it ends a lap and starts the next.
    bool endsLap(int line) const { return line == 0 || line == pitControl(); }
    /// The pit lane and the lap's last sections end after the crossing of a control line.
    bool endsInNextLap(const Section &section) const
    {
        return endsLap(section.end) || section.end == pitOut();
    }
};

/// How many time lines a track can have, those of the pit lane and the speed traps included.
int fewestLines();
int mostLines(bool oval);
Track makeTrack(bool oval, int lines);

} // namespace feed
