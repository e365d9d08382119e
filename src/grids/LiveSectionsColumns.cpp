#include "GridOutput.h"
#include "LiveSections.h"
#include "Model.h"
#include "ModelSettings.h"
#include "SettingsFile.h"
#include "StringGrid.h"
#include "TextLiterals.h"

namespace {

const QString Section = u"LiveSections"_qs;

/// The columns in front of the sections.
QStringList lapTitles()
{
    QStringList titles = u"P|Nr|Name|Time|Proj.|P+|± FLT|Gap|FL|FastTime|Lap|± P1"_qs.split(u'|');
    if (TrackRecord.IsOval && SessionRecord.RunType == u"Q")
        titles += u"QTotal+"_qs;
    return titles;
}

bool isLapColumn(const LiveColumn &column)
{
    return column.kind == LiveColumn::LastLap || column.kind == LiveColumn::BestLap
        || column.kind == LiveColumn::Projected || column.kind == LiveColumn::QualifyingTotal;
}

/// The title that shows the column's value as speed, or as time.
QString titleFor(const LiveColumn &column, bool asSpeed)
{
    if (column.kind == LiveColumn::LastLap)
        return asSpeed ? u"LapSpeed"_qs : u"Time"_qs;
    if (column.kind == LiveColumn::BestLap)
        return asSpeed ? u"FastSpeed"_qs : u"FastTime"_qs;
    const bool changes = isLapColumn(column) || column.kind == LiveColumn::Section;
    if (!changes || column.title.endsWith(u'*') == asSpeed)
        return column.title;
    return asSpeed ? column.title + u'*' : column.title.chopped(1);
}

} // namespace

int LiveSections::timeWidth() const
{
    static const QString samples[] = {u"0:00"_qs, u"0:00.0"_qs, u"0:00.00"_qs, u"0:00.000"_qs};
    const bool isShort = LiveSectionsDigits >= 0 && LiveSectionsDigits <= 3;
    return sgdLiveSections->textWidth(isShort ? samples[LiveSectionsDigits] : u"0:00.0000"_qs) + 10;
}

void LiveSections::trackChanged()
{
    if (mnuResetonNewSession.isChecked())
        SetLiveSectionsColumns();
    SetLiveSectionsColumnWidths(mnuResetonNewSession.isChecked());
}

void LiveSections::SetLiveSectionsColumns()
{
    const QStringList titles = lapTitles();
    sgdLiveSections->setColumnCount(int(titles.size()));
    sgdLiveSections->setRowTexts(0, titles);
    columnsChanged();
    applySpeedTitles();
}

void LiveSections::applySpeedTitles()
{
    for (int column = 0; column < int(m_columns.size()); ++column)
        sgdLiveSections->setText(column, 0,
                                 titleFor(m_columns[size_t(column)], mnuAllAsSpeed.isChecked()));
    columnsChanged();
}

void LiveSections::showAsSpeed()
{
    if (m_popupColumn < 0 || m_popupColumn >= int(m_columns.size()))
        return;
    const LiveColumn &column = m_columns[size_t(m_popupColumn)];
    sgdLiveSections->setText(m_popupColumn, 0, titleFor(column, !column.asSpeed));
    columnsChanged();
    RefreshLiveSections();
}

void LiveSections::SetLiveSectionsColumnWidths(bool fromTitles)
{
    TStringGrid &grid = *sgdLiveSections;
    grid.setDefaultRowHeight(0);
    const auto width = [&grid](const QString &sample) { return grid.textWidth(sample) + 10; };
    for (int column = 0; column < int(m_columns.size()); ++column) {
        const LiveColumn &shown = m_columns[size_t(column)];
        const bool isExtra = shown.kind == LiveColumn::LastLap || shown.kind == LiveColumn::BestLap
            || shown.kind == LiveColumn::QualifyingTotal || shown.kind == LiveColumn::BestLapNumber
            || shown.kind == LiveColumn::Lap;
        int pixels = fromTitles || (isExtra && grid.columnWidth(column) == 0)
            ? std::max({width(shown.title), timeWidth(), grid.textWidth(u"Pace Lap"_qs)})
            : grid.columnWidth(column);
        if (isExtra && mnuBasicFieldsOnly.isChecked())
            pixels = 0;
        else if (shown.kind == LiveColumn::BestLapNumber || shown.kind == LiveColumn::Lap)
            pixels = width(u"000"_qs);
        else if (shown.kind == LiveColumn::Position)
            pixels = width(u"00"_qs);
        else if (shown.kind == LiveColumn::ProjectedPosition)
            pixels = SessionRecord.RunType == u"R" ? 0 : width(u"00"_qs);
        else if (shown.kind == LiveColumn::Number)
            pixels = width(u"00X"_qs);
        else if (shown.kind == LiveColumn::Name)
            pixels = width(QString(20, u'X'));
        grid.setColumnWidth(column, pixels);
    }
    ResetSectionColumns();
}

