#include "ColumnSets.h"

#include "CarFigures.h"
#include "ColumnTitles.h"
#include "Model.h"
#include "ModelSettings.h"
#include "RunningOrders.h"
#include "ScoreboardRows.h"
#include "SettingsSection.h"
#include "StartUp.h"
#include "TextTools.h"
#include "Vocabulary.h"

#include <QFile>

namespace {

QStringList split(const QString &titles)
{
    return titles.split(u'|');
}

QString titleKey(int column)
{
    return u"ColumnTitle_%1"_qs.arg(column);
}

QString columnSetFile(const QString &name)
{
    return DataFolder + name + u".fields"_qs;
}

QStringList ovalQualifyingTitles(int laps)
{
    QStringList titles = split(u"QRank|Nr|Name|QTotal|Diff SPD|QLaps|QWU"_qs);
    for (int lap = 1; lap <= std::clamp(laps, 2, MostColumns); ++lap)
        titles += u"QL%1"_qs.arg(lap);
    return titles << u"QStatus"_qs;
}

QStringList titlesOfKind(const TSessionInfo &session)
{
    const bool isOval = TrackRecord.IsOval;
    if (isKnockoutQualifying(session)) {
        const bool isGroup = session.SessionCode == u"IQ01" || session.SessionCode == u"IQ02";
        return split((isGroup ? u"P"_qs : u"QRank"_qs) + u"|Nr|Name|FastTime|LapTime|Tire|Laps"_qs);
    }
    if (isRace(session))
        return split(isOval ? u"P|Nr|Name|Laps|Diff|Gap|LastSpeed|Pits|LSP|P2P|Status"_qs
                            : u"P|Nr|Name|Laps|Diff|Gap|LapTime|Pits|LSP|P2P|Tire|Status"_qs);
    if (!isOval)
        return split(u"P|Nr|Name|FastTime|FL|Diff|Gap|Laps|LapTime|BestSpeed|LastSpeed|Status"_qs);
    if (IsRankedBySeries())
        return ovalQualifyingTitles(session.QualifyingLaps);
    return split(
        u"P|Nr|Name|BestSpeed|FL|Diff SPD|Gap SPD|Laps|LastSpeed|BestTime|LapTime|Status"_qs);
}

QStringList standardTitles()
{
    return split(u"CK|P|Nr|Name|FastTime|%1|FL|Laps|LapTime|± FLT|PTS|PTime|± PT|ElapsedTime|Diff|"
                 "Gap2Us|Pits|LSP|Status|BestSpeed|LastSpeed"_qs.arg(DeltaPercentage ? u"Delta %"_qs
                                                                                     : u"Gap"_qs));
}

} // namespace

QStringList asScoreboardTitles(QStringList titles)
{
    titles.removeAll(QString());
    std::ranges::replace(titles, u"TOD"_qs, u"ElapsedTime"_qs);
    std::ranges::replace(titles, u"LastTime"_qs, u"LapTime"_qs);
    return titles;
}

QString DefaultColumnSetFile(const TSessionInfo &session)
{
    for (QString name = MakeSafeName(session.SessionCode); !name.isEmpty(); name.chop(1))
        if (const QString file = columnSetFile(name); QFile::exists(file))
            return file;
    const QString run = isRace(session) ? u"Race"_qs
        : isQualifying(session)         ? u"Qualifying"_qs
                                        : u"Practice"_qs;
    return columnSetFile(run + (TrackRecord.IsOval ? u"Oval"_qs : u"Road"_qs));
}

std::optional<QStringList> readColumnSet(const QString &file)
{
    std::optional<QStringList> titles = readColumnTitles(file, MostColumns);
    if (titles && titles->contains(u" "_qs))
        titles->resize(titles->indexOf(u" "_qs));
    return titles;
}

QStringList automaticTitles(const TSessionInfo &session)
{
    const auto stored = readColumnSet(DefaultColumnSetFile(session));
    return stored && stored->size() >= 3 ? *stored : titlesOfKind(session);
}

QStringList firstTitles(const QStringList &ofResults)
{
    const QStringList standard = standardTitles();
    const int splits = TrackRecord.SplitSectionCount;
    QStringList titles =
        (ofResults + standard.mid(ofResults.size())).mid(0, splits < 2 ? 19 : 3 * splits + 6);
    titles.removeDuplicates();
    return asScoreboardTitles(titles);
}

QStringList storedTitles(const SettingsFile &settings, const QString &section)
{
    const int count = std::min(settings.integer(section, u"ColCount"_qs), Limits::Sections);
    QStringList titles;
    for (int column = 0; column < count; ++column)
        titles += settings.text(section, titleKey(column));
    return asScoreboardTitles(titles);
}

void storeTitles(SettingsFile &settings, const QString &section, const QStringList &titles)
{
    settings.setInteger(section, u"ColCount"_qs, int(titles.size()));
    for (int column = 0; column < titles.size(); ++column)
        settings.setText(section, titleKey(column), titles[column]);
}

void keepWidths(const SettingsSection &section, ColumnWidths &widths)
{
    QStringList columns;
    for (auto column = widths.cbegin(); column != widths.cend(); ++column)
        columns += u"%1=%2"_qs.arg(column.key()).arg(*column);
    QString text = columns.join(u'|');
    if (!section.keep(u"ColumnWidths"_qs, text))
        return;
    widths.clear();
    for (const QString &column : split(text))
        if (const int width = column.section(u'=', 1).toInt(); width > 0)
            widths[column.section(u'=', 0, 0)] = width;
}
