#include "CardCells.h"

#include "DateTimes.h"
#include "DisplaySettings.h"
#include "LapStatistics.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "Registry.h"
#include "RowColors.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "TextLiterals.h"
#include "Theme.h"
#include "TimeText.h"

#include <cmath>
#include <ranges>

namespace {

constexpr Color DarkRed = 139;

bool isOneOf(const QString &field, std::initializer_list<QStringView> names)
{
    return std::ranges::find(names, field) != names.end();
}

const TSectionData *sectionOf(const QString &field)
{
    const int index = isOneOf(field, {u"Lap", u"P"}) ? -1 : GetSectionIndex(field);
    return TrackRecord.Sections.has(index) ? &TrackRecord.Sections[index] : nullptr;
}

bool isShown(const QString &field, const CardColumnOptions &options)
{
    if (const TSectionData *section = sectionOf(field)) {
        const auto is = [section](char16_t type) { return section->SectionType.contains(type); };
        return (is(u'S') && options.trackSections) || (is(u'P') && options.pitSections)
            || (is(u'L') && !is(u'P') && options.logicalSections)
            || (is(u'T') && options.trapSections) || (is(u'I') && options.intermediateSections)
            || (is(u'C') && options.customSections);
    }
    if (field.contains(u"STOPTIME") || field.contains(u"_OT")
        || isOneOf(field, {u"OT_Remain", u"OT_Used", u"Tire"}))
        return false;
    if (isOneOf(field,
                {u"Track", u"Ambient", u"Humidity", u"Pressure", u"WindSpeed", u"WindDirection",
                 u"WindChill"}))
        return options.weather;
    return field == u"Engine" ? options.engine : field != u"Team" || options.team;
}

QString widestText(const QString &field)
{
    if (isOneOf(field, {u"TOD", u"ElapsedTime"}))
        return u"00:00:00.0000"_qs;
    if (field == u"Driver")
        return u"XXXXXXXXXXXXXXXX"_qs;
    if (isOneOf(field, {u"Engine", u"Team"}))
        return u"XXXXXXXXXXXX"_qs;
    if (field == u"Car")
        return u"VsP1TL"_qs;
    if (isOneOf(field, {u"Lap", u"P", u"PIC", u"LSP", u"Status", u"Flag"}))
        return u"000"_qs;
    return u"0:00.0000"_qs;
}

int columnWidth(const Grid &grid, const QString &field)
{
    return std::max(grid.textWidth(widestText(field)), grid.textWidth(cardTitle(field, {}))) + 10;
}

bool isTime(const QString &field, const CardCellOptions &options)
{
    if (options.asSpeeds || field.startsWith(u'T') || field.startsWith(u"SP", Qt::CaseInsensitive))
        return false;
    if (const TSectionData *section = sectionOf(field))
        return !section->SectionType.contains(u'T');
    return !field.contains(u"Fuel") && !field.startsWith(u"Wind")
        && !isOneOf(field, {u"Ambient", u"AmbTemp", u"Humidity", u"Pressure"});
}

QString realText(const QString &field, double value, const CardCellOptions &options)
{
    const TSessionInfo &session = ShownSession();
    const int decimals = session.Decimals;
    if (value == 0)
        return {};
    if (field == u"TOD")
        return FormatSeconds(std::fmod(value, SecondsPerDay), true, decimals);
    if (field == u"ElapsedTime" || (ShowMinutes && isTime(field, options)))
        return FormatSeconds(value, true, decimals);
    if (field == u"Pressure")
        return fixedText(value, 6, 2);
    if (isOneOf(field, {u"Track", u"Ambient", u"Humidity", u"WindSpeed"}))
        return fixedText(value, 3, 0);
    if (field == u"LapFuelUsed" && options.economy && value > 0 && session.TrackLength > 0)
        value = session.MetricUnits
            ? value * LitresPerGallon / inShownUnits(session.TrackLength, session) * 100
            : session.TrackLength / value;
    else if (isOneOf(field, {u"FuelUsed", u"LapFuelUsed"}) && session.MetricUnits)
        value *= LitresPerGallon;
    return fixedText(value, 15, decimals);
}

void markLetter(QChar letter, CellLook &look)
{
    static constexpr struct
    {
        char16_t letter;
        Color background, text;
    } colors[] = {
        {u'G', Lime, Black}, {u'K', Black, White}, {u'R', Red, White}, {u'Y', Yellow, Black}};
    for (const auto &each : colors) {
        if (letter == each.letter) {
            look.background = each.background;
            look.text = each.text;
        }
    }
    if (letter == u'P')
        look.text = DarkRed;
}

CellLook lapLook(const RecordSet &records, int record, int row, const TCompetitorInfo *car,
                 const CardCellOptions &options)
{
    CellLook look;
    if (row % 2 == 0)
        look.background = ColorShaded;
    if (!car)
        return look;
    if (options.severalCars && isTeamCar(car->Number))
        look.background = isFirstTeamCar(car->Number) ? TeamCarColor : HighlightColor;
    if (options.carColorRows && hasOwnColors(*car)) {
        look.background = car->CarColor;
        look.text = car->PenColor;
    }
    if (records.hasColumn("Lap") && records.integer(record, "Lap") > 0
        && records.integer(record, "Lap") == FindBestLap(*car))
        look.background = Lime;
    return look;
}

} // namespace