/// The sections stand in pairs behind the other columns: the time and the difference.
void LiveSections::ResetSectionColumns()
{
    TStringGrid &grid = *sgdLiveSections;
    QStringList titles;
    std::vector<int> widths;
    for (int column = 0; column < int(m_columns.size()); ++column) {
        const LiveColumn &shown = m_columns[size_t(column)];
        if (shown.kind == LiveColumn::Section || shown.kind == LiveColumn::SectionDelta
            || shown.title.isEmpty())
            continue;
        titles += shown.title;
        widths.push_back(grid.columnWidth(column));
    }
    for (const TSectionData &section : std::as_const(TrackRecord).Sections) {
        const QString type = section.SectionType;
        const bool isPit = type.contains(u'P');
        const std::pair<bool, const MenuItem *> kinds[] = {
            {type.contains(u'S'), &mnuSnTn},
            {type.contains(u'T') && !isPit, &mnuSpeedSections},
            {type.contains(u'L') && !isPit, &mnuLn},
            {isPit, &mnuPn},
            {type.contains(u'I'), &mnuIn},
            {type.contains(u'C'), &mnuCustomSections}};
        bool isWanted = false;
        bool isRefused = false;
        for (const auto &[isOfKind, item] : kinds) {
            isWanted |= isOfKind && item->isChecked();
            isRefused |= isOfKind && !item->isChecked();
        }
        const bool isTime = section.Name != u"STOP" && section.Name != u"LAP";
        titles += section.Name + (mnuAllAsSpeed.isChecked() ? u"*"_qs : QString());
        widths.push_back(isWanted && isTime && !mnuOnlyDeltas.isChecked() ? timeWidth() : 0);
        titles += u'D' + section.Name;
        widths.push_back(mnuHideDeltas.isChecked() || isRefused ? 0 : timeWidth());
    }
    grid.setColumnCount(std::max(1, int(titles.size())));
    grid.setRowTexts(0, titles);
    for (int column = 0; column < int(widths.size()); ++column)
        grid.setColumnWidth(column, widths[size_t(column)]);
    columnsChanged();
}

void LiveSections::columnsChanged()
{
    TStringGrid &grid = *sgdLiveSections;
    m_columns.clear();
    for (const QString &title : grid.rowTexts(0)) {
        grid.setCell(int(m_columns.size()), 0, title, titleLook(), shownTitle(title));
        m_columns.push_back(LiveColumn::of(title));
    }
    if (onColumns)
        onColumns();
}

void LiveSections::loadColumns(const SettingsFile &settings)
{
    TStringGrid &grid = *sgdLiveSections;
    QStringList titles;
    std::vector<int> widths;
    const auto key = [](const char16_t *name, qsizetype column) {
        return QString::fromUtf16(name) + QString::number(column);
    };
    while (settings.hasKey(Section, key(u"ColumnWidth_", titles.size()))
           && titles.size() < Limits::Sections) {
        const qsizetype column = titles.size();
        widths.push_back(settings.integer(Section, key(u"ColumnWidth_", column)));
        const QString title = settings.text(Section, key(u"ColumnTitle_", column));
        titles += title == u"Laps" ? u"Lap"_qs : title;
    }
    if (titles.isEmpty()) {
        SetLiveSectionsColumns();
        return SetLiveSectionsColumnWidths(true);
    }
    grid.setColumnCount(int(titles.size()));
    grid.setRowTexts(0, titles);
    for (int column = 0; column < int(widths.size()); ++column)
        grid.setColumnWidth(column, widths[size_t(column)]);
    columnsChanged();
    SetLiveSectionsColumnWidths(false);
}

void LiveSections::saveColumns(SettingsFile &settings) const
{
    settings.eraseSection(Section);
    settings.setInteger(Section, u"Digits"_qs, LiveSectionsDigits);
    for (int column = 0; column < sgdLiveSections->columnCount(); ++column) {
        const QString number = QString::number(column);
        settings.setText(Section, u"ColumnTitle_"_qs + number, sgdLiveSections->text(column, 0));
        settings.setInteger(Section, u"ColumnWidth_"_qs + number,
                            sgdLiveSections->columnWidth(column));
    }
}
