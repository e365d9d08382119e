#include "DisplaySettings.h"
#include "Form.h"
#include "GridOutput.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Registry.h"
#include "ResultsGrid.h"
#include "SettingsFile.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "TextTools.h"
#include "Vocabulary.h"

#include <QFontMetrics>
#include <QHash>

namespace {

const QString Section = u"SessionResults"_qs;
const QString LetterWidth = u"LetterWidth"_qs;
const QString FitsNames = u"FitsNames"_qs; ///< the user has given their column no width

QString titleKey(int column)
{
    return u"ColumnTitle_%1"_qs.arg(column);
}

QString widthKey(int column)
{
    return u"ColumnWidth_%1"_qs.arg(column);
}

std::vector<const ResultsField *> allFields()
{
    std::vector<const ResultsField *> all;
    for (const auto &table :
         {identityFields(), pitStopFields(), speedFields(), entryFields(), sectionFields()})
        for (const ResultsField &field : table)
            all.push_back(&field);
    return all;
}

const ResultsField *fieldOf(const QString &code)
{
    static const QHash<QString, const ResultsField *> fields = [] {
        QHash<QString, const ResultsField *> all;
        for (const ResultsField *field : allFields())
            all.insert(QString::fromUtf16(field->code), field);
        return all;
    }();
    return fields.value(code);
}

QStringList defaultTitles(bool ofRace)
{
    return (ofRace ? u"CK|P|Nr|Name|Laps|LapTime|Gap|Diff|Gap2Us|LSP|Pits|Status"_qs
                   : u"CK|P|Nr|Name|FastTime|LapTime|Laps|FL|Gap|Gap2Us|Proj.|Status"_qs)
        .split(u'|');
}

/// "3rdFTime" is 3 with the marks "FTime", "th", "nd", "st" and "rd"; 0 when no number is left.
int numberIn(QString code, std::initializer_list<const char16_t *> marks)
{
    for (const char16_t *mark : marks)
        code.remove(QString::fromUtf16(mark));
    return code.trimmed().toInt();
}

} // namespace

ResultsColumn resultsColumn(const QString &title)
{
    if (const ResultsField *field = fieldOf(title))
        return {field};
    if (title.contains(u"FTime"_qs))
        return {fieldOf(u"<n>FTime"_qs), -1,
                numberIn(title, {u"FTime", u"th", u"nd", u"st", u"rd"})};
    if (title.contains(u"TOP_"_qs))
        return {fieldOf(u"TOP_<n>"_qs), -1, numberIn(title, {u"TOP_"})};
    if (const int section = GetSectionIndex(title); section >= 0)
        return {fieldOf(u"<section>"_qs), section};
    for (const QString &prefix : {u"BL_"_qs, u"BLD_"_qs, u"BS_"_qs, u"BSD_"_qs})
        if (title.startsWith(prefix))
            if (const int section = GetSectionIndex(title.mid(prefix.size())); section >= 0)
                return {fieldOf(prefix + u"<section>"_qs), section};
    return {};
}

QString lapText(qint64 time, const ResultsContext &context)
{
    const TSessionInfo &session = context.session;
    return context.showsSpeeds() && time > 0
        ? speedText(resultsSpeed(session.TrackLength, time, session))
        : resultsTime(time, session);
}

/// Titles are looked up when they or the track change, not for every cell.
void ResultsGrid::followTitles()
{
    const QStringList titles = sgdSessionResults->rowTexts(0);
    m_columns.clear();
    for (int column = 0; column < titles.size(); ++column) {
        m_columns.push_back(resultsColumn(titles[column]));
        sgdSessionResults->setCell(column, 0, titles[column], titleLook(),
                                   shownTitle(titles[column]));
    }
}

void ResultsGrid::SetDefaultResultsColumns()
{
    const QStringList titles = defaultTitles(isRace());
    cbxFieldList->leave();
    sgdSessionResults->setColumnCount(int(titles.size()));
    sgdSessionResults->setRowTexts(0, titles);
    SetResultsColumnWidths();
}

/// Whichever way the session came. The columns that the user chose stay.
void ResultsGrid::followSession()
{
    TStringGrid &grid = *sgdSessionResults;
    const QStringList former = grid.rowTexts(0);
    if (SessionRecord.RunType.isEmpty() || former != defaultTitles(!isRace()))
        return;
    for (int column = 0; column < grid.columnCount(); ++column)
        m_widths.insert(former[column], grid.columnWidth(column));
    SetDefaultResultsColumns();
    for (int column = 0; column < grid.columnCount(); ++column)
        grid.setColumnWidth(column, m_widths.value(grid.text(column, 0), grid.columnWidth(column)));
}

void ResultsGrid::fitRows()
{
    TStringGrid &grid = *sgdSessionResults;
    grid.setDefaultRowHeight(grid.textHeight() + std::max(0, 4 + RowSpace));
}

void ResultsGrid::SetResultsColumnWidths()
{
    TStringGrid &grid = *sgdSessionResults;
    fitRows();
    for (int column = 0; column < grid.columnCount(); ++column)
        grid.setColumnWidth(column, usualWidth(grid.text(column, 0)));
}