std::vector<TDBGrid::Column> cardColumns(const RecordSet &records, const Grid &grid,
                                         const CardColumnOptions &options)
{
    std::vector<TDBGrid::Column> columns;
    for (const RecordColumn &column : records.columns()) {
        const QString &field = column.name;
        columns.push_back({field, field, isShown(field, options) ? columnWidth(grid, field) : 0});
    }
    return columns;
}

std::vector<TDBGrid::Column> withChosenColumns(const TDBGrid &grid,
                                               const CardColumnOptions &options)
{
    using O = CardColumnOptions;
    std::vector<TDBGrid::Column> columns = grid.columns();
    for (bool O::*option :
         {&O::trackSections, &O::trapSections, &O::pitSections, &O::logicalSections,
          &O::intermediateSections, &O::customSections, &O::weather, &O::engine, &O::team}) {
        O alone;
        alone.*option = options.*option;
        auto chosen = std::views::filter(columns, [&alone](const TDBGrid::Column &column) {
            return isShown(column.field, alone) && !isShown(column.field, {});
        });
        if (std::ranges::any_of(chosen, &TDBGrid::Column::width))
            continue;
        for (TDBGrid::Column &column : chosen)
            column.width = columnWidth(grid, column.field);
    }
    return columns;
}

QString cardTitle(const QString &field, const CardCellOptions &options)
{
    if (field == u"LapFuelUsed" && ShownSession().MetricUnits)
        return options.economy ? u"Lap L/100Km"_qs : u"L/lap"_qs;
    if (field == u"LapFuelUsed")
        return options.economy ? u"Lap MPG"_qs : u"gal/lap"_qs;
    const TSectionData *section = UseAlternateSectionNames ? sectionOf(field) : nullptr;
    return section && !section->Alias.isEmpty() ? section->Alias : field;
}

void showCardCell(const RecordSet &records, int record, int row, const QString &field,
                  const CardCellOptions &options, CellView &cell)
{
    const TCompetitorInfo *car =
        records.hasColumn("Car") ? shownCar(records.text(record, "Car").trimmed()) : nullptr;
    CellLook &look = cell.look = lapLook(records, record, row, car, options);
    const ColumnType type = records.columns()[size_t(records.column(field))].type;
    look.alignment = type == ColumnType::Float ? Qt::AlignRight : Qt::AlignHCenter;
    if (type == ColumnType::Float)
        cell.text = realText(field, records.real(record, field), options);
    else if (type == ColumnType::Text && cell.text.size() == 1)
        markLetter(cell.text.front(), look);
    if (car && isOneOf(field, {u"Class", u"P", u"Driver", u"Car", u"PIC"})) {
        if (const Color color = classColor(car->ClassName); color != CellLook::Unset)
            look.background = color;
    }
    if (look.text != CellLook::Unset)
        look.text = readableText(look);
}
