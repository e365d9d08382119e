#include "ControlSettings.h"
#include "LiveSections.h"
#include "Model.h"
#include "ModelSettings.h"
#include "SettingsSection.h"
#include "StringGrid.h"
#include "TextLiterals.h"

namespace {

const QString Section = u"LiveSections"_qs;

/// The columns in front of the sections.
const QString LapTitles = u"P|Nr|Name|Time|Proj.|P+|± FLT|Gap|FL|FastTime|Lap|± P1|QTotal+"_qs;

/// Places are only gained by time outside races, and the sum of laps counts on ovals.
bool suitsSession(LiveColumn::Kind kind)
{
    const QString &run = SessionRecord.RunType;
    return kind == LiveColumn::ProjectedPosition ? run != u"R"
        : kind == LiveColumn::QualifyingTotal    ? run == u"Q" && TrackRecord.IsOval
                                                 : true;
}

/// "Basic Fields Only" hides them.
bool isExtra(LiveColumn::Kind kind)
{
    return kind == LiveColumn::LastLap || kind == LiveColumn::BestLap || kind == LiveColumn::Lap
        || kind == LiveColumn::BestLapNumber || kind == LiveColumn::QualifyingTotal;
}

/// A text as wide as the column always needs; empty where the user's width counts.
QString sampleOf(LiveColumn::Kind kind)
{
    switch (kind) {
    case LiveColumn::Position:
        return u"SPL"_qs; // of the best splits above
    case LiveColumn::ProjectedPosition:
        return u"00"_qs;
    case LiveColumn::Number:
        return u"00X"_qs;
    case LiveColumn::Name:
        return QString(20, u'X');
    case LiveColumn::Lap:
    case LiveColumn::BestLapNumber:
        return u"000"_qs;
    default:
        return {};
    }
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
        return resetColumns();
    columnsChanged(); // the titles may now name sections
    SetLiveSectionsColumnWidths();
}

void LiveSections::resetColumns()
{
    SetLiveSectionsColumns();
    SetLiveSectionsColumnWidths(&mnuResetLiveSectionColumns);
}

void LiveSections::SetLiveSectionsColumns()
{
    const QStringList titles = LapTitles.split(u'|');
    sgdLiveSections->setColumnCount(int(titles.size()));
    sgdLiveSections->setRowTexts(0, titles);
    columnsChanged();
    applySpeedTitles();
}

void LiveSections::applySpeedTitles()
{
    for (int column = 0; column < int(m_columns.size()); ++column)
        sgdLiveSections->setText(column, 0,
                                 m_columns[size_t(column)].titleAs(mnuAllAsSpeed.isChecked()));
    columnsChanged();
}

void LiveSections::showAsSpeed()
{
    if (m_popupColumn < 0 || m_popupColumn >= int(m_columns.size()))
        return;
    const LiveColumn &column = m_columns[size_t(m_popupColumn)];
    sgdLiveSections->setText(m_popupColumn, 0, column.titleAs(!column.asSpeed));
    columnsChanged();
    RefreshLiveSections();
}

void LiveSections::setFont(const QFont &font)
{
    sgdLiveSections->setFont(font);
    SetLiveSectionsColumnWidths(&mnuSetLiveSectionFont);
}

void LiveSections::SetLiveSectionsColumnWidths(const MenuItem *reason)
{
    TStringGrid &grid = *sgdLiveSections;
    m_runType = SessionRecord.RunType;
    grid.setDefaultRowHeight(0);
    const bool isReset = reason == &mnuResetLiveSectionColumns || reason == &mnuSetLiveSectionFont;
    const int leastWidth = std::max(timeWidth(), grid.textWidth(u"Pace Lap"_qs) + 10);
    for (int column = 0; column < int(m_columns.size()); ++column) {
        const LiveColumn &shown = m_columns[size_t(column)];
        const QString sample = sampleOf(shown.kind);
        const bool isBack = shown.kind == LiveColumn::QualifyingTotal
            || (isExtra(shown.kind) && reason == &mnuBasicFieldsOnly);
        int pixels = grid.columnWidth(column);
        if ((isExtra(shown.kind) && mnuBasicFieldsOnly.isChecked()) || !suitsSession(shown.kind))
            pixels = 0;
        else if (!sample.isEmpty())
            pixels = grid.textWidth(sample) + 10;
        else if (isReset || isBack)
            pixels = std::max(leastWidth, grid.textWidth(shown.title) + 10);
        grid.setColumnWidth(column, pixels);
    }
    ResetSectionColumns(true);
}

/// The time of a section is shown when one of its kinds is wanted, the difference when all are.
int LiveSections::sectionWidth(const QString &type, bool isDelta) const
{
    const bool isPit = type.contains(u'P');
    const std::pair<bool, const MenuItem *> kinds[] = {
        {type.contains(u'S'), &mnuSnTn},         {type.contains(u'T') && !isPit, &mnuSpeedSections},
        {type.contains(u'L') && !isPit, &mnuLn}, {isPit, &mnuPn},
        {type.contains(u'I'), &mnuIn},           {type.contains(u'C'), &mnuCustomSections}};
    bool isWanted = false;
    bool isRefused = false;
    for (const auto &[isOfKind, item] : kinds) {
        isWanted |= isOfKind && item->isChecked();
        isRefused |= isOfKind && !item->isChecked();
    }
    const bool isShown =
        isDelta ? !mnuHideDeltas.isChecked() && !isRefused : !mnuOnlyDeltas.isChecked() && isWanted;
    return isShown ? timeWidth() : 0;
}

/// The sections stand in pairs behind the other columns: the time and the difference.
void LiveSections::ResetSectionColumns(bool keepsSpeeds)
{
    TStringGrid &grid = *sgdLiveSections;
    if (TrackRecord.Sections.isEmpty()) // stored titles wait for their track
        return columnsChanged();
    const QStringList former = grid.rowTexts(0);
    QStringList titles;
    std::vector<int> widths;
    for (int column = 0; column < int(m_columns.size()); ++column) {
        const LiveColumn &shown = m_columns[size_t(column)];
        if (shown.kind == LiveColumn::Section || shown.kind == LiveColumn::SectionDelta
            || shown.kind == LiveColumn::Unknown)
            continue;
        titles += shown.title;
        widths.push_back(grid.columnWidth(column));
    }
    for (const TSectionData &section : std::as_const(TrackRecord).Sections) {
        const QString speedTitle = section.Name + u'*';
        const bool isSpeed = !section.SectionType.contains(u'T') // shows speeds anyway
            && (mnuAllAsSpeed.isChecked() || (keepsSpeeds && former.contains(speedTitle)));
        const bool hasTime = section.Name != u"STOP" && section.Name != u"LAP";
        titles += isSpeed ? speedTitle : section.Name;
        widths.push_back(hasTime ? sectionWidth(section.SectionType, false) : 0);
        titles += u'D' + section.Name;
        widths.push_back(sectionWidth(section.SectionType, true));
    }
    grid.setColumnCount(int(titles.size()));
    grid.setRowTexts(0, titles);
    for (int column = 0; column < int(widths.size()); ++column)
        grid.setColumnWidth(column, widths[size_t(column)]);
    columnsChanged();
}

void LiveSections::columnsChanged()
{
    m_columns.clear();
    for (const QString &title : sgdLiveSections->rowTexts(0)) {
        LiveColumn column = LiveColumn::of(title);
        column.isShown = sgdLiveSections->columnWidth(int(m_columns.size())) > 0;
        m_columns.push_back(std::move(column));
    }
    showTitles();
    if (onColumns)
        onColumns();
}

void LiveSections::showTitles()
{
    for (int column = 0; column < int(m_columns.size()); ++column) {
        const QString &title = m_columns[size_t(column)].title;
        sgdLiveSections->setCell(column, 0, title, titleLook(), shownTitle(title));
    }
}

void LiveSections::loadColumns(const SettingsFile &settings)
{
    keepFont(SettingsSection::loading(settings, Section), *sgdLiveSections);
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
    if (titles.isEmpty())
        return resetColumns();
    grid.setColumnCount(int(titles.size()));
    grid.setRowTexts(0, titles);
    for (int column = 0; column < int(widths.size()); ++column)
        grid.setColumnWidth(column, widths[size_t(column)]);
    columnsChanged();
    SetLiveSectionsColumnWidths();
}

void LiveSections::saveColumns(SettingsFile &settings) const
{
    settings.eraseSection(Section);
    settings.setInteger(Section, u"Digits"_qs, LiveSectionsDigits);
    keepFont(SettingsSection::saving(settings, Section), *sgdLiveSections);
    for (int column = 0; column < sgdLiveSections->columnCount(); ++column) {
        const QString number = QString::number(column);
        settings.setText(Section, u"ColumnTitle_"_qs + number, sgdLiveSections->text(column, 0));
        settings.setInteger(Section, u"ColumnWidth_"_qs + number,
                            sgdLiveSections->columnWidth(column));
    }
}
