#include "TrackDistances.h"

#include "Model.h"
#include "ModelSettings.h"
#include "PitLane.h"
#include "Registry.h"

#include <QFileInfo>

#include <cmath>

double lapMetres()
{
    return TrackRecord.TrackLength * MetresPerMile;
}

double distanceOf(const QString &TimeLine)
{
    const int index = FindOrAddTimeLine(TimeLine, false);
    return index < 0 ? -1 : TrackRecord.TimeLines[index].Distance;
}

double milesBetween(double start, double end)
{
    const double metres = end - start + (end > start ? 0 : lapMetres());
    return metres < 0 || metres > lapMetres() + 1 ? 0 : metres / MetresPerMile;
}

bool isPlaceholder(const TSectionData &section)
{
    return section.Name.isEmpty() || section.Name == u"STOPTIME";
}

namespace {

bool isControlLine(const QString &name)
{
    return !name.isEmpty()
        && (name == TrackRecord.ControlLine || name == TrackRecord.PitControlLine);
}

/// The usual name takes the place of a control line that the track doesn't have.
void nameControlLine(QString &line, const QString &usual)
{
    if (FindOrAddTimeLine(line, false) < 0 && !QFileInfo(TrackMapFile).fileName().contains(u"_PQ"))
        line = usual;
}

/// Works out distances from one section to the next. Sections named "L..." run beside others over
/// a longer way, so that lines take their distances from them last.
class Placement
{
public:
    explicit Placement(bool renew) : m_renew(renew) {}

    void addLines();
    void moveOrigin();
    void place();

private:
    enum class Give { Nothing, Missing, Renewed };

    double lifted(double distance) const { return distance < 0 ? distance + m_lap : distance; }
    double wrapped(double distance) const
    {
        if (m_lap <= 0)
            return distance;
        // Lengths are rounded: what ends a little behind the control line ends at it.
        return distance < m_lap + 0.5 ? std::min(distance, m_lap) : std::fmod(distance, m_lap);
    }
    static double length(const TSectionData &section) { return section.Length * MetresPerMile; }
    static bool isLong(const TSectionData &section) { return section.Name.startsWith(u'L'); }
    static bool fits(const TSectionData &section)
    {
        return section.Length < TrackRecord.TrackLength;
    }

    void addLine(const QString &name, double distance);
    void addBlendLine(const QString &name, const QString &other);
    void give(const QString &line, double distance, Give what);
    bool placeFromStart(TSectionData &section, Give what);
    bool placeFromEnd(TSectionData &section, Give what);
    void placeAtControlLine(TSectionData &section);
    void placeLines(const TSectionData &section);
    void placeEnds(TSectionData &section);

    /// The user's own sections are measured by their lines, and so can't place them.
    static bool hasLength(const TSectionData &section)
    {
        return !isPlaceholder(section) && (section.FromFeed || !section.SectionType.contains(u'C'));
    }
    template <class Step>
    static void forEach(Step step)
    {
        for (TSectionData &section : TrackRecord.Sections)
            if (hasLength(section))
                step(section);
    }

