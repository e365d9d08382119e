#include "ReportWindow.h"

#include "Grid.h"
#include "Model.h"
#include "ShownWork.h"
#include "TextLiterals.h"
#include "TimeText.h"
#include "Track.h"

#include <QStyle>

ReportWindow::ReportWindow(const QString &name, const QString &caption)
    : GridWindow(name, caption), option([this](MenuItem *sender) { optionChanged(*sender); })
{
    using enum MenuRow::Kind;
    describe({
        {ITEM(mnuShowAll), u"Show All Cars", Check, option},
        {ITEM(mnuExcludeOtherClasses), u"Exclude Other Classes", Check, option},
        {ITEM(mnuCarColorRows), u"Car Color Rows", Check, option},
    });
    for (FilterMenu *filter : {&mnuClasses, &mnuRatings})
        filter->onFilter = [this, filter] { optionChanged(*filter); };
    setStaysOnTop(true);
}

void ReportWindow::optionChanged(const MenuItem &sender)
{
    toggleMenuItem(sender);
    updateItems();
    refresh();
}

void ReportWindow::onChange(Changes changes, int car)
{
    if (changes & (Change::Cleared | Change::Track)) {
        finishWorkOn(*this); // which reads what is forgotten now
        forget();
    }
    GridWindow::onChange(changes, car);
}

void ReportWindow::LoadSettings(const SettingsFile &settings)
{
    GridWindow::LoadSettings(settings);
    updateItems();
    refresh();
}

void ReportWindow::ppmMenuPopup()
{
    GridWindow::ppmMenuPopup();
    offerClasses(mnuClasses);
    updateItems();
}

CarFilter ReportWindow::carFilter()
{
    // Without a class of our own all are shown, with their places overall.
    const bool hasClass = !TeamCarRecord().ClassName.isEmpty();
    const CarFilter filter{.showAll = mnuShowAll.isChecked(),
                           .excludeOtherClasses = hasClass && mnuExcludeOtherClasses.isChecked(),
                           .classes = &mnuClasses};
    explain(filter);
    return filter;
}

void ReportWindow::explain(const CarFilter &filter)
{
    m_filterNote = filter.contradiction();
}

RowLook ReportWindow::lookOf(const TCompetitorInfo *car, int row) const
{
    return rowLook(car, row, {.carColorRows = mnuCarColorRows.isChecked(), .penIsOwnColor = true});
}

bool ReportWindow::fallBackToAllCars()
{
    // Before its first lap every choice of cars is empty: that is no reason to forget it.
    const auto hasRun = [](const TCompetitorInfo &car) { return car.Laps > 0; };
    const auto waits = [&, filter = carFilter()](const TCompetitorInfo &car) {
        return !hasRun(car) && filter.passes(car);
    };
    const ArrayOfCompetitors &cars = DisplayCompetitors();
    if (mnuShowAll.isChecked() || std::ranges::none_of(cars, hasRun)
        || std::ranges::any_of(cars, waits))
        return false;
    mnuShowAll.setChecked(true);
    return true;
}

bool ReportWindow::hasSessionStamp() const
{
    return !isDocked() && ShownSession().ElapsedSeconds > 0;
}

void ReportWindow::fitToGrid()
{
    if (isDocked() || isMaximized())
        return;
    const int bar = style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    const int note = this->note().isEmpty() ? 0 : 2 * grid().textHeight(); // below the rows
    fitTo(grid().contentSize().grownBy(contentsMargins()) + QSize(bar, bar + note));
}

QString missingLinesNote()
{
    return areOnlyLapsTold() ? u"This feed tells no line crossings"_qs : QString();
}

QString sessionStamp()
{
    const TSessionInfo &session = ShownSession();
    return u" [%1 at %2]"_qs.arg(session.SessionCode,
                                 FormatSeconds(session.ElapsedSeconds, true, 3));
}
