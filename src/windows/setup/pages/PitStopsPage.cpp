/*
 * Edits the fuel figures, the pit stop times and the options of the pit windows. Fuel figures live
 * in a file, with one section for all cars and one for each car that has its own, and also in the
 * cars of the session. A change goes to the file first, then to the cars it concerns, and then
 * fuelChanged() books the fuel again. The fields and the table share the same conversions, so the
 * kept units stay the same whichever units are shown.
 */
#include "Pages.h"

#include "CarSettings.h"
#include "DataFiles.h"
#include "DisplaySettings.h"
#include "Fuel.h"
#include "Model.h"
#include "Numbers.h"
#include "PitWindows.h"
#include "Registry.h"
#include "ShownTimes.h"
#include "StartUp.h"
#include "TrackDistances.h"

namespace {

const QString FuelFile = u"FuelEconomy.ini"_qs;
const QString AllCars = u"FuelEconomy"_qs;

/// Kept in miles per gallon, or in gallons.
struct Figure
{
    QString key;
    double TCompetitorInfo::*field;
};
// These three are passed on by reference, kept in functions and compared by address, so use them
// themselves and not copies.
const Figure GreenEconomy{u"Green"_qs, &TCompetitorInfo::GreenFuelEconomy};
const Figure YellowEconomy{u"Yellow"_qs, &TCompetitorInfo::YellowFuelEconomy};
const Figure Capacity{u"Capacity"_qs, &TCompetitorInfo::FuelCapacity};

QString sectionOf(const QString &number)
{
    return u"Car_"_qs + number;
}

// Lets a fresh car load its fuel figures and reads the wanted one from it.
double usualValue(const Figure &figure)
{
    TCompetitorInfo anyCar;
    loadFuelFigures(anyCar);
    return anyCar.*figure.field;
}

/// Without a value the key goes.
void store(const QString &section, const QString &key, std::optional<double> value)
{
    SettingsFile file(DataFolder + FuelFile);
    if (value)
        file.setNumber(section, key, *value);
    else
        file.deleteKey(section, key);
    updateDataFile(file);
}

void fuelChanged()
{
    // Booked before the announcement, so that whoever follows it finds the new fuel.
    bookFuelOfAllCars();
    announceChange(Change::Laps | Change::Options);
}

Value<double> ofAllCars(const Figure &figure)
{
    const auto set = [&figure](double value) {
        store(AllCars, figure.key, value);
        if (&figure == &Capacity)
            TankCapacity = value;
        // Cars with a key of their own in the file keep their figure; the others take the new one
        // at once.
        for (TCompetitorInfo &car : CompetitorList)
            if (!dataFile(FuelFile).hasKey(sectionOf(car.Number), figure.key))
                car.*figure.field = value;
        fuelChanged();
    };
    return {[&figure] { return usualValue(figure); }, set};
}

void setOwn(const QString &number, const Figure &figure, std::optional<double> value)
{
    store(sectionOf(number), figure.key, value);
    // A number can belong to several entries, and they all get the figure. Without a value they
    // return to the usual one; the key is already gone from the file by then.
    for (const int index : FindCompetitorsByNumber(number))
        CompetitorList[index].*figure.field = value.value_or(usualValue(figure));
    fuelChanged();
}

// The units that the user thinks in

double shownVolume(double gallons)
{
    return SessionRecord.MetricUnits ? gallons * LitresPerGallon : gallons;
}

/// From miles per gallon to what is shown, and back: the way is the same.
double otherEconomy(double value)
{
    // With 3.785 litres to the gallon and 1.609 km to the mile this is about 235.2, so 10 miles
    // per gallon shows as 23.52 L/100Km, and 23.52 typed gives 10 again. A 0 passes through, which
    // avoids the division.
    const double product = 100 * LitresPerGallon / (MetresPerMile / 1000);
    return SessionRecord.MetricUnits && value > 0 ? product / value : value;
}

/// Likewise to and from the fuel for one lap.
double otherPerLap(double value)
{
    // 2.5 miles at 5 miles per gallon take 0.5 gallons, and 0.5 typed leads back to 5. In metric
    // units the length is multiplied by the litres of a gallon, which makes the result litres.
    // Without a track length it is 0.
    return value > 0 ? shownVolume(SessionRecord.TrackLength) / value : 0;
}

// One function serves both ways, so it has to be its own inverse. The limits of positiveNumber()
// apply to what is typed, before it is converted.
TypedValue converted(Value<double> kept, double (*other)(double))
{
    return positiveNumber(
        {[=] { return other(kept.get()); }, [=](double typed) { kept.set(other(typed)); }}, 3);
}

TypedValue volume(Value<double> gallons)
{
    return positiveNumber({[=] { return shownVolume(gallons.get()); },
                           [=](double typed) { gallons.set(typed / shownVolume(1)); }},
                          2);
}

bool knowsTrackLength()
{
    return SessionRecord.TrackLength > 0;
}

const Text EconomyUnit = byUnits(u"L/100Km", u"MPG");
const Text PerLapUnit = byUnits(u"L/Lap", u"g/Lap");
const Text VolumeUnit = byUnits(u"L", u"Gallons");

// The table of the cars

struct FuelColumn
{
    const Figure &figure;
    const Text &unit;
    double (*other)(double); ///< none for a volume

