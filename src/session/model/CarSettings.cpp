#include "CarSettings.h"

#include "Colors.h"
#include "DataFiles.h"
#include "Host.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Paths.h"
#include "Registry.h"
#include "StartUp.h"
#include "TextTools.h"
#include "Vocabulary.h"

#include <QCoreApplication>
#include <QFileInfo>

namespace {

/// A run type may have a file of its own.
QString carColorsFile()
{
    if (SessionRecord.SessionCode.size() > 2) {
        const QString name = u"CarColors"_qs + MakeSafeName(SessionRecord.RunType) + u".ini"_qs;
        if (QFileInfo(DataFolder + name).isFile())
            return name;
    }
    return u"CarColors.ini"_qs;
}

/// Without a picture file the car keeps the picture that it has.
void loadNumberPicture(TCompetitorInfo &car)
{
    const SettingsFile &colors = dataFile(carColorsFile());
    const QString chosen = filePath(colors.text(car.Number, u"bitmap"_qs));
    if (!chosen.isEmpty() && QFileInfo(chosen).isFile()) {
        car.Picture = loadPicture(chosen);
        return;
    }
    const bool hasColors = colors.hasSection(car.Number);
    const QStringList endings = hasColors ? QStringList{u".bmp"_qs, u".png"_qs, u".jpg"_qs}
                                          : QStringList{u".png"_qs, u".jpg"_qs, u".bmp"_qs};
    for (const QString &ending : endings) {
        const QString file = QCoreApplication::applicationDirPath() + u"/CarNumbers/"_qs
            + MakeSafeName(car.Number) + ending;
        if (!QFileInfo(file).isFile())
            continue;
        car.Picture = loadPicture(file);
        if (!car.Picture && hasColors && ending == u".jpg")
            host().message(u"Could not load "_qs + file);
        return;
    }
}

void loadColors(TCompetitorInfo &car)
{
    const SettingsFile &file = dataFile(carColorsFile());
    const int defaultPen = file.hasSection(car.Number)
        ? Black
        : file.integer(u"default"_qs, u"PenColor"_qs, DefaultCarColor != 0 ? Black : White);
    car.Selected = file.boolean(car.Number, u"Selected"_qs);
    car.CarColor = file.integer(car.Number, u"CarColor"_qs, DefaultCarColor);
    car.PenColor = file.integer(car.Number, u"PenColor"_qs, defaultPen);
    car.GraphColor = file.integer(car.Number, u"GraphColor"_qs, -1);
    car.GraphShape = file.integer(car.Number, u"GraphShape"_qs, -1);
    car.GraphSize = file.integer(car.Number, u"GraphSize"_qs, -1);
    car.GraphWidth = file.integer(car.Number, u"GraphWidth"_qs, -1);
}

/// Points stand under the driver or the number, in the section of the class or in the common one.
void loadPoints(TCompetitorInfo &car)
{
    const SettingsFile &file = dataFile(u"CurrentPoints.Txt"_qs);
    const QString fullName = (car.FirstName.trimmed() + u' ' + car.LastName.trimmed()).trimmed();
    const QString className = ClassList.size() > 1 ? GetClassName(car.ClassIndex) : QString();
    for (const QString &section : {className, u"CurrentPoints"_qs})
        for (const QString &key : {car.Driver, fullName, car.Number})
            if (!section.isEmpty() && !key.isEmpty() && file.hasKey(section, key)) {
                car.Points = file.integer(section, key, car.Points);
                return;
            }
}

void keepColors(const TCompetitorInfo &car, SettingsFile &file)
{
    const QString &section = car.Number;
    const auto keep = [&](const QString &key, bool wanted, int value) {
        if (wanted)
            file.setInteger(section, key, value);
        else
            file.deleteKey(section, key);
    };
    const bool ownColor = car.CarColor != DefaultCarColor;
    keep(u"CarColor"_qs, ownColor, car.CarColor);
    keep(u"PenColor"_qs, ownColor, car.PenColor);
    keep(u"Selected"_qs, car.Selected, 1);
    keep(u"GraphColor"_qs, car.GraphColor >= 0, car.GraphColor);
    keep(u"GraphShape"_qs, car.GraphShape >= 0, car.GraphShape);
    keep(u"GraphSize"_qs, car.GraphSize >= 0, car.GraphSize);
    keep(u"GraphWidth"_qs, car.GraphWidth >= 0, car.GraphWidth);
    if (file.keys(section).isEmpty())
        file.eraseSection(section);
}

} // namespace

void loadFuelFigures(TCompetitorInfo &car)
{
    const SettingsFile &file = dataFile(u"FuelEconomy.ini"_qs);
    const QString all = u"FuelEconomy"_qs;
    const auto figure = [&](const QString &key, double missing) {
        return file.number(u"Car_"_qs + car.Number, key, file.number(all, key, missing));
    };
    SessionRecord.PaceLaps = file.integer(all, u"PaceLaps"_qs, 2);
    car.GreenFuelEconomy = figure(u"Green"_qs, 3.25);
    car.YellowFuelEconomy = figure(u"Yellow"_qs, 7);
    car.FuelCapacity = figure(u"Capacity"_qs, TankCapacity);
}

void saveFuelFigures(const TCompetitorInfo &car)
{
    TCompetitorInfo known;
    known.Number = car.Number;
    loadFuelFigures(known);
    SettingsFile file(DataFolder + u"FuelEconomy.ini"_qs);
    const auto save = [&](const QString &key, double TCompetitorInfo::*figure) {
        if (car.*figure > 0 && car.*figure != known.*figure)
            file.setNumber(u"Car_"_qs + car.Number, key, car.*figure);
    };
    save(u"Green"_qs, &TCompetitorInfo::GreenFuelEconomy);
    save(u"Yellow"_qs, &TCompetitorInfo::YellowFuelEconomy);
    save(u"Capacity"_qs, &TCompetitorInfo::FuelCapacity);
    updateDataFile(file);
}

void loadUserSettings(TCompetitorInfo &car)
{
    loadColors(car);
    loadFuelFigures(car);
}

void loadCarSettings(TCompetitorInfo &car)
{
    loadUserSettings(car);
    car.PrevBestTime =
        timeUnits(dataFile(u"PracticeTimes.ini"_qs).integer(car.Number, u"PracticeTime"_qs));
    loadPoints(car);
    loadNumberPicture(car); // comes last: while a message is shown the car may go
}

void SaveCarColors(const std::vector<const TCompetitorInfo *> &Competitors)
{
    SettingsFile file(DataFolder + carColorsFile());
    for (const TCompetitorInfo *car : Competitors)
        if (!car->Number.isEmpty())
            keepColors(*car, file);
    updateDataFile(file);
}

void SaveCarColors(const TCompetitorInfo &Competitor)
{
    SaveCarColors(std::vector{&Competitor});
}
