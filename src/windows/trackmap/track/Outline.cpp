/*
 * Finds, reads and reshapes the outlines of track and pit lane that all maps share. A name from
 * the user goes through findOutlineFile, which may unpack an archive and changes the name to that
 * of the track's file; loadOutlines then fills the two global outlines from it and the pit file.
 * makeCircles builds the pair that stands in for a map, and turnOutline moves the start of an
 * outline that has been read.
 */
#include "Outline.h"

#include "Archive.h"
#include "MapsFolder.h"
#include "Numbers.h"
#include "Paths.h"
#include "TextLiterals.h"
#include "TextTools.h"
#include "TrackDistances.h"

#include <QFile>
#include <QFileInfo>
#include <QTextStream>

#include <cmath>
#include <numbers>

Outline TrackOutline, PitOutline, CircleOutline, CirclePitOutline;

namespace {

constexpr int MostPoints = 200'000; ///< no lap is 200 km long
constexpr qint64 LargestArchive = 64 << 20;
constexpr double Farthest = 1e8; ///< metres: world coordinates fit, and sums keep to 32 bits

bool takeNumber(QString &line, double &value)
{
    // The comparison is false for a NaN as well, so none gets into an outline.
    return feedNumber(ExtractField(u","_qs, line).trimmed(), value) && std::abs(value) < Farthest;
}

bool readPoint(QString line, bool isPit, TTrackArray &point)
{
    // The first column is skipped: "7,12.0,3.5,-8.1,0,T" gives distance 12, X 3.5, Y -8.1, extra 0
    // and a vertex.
    ExtractField(u","_qs, line);
    if (!takeNumber(line, point.Distance) || !takeNumber(line, point.X)
        || !takeNumber(line, point.Y))
        return false;
    if (isPit || line.isEmpty())
        return true;
    const bool isNumber = takeNumber(line, point.Extra);
    point.IsVertex = ExtractField(u","_qs, line) == u"T";
    return isNumber;
}

/// False at a line that is no point. The last line of a file never is one.
bool readPoints(QFile &file, bool isPit, Outline &outline)
{
    // The loop at the end fills up to one point more than a multiple of three: 101 points become
    // 103, and the two new ones lie at the first place with the last distance.
    QTextStream text(&file);
    for (QString line = text.readLine(); !text.atEnd(); line = text.readLine()) {
        if (line.isEmpty())
            continue;
        TTrackArray point;
        if (outline.size() >= MostPoints || !readPoint(line, isPit, point))
            return false;
        outline.push_back(point);
    }
    // On paper it is a chain of curves, of three points each.
    while (outline.size() % 3 != 1 && !outline.empty())
        outline.push_back({outline.back().Distance, outline.front().X, outline.front().Y});
    return true;
}

Outcome badLine(const QString &what, const QString &fileName, Outline &outline)
{
    const size_t line = std::exchange(outline, {}).size() + 1;
    return {false, u"error in %1:%2 on line %3"_qs.arg(what, fileName, QString::number(line))};
}

/// Only in the file's own name: a folder may be called "Grand_Pits".
void removePitMark(QString &fileName)
{
    // The search starts where the folder part ends, and the 4 removed below is the length of the
    // mark.
    const qsizetype mark =
        fileName.indexOf(u"_Pit", fileName.size() - QFileInfo(fileName).fileName().size());
    if (mark >= 0)
        fileName.remove(mark, 4);
}

Outline circle(double metres, double radius)
{
    Outline outline(size_t(std::clamp(roundToInt32(metres), 0, MostPoints)));
    for (size_t index = 0; index < outline.size(); ++index) {
        const double angle = 2 * std::numbers::pi * double(index) / metres;
        // Point 0 is the leftmost one, and the way goes on over the top, as Y grows upwards.
        outline[index] = {double(index), -radius * std::cos(angle), radius * std::sin(angle)};
    }
    return outline;
}

} // namespace