    TypedValue typed(Value<double> kept) const
    {
        return other ? converted(kept, other) : volume(kept);
    }
};
// Column 0 of the table is the car number, so entry 0 here is column 1 there. Titles, rows and
// setFuelCell() depend on this order, and so does the list of editable columns in
// buildPitStopsPage().
const FuelColumn FuelColumns[] = {
    {GreenEconomy, EconomyUnit, otherEconomy},
    {GreenEconomy, PerLapUnit, otherPerLap},
    {YellowEconomy, EconomyUnit, otherEconomy},
    {YellowEconomy, PerLapUnit, otherPerLap},
    {Capacity, VolumeUnit, nullptr},
};

QStringList fuelTitles()
{
    QStringList titles{u"Car"_qs};
    for (const FuelColumn &column : FuelColumns)
        titles += column.figure.key + u'\n' + column.unit();
    return titles << u"Laps\nper Tank"_qs;
}

/// Ours first, then by number.
BoundTable::Rows fuelRows()
{
    BoundTable::Rows rows;
    for (const TCompetitorInfo &car : CompetitorList) {
        QStringList &texts = rows.emplace_back(QStringList{car.Number});
        // Only the getter is called here, so the setter can stay empty.
        for (const FuelColumn &column : FuelColumns)
            texts += column.typed({[&] { return car.*column.figure.field; }, {}}).get();
        texts += LapsPerTank(car) > 0 ? fixedText(LapsPerTank(car), 7, 1) : QString();
    }
    const QStringList ours = TeamCarList.split(u',');
    // A car that is not ours has index -1, which as size_t is the largest value and sorts last.
    // Ours keep the order of the team list. Comparing the length before the text puts "7" before
    // "12" and "12" before "101".
    std::ranges::stable_sort(rows, {}, [&ours](const QStringList &row) {
        return std::tuple(size_t(ours.indexOf(row[0])), row[0].size(), row[0]);
    });
    return rows;
}

bool setFuelCell(const QString &number, int index, const QString &text)
{
    const FuelColumn &column = FuelColumns[index - 1];
    // Economy and fuel per lap are two views of one figure, so clearing either cell clears both.
    if (text.isEmpty()) {
        setOwn(number, column.figure, std::nullopt);
        return true;
    }
    // Without a track length the conversion would turn whatever is typed into 0.
    if (column.other == otherPerLap && !knowsTrackLength())
        return false;
    return column.typed({{}, [&](double value) { setOwn(number, column.figure, value); }})
        .set(text);
}

void addUsualFigures(SetupPage &page)
{
    const QString PaceLaps = u"PaceLaps"_qs;
    // The functions outlive this one, so they copy the key. Without an entry in the file it is 2
    // laps.
    const Value<int> paceLaps{[=] { return dataFile(FuelFile).integer(AllCars, PaceLaps, 2); },
                              [=](int laps) {
                                  store(AllCars, PaceLaps, laps);
                                  SessionRecord.PaceLaps = laps;
                                  fuelChanged();
                              }};
    page.group(u"Fuel Economy of All Cars");
    // Both fields show the same figure, so a change in one appears in the other when the page
    // follows.
    for (const Figure *figure : {&GreenEconomy, &YellowEconomy}) {
        page.edit(figure->key, converted(ofAllCars(*figure), otherEconomy), EconomyUnit)
            .named(("edt" + figure->key.toLatin1()).constData());
        page.edit(u"    or", converted(ofAllCars(*figure), otherPerLap), PerLapUnit)
            .named(("edtPerLap" + figure->key.toLatin1()).constData())
            .enabledIf(knowsTrackLength);
    }
    page.edit(u"Capacity", volume(ofAllCars(Capacity)), VolumeUnit).named("edtCapacity");
    page.edit(u"Pace Laps", wholeNumber(paceLaps, 0, 99));
    page.edit(u"Track Length", trackLength(), byUnits(u"Km", u"Miles"));
    page.check(mainItem(u"mnuMetric"));
}

// Null until the window has been made. As a condition, that counts as false.
TfrmPitWindows *pitWindows()
{
    return dynamic_cast<TfrmPitWindows *>(Form::byName(u"frmPitWindows"_qs));
}

/// Only on the user's word is the window made: it takes a tab of the main window at once.
void addPitWindows(SetupPage &page)
{
    using Window = TfrmPitWindows;
    // Looks the window up at each use, as it may come later than the page. Without it the box is
    // unchecked and disabled, and the setter relies on that, since it needs the window.
    const auto check = [&page](QStringView caption, MenuItem Window::*item) {
        page.check(caption,
                   {[item] { return pitWindows() && (pitWindows()->*item).isChecked(); },
                    [item](bool checked) { checkOf(pitWindows()->*item).set(checked); }})
            .enabledIf(pitWindows);
    };
    page.group(u"Pit Windows");
    page.button(u"Open Window", [] { openWindow(listedWindow<Window>(u"frmPitWindows")); });
    check(u"Draw All PitStops", &Window::mnuDrawAllPitStops);
    check(u"Draw Tire Type", &Window::mnuDrawTireType);
    check(u"Pit Lap #", &Window::mnuDrawPitLap);
    check(u"Show All Cars", &Window::mnuShowAllPitWindows);
    check(u"Zoom In", &Window::mnuZoomInPitWindows);
    const auto font = [] { return pitWindows() ? pitWindows()->font() : QFont(); };
    const auto setPitStopFont = [] { pitWindows()->mnuSetFont.click(); };
    page.font(u"Font", font, setPitStopFont).named("labPitStopFont").enabledIf(pitWindows);
}

} // namespace

