#include "CarFilter.h"

#include "FilterMenu.h"
#include "Model.h"
#include "ShownCars.h"
#include "TextLiterals.h"

bool CarFilter::passes(const TCompetitorInfo &car) const
{
    const bool isChosen = showAll || car.Selected || (withTeamCars && isTeamCar(car.Number));
    return isChosen && passesClass(car.ClassName);
}

bool CarFilter::passesClass(const QString &name) const
{
    if (keepsToOurClass() && name != TeamCarRecord().ClassName)
        return false;
    return !classes || ClassList.size() < 2 || name.isEmpty() || classes->passes(name);
}

bool CarFilter::keepsToOurClass() const
{
    return excludeOtherClasses && !TeamCarRecord().ClassName.isEmpty();
}

QString CarFilter::contradiction() const
{
    const QString &ours = TeamCarRecord().ClassName;
    return keepsToOurClass() && !passesClass(ours)
        ? u"\"Exclude Other Classes\" leaves %1, which \"Classes\" leaves out"_qs.arg(ours)
        : QString();
}

QStringList classNames()
{
    QStringList names;
    for (const TClassLeader &known : ClassList)
        names += known.Name;
    return names;
}

void offerClasses(FilterMenu &classes)
{
    classes.setVisible(ClassList.size() > 1);
    if (classes.isVisible())
        classes.offer(classNames());
}

void showTeamClassOnly(FilterMenu &classes)
{
    const QString ours = TeamCarRecord().ClassName;
    if (ours.isEmpty())
        return;
    offerClasses(classes);
    classes.showOnly(ours);
}