Outcome findOutlineFile(QString &fileName)
{
    if (fileName.endsWith(u".zip", Qt::CaseInsensitive)) {
        const QStringList maps = filesInArchive(fileName, u"*.csv"_qs);
        if (maps.isEmpty())
            return {false, u"No mapfile in archive. Please select another file."_qs};
        // It may come from anywhere, and settings lie beside the maps.
        const QString folder =
            folderPath(MapsFolder + QFileInfo(fileName).completeBaseName() + u"_map"_qs);
        const QStringList masks{u"*.csv"_qs, u"*.ini"_qs};
        if (const Outcome unpacked = extractArchive(fileName, folder, LargestArchive, masks);
            !unpacked)
            return unpacked;
        fileName = folder + filePath(maps.first());
    }
    removePitMark(fileName);
    const QString outlineFile = changeExtension(fileName, u".csv"_qs);
    // A definition file without an outline beside it keeps its own name.
    if (fileName.endsWith(u".ini", Qt::CaseInsensitive) && QFile::exists(outlineFile))
        fileName = outlineFile;
    return {QFileInfo(fileName).isFile(), u"Could not find map file:"_qs + fileName};
}

Outcome loadOutlines(const QString &fileName)
{
    // Both are emptied before anything can fail, so that readMap can tell by an empty track that
    // it has to put the former map back.
    TrackOutline.clear();
    PitOutline.clear();
    QFile track(fileName);
    if (!track.open(QIODevice::ReadOnly))
        return {false, u"Error loading track map!"_qs};
    if (!readPoints(track, false, TrackOutline))
        return badLine(u"trackmap"_qs, fileName, TrackOutline);

    QFile pit(changeExtension(fileName, u"_Pit.csv"_qs));
    // Without a pit file the pit lane runs on the track, and pitLaneMetres then gives 0. A pit
    // file with a bad line empties only the pit outline; the track stays loaded.
    if (!pit.open(QIODevice::ReadOnly))
        PitOutline = TrackOutline;
    else if (!readPoints(pit, true, PitOutline))
        return badLine(u"Pitmap"_qs, fileName, PitOutline);
    return {true, {}};
}

double milesOf(const Outline &outline)
{
    return std::round(double(outline.size()) / MetresPerMile * 10'000) / 10'000;
}

double pitLaneMetres(bool behindLine)
{
    // Its points don't keep step with those of the track.
    constexpr int Near = 50;
    constexpr double SamePlace = 3;
    const int size = int(std::min(TrackOutline.size(), PitOutline.size()));
    // Compares one pit point with the track points up to 50 indices to either side.
    const auto isOnTrack = [size](int metre) {
        const TTrackArray &place = PitOutline[size_t(metre)];
        for (int beside = std::max(0, metre - Near); beside < std::min(size, metre + Near);
             ++beside)
            if (const TTrackArray &point = TrackOutline[size_t(beside)];
                std::hypot(point.X - place.X, point.Y - place.Y) < SamePlace)
                return true;
        return false;
    };
    // Walks away from the control line until the pit lane meets the track. With 4,000 points, way
    // 120 looks at point 120 behind the line and at point 3,879 before it; half a lap without a
    // meeting gives 0.
    for (int way = 0; way < size / 2; ++way)
        if (isOnTrack(behindLine ? way : size - 1 - way))
            return way;
    return 0;
}

void makeCircles(double miles)
{
    const double metres = miles * MetresPerMile;
    const double radius = metres / (2 * std::numbers::pi);
    CircleOutline = circle(metres, radius);
    // It has as many points as the track's circle, so equal indices lie at the same angle.
    CirclePitOutline = circle(metres, 0.8 * radius);
}

void turnOutline(Outline &outline, double metres, double lapMetres)
{
    if (outline.size() < 2)
        return;
    // The last point lies where the first one does.
    const size_t last = outline.size() - 1;
    // Points are read from places that the loop has already overwritten, hence the copy.
    const Outline former = outline;
    for (size_t index = 0; index <= last; ++index) {
        // Metres must not be negative. With last = 4,000 and 100 metres, index 0 takes point 100
        // and index 3,901 takes point 1, not point 0, which would repeat the place of point 4,000.
        // Index 4,000 takes point 100 again, so the outline stays closed.
        const size_t from = index + size_t(metres);
        TTrackArray &point = outline[index] = former[from == 0 ? 0 : (from - 1) % last + 1];
        point.Distance += (point.Distance < metres ? lapMetres : 0) - metres;
    }
    outline.front().IsVertex |= former.front().IsVertex; // it says how the outline is drawn
}