    const bool m_renew;
    const double m_lap = lapMetres();
};

void Placement::addLine(const QString &name, double distance)
{
    if (name.isEmpty() || FindOrAddTimeLine(name, false) >= 0)
        return;
    const int index = FindOrAddTimeLine(name, true);
    if (index < 0)
        return;
    TrackRecord.TimeLines[index].Enabled = true;
    TrackRecord.TimeLines[index].Distance = distance;
}

void Placement::addLines()
{
    for (const TSectionData &section : TrackRecord.Sections) {
        if (isPlaceholder(section))
            continue;
        const auto add = [&](const QString &line, double distance) {
            addLine(line, !m_renew ? 0 : isLong(section) ? -1 : distance);
        };
        add(section.StartLine, section.StartDistance);
        add(section.EndLine, section.EndDistance);
    }
}

/// When another line has become the control line, the distances still count from the former one.
void Placement::moveOrigin()
{
    const double origin = distanceOf(TrackRecord.ControlLine);
    if (m_lap <= 0 || origin <= 0 || origin >= m_lap)
        return;
    const auto move = [&](double &distance) {
        if (distance >= 0)
            distance = lifted(distance - origin);
    };
    for (TSectionData &section : TrackRecord.Sections) {
        move(section.StartDistance);
        move(section.EndDistance);
    }
    for (TTimeLine &line : TrackRecord.TimeLines)
        move(line.Distance);
}

void Placement::give(const QString &line, double distance, Give what)
{
    const int index = FindOrAddTimeLine(line, false);
    if (index < 0 || what == Give::Nothing)
        return;
    double &known = TrackRecord.TimeLines[index].Distance;
    if (known < 0 || what == Give::Renewed)
        known = isControlLine(line) ? 0 : distance;
}

void Placement::placeAtControlLine(TSectionData &section)
{
    const Give what = m_renew ? Give::Renewed : Give::Missing;
    if (isControlLine(section.StartLine)) {
        section.StartDistance = 0;
        section.EndDistance = length(section);
        give(section.StartLine, 0, what);
        give(section.EndLine, section.EndDistance, what);
    }
    if (isControlLine(section.EndLine) && m_lap > 0) {
        section.EndDistance = m_lap;
        section.StartDistance = std::max(0.0, m_lap - length(section));
        // The whole lap may still lead from a former control line to that in the pit lane.
        const bool isLap = section.Name == u"LAP";
        give(section.StartLine, section.StartDistance, isLap ? Give::Missing : what);
        give(section.EndLine, 0, what);
    }
}

bool Placement::placeFromStart(TSectionData &section, Give what)
{
    const double start = distanceOf(section.StartLine);
    if (section.EndDistance >= 0 || start < 0)
        return false;
    section.StartDistance = start;
    section.EndDistance = wrapped(start + length(section));
    give(section.EndLine, section.EndDistance, what);
    return true;
}

bool Placement::placeFromEnd(TSectionData &section, Give what)
{
    const double end = distanceOf(section.EndLine);
    if (section.EndDistance >= 0 || end < 0)
        return false;
    section.EndDistance = end;
    section.StartDistance = lifted(end - length(section));
    give(section.StartLine, section.StartDistance, what);
    return true;
}

/// For a line that no section has placed, but that begins or ends one.
void Placement::placeLines(const TSectionData &section)
{
    const double start = distanceOf(section.StartLine);
    const double end = distanceOf(section.EndLine);
    if (!fits(section))
        return;
    if (start >= 0 && end < 0)
        give(section.EndLine, wrapped(start + length(section)), Give::Missing);
    else if (start < 0 && end > 0)
        give(section.StartLine, wrapped(lifted(end - length(section))), Give::Missing);
}

void Placement::placeEnds(TSectionData &section)
{
    const double start = distanceOf(section.StartLine);
    if (section.EndDistance < 0)
        section.EndDistance = distanceOf(section.EndLine);
    if (section.EndDistance < 0 && start >= 0 && fits(section))
        section.EndDistance = start + length(section);
    if (section.StartDistance < 0)
        section.StartDistance = start;
    section.EndDistance = wrapped(section.EndDistance);
    section.StartDistance = wrapped(section.StartDistance);
}

void Placement::addBlendLine(const QString &name, const QString &other)
{
    if (!other.isEmpty()) // else it is only the usual name, which this track need not have
        addLine(name, distanceOf(other));
}

void Placement::place()
{
    forEach([this](TSectionData &section) {
        placeAtControlLine(section);
        // In the pit lane the way is not that of the track.
        const bool inPit = isPitLine(section.StartLine) || isPitLine(section.EndLine);
        if (!inPit)
            placeFromStart(section, m_renew ? Give::Renewed : Give::Missing);
        placeFromEnd(section, isLong(section) ? Give::Nothing : Give::Missing);
    });
    addBlendLine(BlendLine, BlendTrackLine);
    addBlendLine(BlendTrackLine, BlendLine);

    const auto join = [this](TSectionData &section, Give what) {
        if (!placeFromEnd(section, what) && fits(section))
            placeFromStart(section, what);
    };
    for (int index = TrackRecord.Sections.size() - 1; index >= 0; --index) {
        TSectionData &section = TrackRecord.Sections[index];
        if (hasLength(section))
            join(section, isLong(section) ? Give::Nothing : Give::Missing);
    }
    forEach([&](TSectionData &section) { join(section, Give::Missing); });
    forEach([this](const TSectionData &section) { placeLines(section); });

    FindOrAddTimeLine(StintStartLine, true);
    FindOrAddTimeLine(StintEndLine, true);
    for (TTimeLine &line : TrackRecord.TimeLines) {
        // Where nothing places the end of the pit lane, a car behind it has the lap before it.
        const bool isUnplacedExit = line.Distance < 0 && line.Name == PitOutLine;
        line.Distance =
            isControlLine(line.Name) || isUnplacedExit ? 0 : wrapped(lifted(line.Distance));
    }
    forEach([this](TSectionData &section) { placeEnds(section); });
}

} // namespace

void placeTrack(bool renew)
{
    Placement placement(renew);
    placement.addLines();
    nameControlLine(TrackRecord.ControlLine, u"SF"_qs);
    nameControlLine(TrackRecord.PitControlLine, u"SFP"_qs);
    placement.moveOrigin();
    placement.place();
}