/// That of a lap time, where the field says nothing else.
int ResultsGrid::usualWidth(const QString &title) const
{
    const ResultsField *field = fieldOf(title);
    const QString sample = field && field->style.sample
        ? QString::fromUtf16(field->style.sample)
        : PadRight(u"0:00."_qs, TimeDecimals + 5, u"0"_qs);
    return sgdSessionResults->textWidth(sample) + 10;
}

/// They take no more than they need, until the user gives their column another width.
void ResultsGrid::fitNames()
{
    TStringGrid &grid = *sgdSessionResults;
    const int column = grid.columnTitled(u"Name"_qs);
    const int width = column < 0 ? 0 : grid.columnWidth(column);
    if (width == 0 || (width != m_nameWidth && width != usualWidth(u"Name"_qs)))
        return;
    int needed = grid.textWidth(u"Name"_qs);
    for (int row = 1; row < grid.rowCount(); ++row)
        needed = std::max(needed, grid.contentWidth(column, row));
    m_nameWidth = std::min(needed + 10, usualWidth(u"Name"_qs) - 1);
    if (m_nameWidth != width)
        grid.setColumnWidth(column, m_nameWidth);
}

void ResultsGrid::loadColumns(const SettingsFile &settings)
{
    TStringGrid &grid = *sgdSessionResults;
    const int letterWidth = settings.integer(Section, LetterWidth);
    QStringList titles;
    std::vector<int> widths;
    for (int i = 0; i < Limits::Sections && settings.hasKey(Section, widthKey(i)); ++i) {
        QString title = settings.text(Section, titleKey(i), grid.text(i, 0));
        if (title.isEmpty())
            continue;
        if (title == u"LastTime")
            title = u"LapTime"_qs;
        titles += title;
        widths.push_back(grid.adaptedWidth(
            settings.integer(Section, widthKey(i), grid.columnWidth(i)), letterWidth));
    }
    if (titles.isEmpty())
        return SetDefaultResultsColumns();
    cbxFieldList->leave();
    fitRows(); // the font and the space come from the same file
    grid.setColumnCount(std::max(5, int(titles.size())));
    for (int column = 0; column < int(titles.size()); ++column) {
        grid.setText(column, 0, titles[column]);
        grid.setColumnWidth(column, widths[size_t(column)]);
    }
    if (settings.boolean(Section, FitsNames))
        m_nameWidth = grid.columnWidth(grid.columnTitled(u"Name"_qs));
}

void ResultsGrid::saveColumns(SettingsFile &settings) const
{
    const TStringGrid &grid = *sgdSessionResults;
    for (int column = 0; column < grid.columnCount(); ++column) {
        settings.setText(Section, titleKey(column), grid.text(column, 0));
        settings.setInteger(Section, widthKey(column), grid.columnWidth(column));
    }
    settings.setInteger(Section, LetterWidth, grid.letterWidth());
    const int names = grid.columnTitled(u"Name"_qs);
    settings.setBoolean(Section, FitsNames, names >= 0 && grid.columnWidth(names) == m_nameWidth);
    for (int column = grid.columnCount(); settings.hasKey(Section, widthKey(column)); ++column) {
        settings.deleteKey(Section, titleKey(column));
        settings.deleteKey(Section, widthKey(column));
    }
}

// The commands on a column

QStringList ResultsGrid::fieldCodes()
{
    std::vector<const ResultsField *> fields = allFields();
    std::erase_if(fields, [](const ResultsField *field) { return field->style.offered == 0; });
    std::ranges::stable_sort(fields, {},
                             [](const ResultsField *field) { return field->style.offered; });
    QStringList codes;
    for (const ResultsField *field : fields)
        codes += QString::fromUtf16(field->code);
    return codes;
}

void ResultsGrid::editColumn()
{
    if (m_popupColumn < 0)
        return;
    QStringList codes = fieldCodes();
    if (mnuSortColumnTitles.isChecked())
        codes.sort(Qt::CaseInsensitive);
    cbxFieldList->openOver(m_popupColumn, codes);
}

void ResultsGrid::changeResultsField(int column, const QString &code)
{
    if (column < 0)
        return;
    if (code.isEmpty())
        return DeleteColumn(column);
    TStringGrid &grid = *sgdSessionResults;
    grid.setText(column, 0, code);
    grid.setColumnWidth(column, usualWidth(code));
    UpdateScoreboard();
    int width = grid.columnWidth(column);
    for (int row = 0; row < grid.rowCount(); ++row)
        width = std::max(width, grid.contentWidth(column, row) + 10);
    grid.setColumnWidth(column, width);
}

int ResultsGrid::InsertColumn(int before)
{
    return insertGridColumn(*sgdSessionResults, before);
}

void ResultsGrid::addColumnHere()
{
    m_popupColumn = InsertColumn(m_popupColumn);
    editColumn();
}

void ResultsGrid::DeleteColumn(int column)
{
    if (!deleteGridColumn(*sgdSessionResults, column))
        return;
    m_popupColumn = -1;
    UpdateScoreboard();
}
