#pragma once

#include "CarFilter.h"
#include "GridWindow.h"
#include "RowColors.h"

/// What every such window listens to, beside the times that it shows.
inline constexpr Changes ReportChanges = Change::Classes | Change::Selection | Change::TeamCar
    | Change::Track | Change::Options | Change::Cleared;

/// The frame of analyses and reports: a grid about the cars and drivers that the user chose, in
/// their colours. A window takes the items that it wants into its menu, and gives `option` to its
/// own check items:
///     ppmMenu.build({&mnuShowAll, {ITEM(mnuExcludeOtherClasses), u"Exclude Other Classes",
///                    Check | On, option}, &mnuClasses, {ITEM(mnuEngine), u"Engine", Check,
///                    option}});
/// At first no car is marked: a fill that finds none asks fallBackToAllCars().
class ReportWindow : public GridWindow
{
public:
    ReportWindow(const QString &name, const QString &caption);

    MenuItem mnuShowAll, mnuExcludeOtherClasses, mnuCarColorRows;

    void onChange(Changes changes, int car) override;
    void LoadSettings(const SettingsFile &settings) override;
    void ppmMenuPopup() override;

protected:
    /// Runs toggleMenuItem and refreshes; so do the items of classes and ratings.
    const MenuHandler option;
    /// What follows from a changed option: other items, a question, what the window has kept.
    virtual void toggleMenuItem(const MenuItem & /*sender*/) {}
    /// Enables and shows items as the options have it, also after these were loaded.
    virtual void updateItems() {}
    /// The session or its track is another one: drop all that was worked out.
    virtual void forget() {}

    virtual QString feedNote() const { return {}; } ///< what the feed lacks for the window
    QString note() const override { return m_filterNote.isEmpty() ? feedNote() : m_filterNote; }
    CarFilter carFilter();
    void explain(const CarFilter &filter); ///< for a window that makes its own
    bool showsRating(const QString &rating) { return mnuRatings.passes(rating); }
    RowLook lookOf(const TCompetitorInfo *car, int row) const;

    /// For a fill that found nothing: true when that has checked "Show All", so that it is worth
    /// filling once more.
    bool fallBackToAllCars();
    /// While it floats in a running session, its title ends in the sessionStamp.
    bool hasSessionStamp() const;
    /// While it floats, the window takes the size of its grid.
    void fitToGrid();

private:
    void optionChanged(const MenuItem &sender);

    QString m_filterNote; ///< why the latest filter lets no car pass, if that is so
};

/// For windows that live on the crossings of time lines, when the feed tells none.
QString missingLinesNote();

/// " [R1 at 1:02:03.456]"
QString sessionStamp();
