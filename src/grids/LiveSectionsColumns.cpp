#include "CarFigures.h"
#include "LiveSections.h"
#include "Model.h"
#include "ModelSettings.h"
#include "SettingsFile.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "Track.h"
#include "Vocabulary.h"

namespace {

const QString Section = u"LiveSections"_qs;
const QString LetterWidth = u"LetterWidth"_qs;

/// The columns in front of the sections.
const QString LapTitles = u"P|Nr|Name|Time|Proj.|P+|± FLT|Gap|FL|FastTime|Lap|± P1|QTotal+"_qs;

/// Places are only gained by time outside races, and the sum of laps counts on ovals.
bool suitsSession(LiveColumn::Kind kind)
{
    return kind == LiveColumn::ProjectedPosition ? !isRace()
        : kind == LiveColumn::QualifyingTotal    ? isOvalQualifying(SessionRecord)
                                                 : true;
}

bool followsSession(LiveColumn::Kind kind)
{
    return kind == LiveColumn::ProjectedPosition || kind == LiveColumn::QualifyingTotal;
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
        return u"+000"_qs;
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

bool isOfSection(const LiveColumn &column)
{
    return column.kind == LiveColumn::Section || column.kind == LiveColumn::SectionDelta;
}

/// The same for times and for speeds.
QString keyOf(const LiveColumn &column)
{
    return column.titleAs(false).remove(u'*');
}

/// Stored titles wait for their track. Until a feed tells it there is at most the whole lap; with
/// some feeds it stays so, which is clear when the first laps have been driven.
bool awaitsTrack()
{
    const qsizetype sections = TrackRecord.Sections.size();
    const auto hasLap = [](const TCompetitorInfo &car) { return car.Laps > 0; };
    return sections == 0 || (sections == 1 && std::ranges::none_of(CompetitorList, hasLap));
}

bool areOfThisTrack(const QStringList &titles)
{
    bool hasSection = false;
    for (const QString &title : titles) {
        const LiveColumn column = LiveColumn::of(title);
        if (column.kind == LiveColumn::Unknown && title != u"Rolling") // of older files
            return false;
        hasSection |= isOfSection(column);
    }
    return hasSection;
}

/// What the columns depend on besides the options.
QStringList sessionTraits()
{
    QStringList traits{SessionRecord.RunType, QString::number(TrackRecord.IsOval),
                       QString::number(awaitsTrack()), QString::number(areOnlyLapsTold())};
    for (const TSectionData &section : TrackRecord.Sections)
        traits << section.Name << section.SectionType;
    return traits;
}

QString columnKey(const char16_t *name, qsizetype column)
{
    return u"Column%1_%2"_qs.arg(QStringView(name)).arg(column);
}

} // namespace

int LiveSections::timeWidth() const
{
    static const QString samples[] = {u"0:00"_qs, u"0:00.0"_qs, u"0:00.00"_qs, u"0:00.000"_qs};
    const bool isShort = LiveSectionsDigits >= 0 && LiveSectionsDigits <= 3;
    return sgdLiveSections->textWidth(isShort ? samples[LiveSectionsDigits] : u"0:00.0000"_qs) + 10;
}

/// Columns that were stored for this very track are no former session's.
void LiveSections::trackChanged()
{
    const bool mayFit = awaitsTrack() || areOfThisTrack(sgdLiveSections->rowTexts(0));
    if (mnuResetonNewSession.isChecked() && !mayFit)
        resetColumns();
    else
        SetLiveSectionsColumnWidths();
}

void LiveSections::sessionCleared()
{
    m_hiddenCars.clear(); // another session's cars have the same numbers
    if (mnuResetonNewSession.isChecked())
        resetColumns();
}

/// A session may also be loaded, or get sections of the user's, without a word from the feed.
void LiveSections::followSession()
{
    if (m_madeFor != sessionTraits())
        SetLiveSectionsColumnWidths();
}

void LiveSections::resetColumns()
{
    QStringList titles;
    for (const QString &title : LapTitles.split(u'|')) {
        titles += LiveColumn::of(title).titleAs(mnuAllAsSpeed.isChecked());
        m_unwanted += title; // so far
    }
    setColumns(titles, std::vector<int>(size_t(titles.size())));
    SetLiveSectionsColumnWidths();
}

void LiveSections::ResetSectionColumns()
{
    if (awaitsTrack())
        return;
    keepColumns([](const LiveColumn &column) { return !isOfSection(column); });
    SetLiveSectionsColumnWidths();
}

void LiveSections::setColumns(const QStringList &titles, const std::vector<int> &widths)
{
    TStringGrid &grid = *sgdLiveSections;
    grid.setColumnCount(int(titles.size()));
    grid.setRowTexts(0, titles);
    for (int column = 0; column < int(widths.size()); ++column)
        grid.setColumnWidth(column, widths[size_t(column)]);
}

void LiveSections::keepColumns(bool (*isKept)(const LiveColumn &))
{
    const TStringGrid &grid = *sgdLiveSections;
    QStringList titles;
    std::vector<int> widths;
    for (int column = 0; column < grid.columnCount(); ++column) {
        if (!isKept(LiveColumn::of(grid.text(column, 0))))
            continue;
        titles += grid.text(column, 0);
        widths.push_back(grid.columnWidth(column));
    }
    setColumns(titles, widths);
}

/// In pairs behind the other columns: the time and the difference.
void LiveSections::addMissingSections()
{
    TStringGrid &grid = *sgdLiveSections;
    QSet<QString> present;
    for (const QString &title : grid.rowTexts(0))
        present += keyOf(LiveColumn::of(title));
    for (const TSectionData &section : TrackRecord.Sections) {
        for (const QString &title : {section.Name, QString(u'D' + section.Name)}) {
            if (present.contains(title))
                continue;
            const int column = grid.columnCount();
            grid.setColumnCount(column + 1);
            grid.setText(column, 0, LiveColumn::of(title).titleAs(mnuAllAsSpeed.isChecked()));
            grid.setColumnWidth(column, 0);
            m_unwanted += title; // so far
        }
    }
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
    TStringGrid &grid = *sgdLiveSections;
    grid.setFont(font);
    for (int column = 0; column < int(m_columns.size()); ++column)
        if (grid.columnWidth(column) > 0)
            grid.setColumnWidth(column, defaultWidth(m_columns[size_t(column)]));
    SetLiveSectionsColumnWidths();
}

void LiveSections::SetLiveSectionsColumnWidths()
{
    TStringGrid &grid = *sgdLiveSections;
    m_madeFor = sessionTraits();
    grid.setDefaultRowHeight(0);
    if (!awaitsTrack()) {
        keepColumns([](const LiveColumn &column) { return column.kind != LiveColumn::Unknown; });
        addMissingSections();
    }
    for (int index = 0; index < grid.columnCount(); ++index) {
        const LiveColumn column = LiveColumn::of(grid.text(index, 0));
        if (column.kind == LiveColumn::Unknown)
            continue;
        if (!isWanted(column)) {
            m_unwanted += keyOf(column);
            grid.setColumnWidth(index, 0);
        } else if (m_unwanted.remove(keyOf(column))) {
            grid.setColumnWidth(index, defaultWidth(column));
        }
    }
    columnsChanged();
}

int LiveSections::defaultWidth(const LiveColumn &column) const
{
    const TStringGrid &grid = *sgdLiveSections;
    if (isOfSection(column))
        return timeWidth();
    if (const QString sample = sampleOf(column.kind); !sample.isEmpty())
        return grid.textWidth(sample) + 10;
    return std::max(
        {timeWidth(), grid.textWidth(u"Pace Lap"_qs) + 10, grid.textWidth(column.title) + 10});
}

bool LiveSections::isWanted(const LiveColumn &column) const
{
    if (isOfSection(column))
        return isSectionWanted(column);
    const bool isAllThatIsTold = (hasStandInSection() || areOnlyLapsTold())
        && (column.kind == LiveColumn::LastLap || column.kind == LiveColumn::BestLap);
    return suitsSession(column.kind)
        && (isAllThatIsTold || !isExtra(column.kind) || !mnuBasicFieldsOnly.isChecked());
}

/// The time of a section is shown when one of its kinds is wanted, the difference when all are.
bool LiveSections::isSectionWanted(const LiveColumn &column) const
{
    const TSectionData &section = TrackRecord.Sections[column.section];
    const QString &type = section.SectionType;
    const bool isPit = type.contains(u'P');
    const std::pair<bool, const MenuItem *> kinds[] = {
        {type.contains(u'S'), &mnuSnTn},         {type.contains(u'T') && !isPit, &mnuSpeedSections},
        {type.contains(u'L') && !isPit, &mnuLn}, {isPit, &mnuPn},
        {type.contains(u'I'), &mnuIn},           {type.contains(u'C'), &mnuCustomSections}};
    bool isChosen = false;
    bool isRefused = false;
    for (const auto &[isOfKind, item] : kinds) {
        isChosen |= isOfKind && item->isChecked();
        isRefused |= isOfKind && !item->isChecked();
    }
    if (section.Name == u"LAP") // which other columns tell
        return false;
    if (column.kind == LiveColumn::SectionDelta)
        return !mnuHideDeltas.isChecked() && !isRefused;
    return section.Name != u"STOP" && !mnuOnlyDeltas.isChecked() && isChosen;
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
    QStringList titles;
    std::vector<int> widths;
    m_unwanted.clear();
    const int letterWidth = settings.integer(Section, LetterWidth);
    for (int i = 0; i < Limits::Sections && settings.hasKey(Section, columnKey(u"Width", i)); ++i) {
        const QString title = settings.text(Section, columnKey(u"Title", i));
        titles += title == u"Laps" ? u"Lap"_qs : title;
        widths.push_back(sgdLiveSections->adaptedWidth(
            settings.integer(Section, columnKey(u"Width", i)), letterWidth));
        // Older files don't tell why a column has no width.
        const LiveColumn column = LiveColumn::of(titles.last());
        if (settings.boolean(Section, columnKey(u"Unwanted", i),
                             widths.back() == 0 && followsSession(column.kind)))
            m_unwanted += keyOf(column);
    }
    if (titles.isEmpty())
        return resetColumns();
    setColumns(titles, widths);
    SetLiveSectionsColumnWidths();
}

void LiveSections::saveColumns(SettingsFile &settings) const
{
    settings.eraseSection(Section);
    settings.setInteger(Section, u"Digits"_qs, LiveSectionsDigits);
    settings.setInteger(Section, LetterWidth, sgdLiveSections->letterWidth());
    for (int column = 0; column < sgdLiveSections->columnCount(); ++column) {
        const QString title = sgdLiveSections->text(column, 0);
        const int width = sgdLiveSections->columnWidth(column);
        settings.setText(Section, columnKey(u"Title", column), title);
        settings.setInteger(Section, columnKey(u"Width", column), width);
        if (width == 0)
            settings.setBoolean(Section, columnKey(u"Unwanted", column),
                                m_unwanted.contains(keyOf(LiveColumn::of(title))));
    }
}
