#include "CardFields.h"

#include "LapStatistics.h"
#include "Numbers.h"
#include "ShownTimes.h"
#include "TextLiterals.h"

using enum ColumnType;

namespace {

struct FieldKind
{
    QStringView name;
    ColumnType type;
};
constexpr FieldKind BeforeSections[] = {
    {u"P", Int32},     {u"Car", Text},      {u"Class", Text}, {u"PIC", Int32},   {u"Driver", Text},
    {u"Lap", Int32},   {u"LapTime", Float}, {u"Diff", Text},  {u"Gap", Text},    {u"Status", Text},
    {u"Speed", Float}, {u"LSP", Int32},     {u"Team", Text},  {u"Engine", Text}, {u"Flag", Text}};
static_assert(std::size(BeforeSections) == CardFields::Flag + 1);

constexpr struct : FieldKind
{
    int CardFields::*number;
} BehindSections[] = {{{u"ElapsedTime", Float}, &CardFields::ElapsedTime},
                      {{u"GapOnTrack", Float}, &CardFields::GapOnTrack},
                      {{u"LeaderLap", Int32}, &CardFields::LeaderLap},
                      {{u"TOD", Float}, &CardFields::TOD},
                      {{u"Track", Float}, &CardFields::Track},
                      {{u"Ambient", Float}, &CardFields::Ambient},
                      {{u"Humidity", Float}, &CardFields::Humidity},
                      {{u"Pressure", Float}, &CardFields::Pressure},
                      {{u"WindSpeed", Float}, &CardFields::WindSpeed},
                      {{u"WindDirection", Text}, &CardFields::WindDirection},
                      {{u"WindChill", Float}, &CardFields::WindChill},
                      {{u"OT_Used", Int32}, nullptr},
                      {{u"OT_Remain", Int32}, nullptr}};

} // namespace

CardFields CardFields::ofTrack()
{
    CardFields fields;
    int next = int(std::size(BeforeSections));
    for (int index = 0; index < TrackRecord.Sections.size(); ++index) {
        const TSectionData &section = TrackRecord.Sections[index];
        const auto hasItsName = [&section](const auto &field) {
            return section.Name.compare(field.name, Qt::CaseInsensitive) == 0;
        };
        // "LAP" is one of those that are taken. How long the pit lane is, few feeds tell.
        if ((section.Length > 0 || section.SectionType == u"P") && !section.Name.isEmpty()
            && std::ranges::none_of(BeforeSections, hasItsName)
            && std::ranges::none_of(BehindSections, hasItsName)
            && std::ranges::none_of(fields.sections, hasItsName))
            fields.sections.push_back(
                {section.Name, index, section.Length, section.SectionType.contains(u'T'), next++});
    }
    for (const auto &field : BehindSections) {
        if (field.number)
            fields.*field.number = next;
        ++next;
    }
    return fields;
}

void CardFields::addTo(RecordSet &table) const
{
    for (const FieldKind &field : BeforeSections)
        table.addColumn(field.name.toString(), field.type);
    for (const Section &section : sections)
        table.addColumn(section.name, Float);
    for (const FieldKind &field : BehindSections)
        table.addColumn(field.name.toString(), field.type);
}

SqlValue CardFields::valueOf(const Section &section, qint64 time) const
{
    return HasTime(time) && isSpeed(section)
        ? SqlValue(resultsSpeed(section.length, time, ShownSession()))
        : cardSeconds(time);
}

void CardFields::writeCar(RecordSet &table, int row, const TCompetitorInfo &car)
{
    table.set(
        row,
        {{Car, car.Number}, {Class, car.ClassName}, {Team, car.TeamName}, {Engine, car.Engine}});
}

SqlValue cardSeconds(qint64 time)
{
    return HasTime(time) ? SqlValue(double(time) / unitsPerSecond()) : SqlValue();
}

SqlValue cardPlace(qint64 place)
{
    return place > 0 ? SqlValue(place) : SqlValue();
}

double cardDegrees(double fahrenheit)
{
    return double(roundToInt(ShownSession().MetricUnits ? (fahrenheit - 32) * 5 / 9 : fahrenheit));
}

double cardPercent(double part)
{
    return double(roundToInt(part * 100));
}

double cardSpeed(qint64 lapTime)
{
    const TSessionInfo &session = ShownSession();
    return HasTime(lapTime) ? resultsSpeed(session.TrackLength, lapTime, session) : 0;
}