void buildPitStopsPage(SetupPage &page, SetupHost &)
{
    // The shares 2 and 3 give the table of the cars three fifths of the width.
    page.column(2);
    addUsualFigures(page);
    page.group(u"Stops");
    page.edit(u"Pit Stop Time", duration(variable(PitStopTime, applyOptions)), u"seconds")
        .named("edtPitStopTime");
    page.note(u"What a stop costs on the road, lane included. Sets the rejoin marks.");
    // Decides which stops reset the fuel, so a change has to book the fuel again; for the time
    // above, applying the options is enough.
    page.edit(u"Minimum Time", duration(variable(MinimumPitStopTime, fuelChanged)), u"seconds")
        .named("edtMinimumPitStopTime")
        .hint(u"Stops less than this will not reset fuel.");

    addPitWindows(page);

    page.column(3);
    page.group(u"Each Car");
    page.note(u"Double-click a figure to give the car its own. Clear it to go back to that of all "
              "cars.");
    // Column 0, the car, and column 6, the laps per tank, can't be edited: one is the key, the
    // other is calculated.
    page.table({fuelTitles,
                fuelRows,
                u"The cars come with the feed."_qs,
                {1, 2, 3, 4, 5},
                setFuelCell})
        .named("sgdFuelEconomy");
}
