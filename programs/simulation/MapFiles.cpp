#include "MapFiles.h"

#include <QDir>
#include <QLineF>
#include <QSaveFile>

#include <cmath>

using namespace Qt::Literals::StringLiterals;

namespace feed {

namespace {

using Line = std::vector<QPointF>;

constexpr double MetresPerInch = 0.0254;

/// The polygon whose corners are rounded off, in any unit; it begins at the control line.
Line cornersOf(bool oval)
{
    if (oval)
        return {{0, 0},    {30, 0},   {52, 0},   {64, 14},  {64, 32}, {52, 46}, {30, 46},
                {-30, 46}, {-52, 46}, {-64, 32}, {-64, 14}, {-52, 0}, {-30, 0}};
    return {{0, 0},    {-40, 0},  {-62, 0},  {-70, 14}, {-56, 26}, {-62, 44}, {-74, 62}, {-60, 74},
            {-40, 62}, {-30, 40}, {-12, 30}, {2, 44},   {-4, 64},  {10, 78},  {34, 76},  {66, 72},
            {76, 58},  {58, 50},  {34, 50},  {30, 34},  {52, 28},  {70, 20},  {66, 0},   {40, 0}};
}

/// Cuts every corner off, again and again. The first point stays.
Line rounded(Line corners)
{
    corners.push_back(corners.front());
    for (int pass = 0; pass < 6; ++pass) {
        Line finer{corners.front()};
        for (size_t i = 1; i < corners.size(); ++i) {
            finer.push_back(corners[i - 1] * 0.75 + corners[i] * 0.25);
            finer.push_back(corners[i - 1] * 0.25 + corners[i] * 0.75);
        }
        finer.push_back(corners.back());
        corners = finer;
    }
    return corners;
}

/// Scaled to the length, with a point for each metre.
Line byMetres(const Line &curve, double metres)
{
    double length = 0;
    for (size_t i = 1; i < curve.size(); ++i)
        length += QLineF(curve[i - 1], curve[i]).length();
    Line points;
    double done = 0;
    for (size_t i = 1; i < curve.size(); ++i) {
        const QLineF piece(curve[i - 1] * metres / length, curve[i] * metres / length);
        while (double(points.size()) < done + piece.length())
            points.push_back(piece.pointAt((double(points.size()) - done) / piece.length()));
        done += piece.length();
    }
    return points;
}

/// The track, but for the way from its last line to the one where cars rejoin.
Line withPitLane(const Track &track, const Line &points)
{
    const double entry = track.lines[size_t(track.lastLine())].distance * MetresPerInch;
    const double exit = track.lines[size_t(track.rejoin)].distance * MetresPerInch;
    const double aside = track.oval ? 40 : -70; // in the infield
    Line lane = points;
    for (size_t metre = 0; metre + 1 < points.size(); ++metre) {
        const double inLane = std::max(double(metre) - entry, exit - double(metre));
        const double part = std::clamp(inLane / 100, 0.0, 1.0);
        const QPointF ahead = points[metre + 1] - points[metre];
        lane[metre] += QPointF(-ahead.y(), ahead.x()) * aside * part * part * (3 - 2 * part);
    }
    lane.back() = lane.front();
    return lane;
}

bool write(const QString &fileName, const QString &text)
{
    QSaveFile file(fileName);
    return file.open(QIODevice::WriteOnly) && file.write(text.toUtf8()) >= 0
        && file.flush() // commit() alone takes an empty file on a full disk for a success
        && file.commit();
}

QString asCsv(const Line &points)
{
    QString text;
    for (size_t metre = 0; metre < points.size(); ++metre)
        text += u"%1,%1,%2,%3\n"_s.arg(metre)
                    .arg(points[metre].x(), 0, 'f', 2)
                    .arg(points[metre].y(), 0, 'f', 2);
    return text + u'\n'; // the last line of a map file is no point
}

} // namespace

bool writeMapFiles(const Track &track, const QString &fileName)
{
    const QFileInfo file(fileName);
    const QString stem = file.path() + u'/' + file.completeBaseName();
    const Line points = byMetres(rounded(cornersOf(track.oval)), track.length * MetresPerInch);
    return QDir().mkpath(file.path()) && write(fileName, asCsv(points))
        && write(stem + u"_Pit.csv"_s, asCsv(withPitLane(track, points)));
}

} // namespace feed
