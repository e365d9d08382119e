#include "RunningOrder.h"

#include "CarFigures.h"
#include "CarFilter.h"
#include "DataFiles.h"
#include "Dialogs.h"
#include "Docking.h"
#include "FormSettings.h"
#include "NamedColors.h"
#include "Numbers.h"
#include "Registry.h"
#include "SettingsFile.h"
#include "ShownTimes.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "TextLiterals.h"

// The menu of the running order

namespace {

/// The former one when the answer is no whole number.
qint32 askNumber(const QString &title, const QString &prompt, qint32 number)
{
    toInteger(dialogs().inputBox(title, prompt, QString::number(number)).trimmed(), number);
    return number;
}

} // namespace

void TfrmRunningOrder::buildMenu()
{
    using enum MenuRow::Kind;
    constexpr int Away = Hidden | Disabled;
    const auto option = [this](MenuItem *sender) { toggleMenuItem(sender); };
    const auto show = [this] { refresh(); };
    const auto dock = [this](MenuItem *sender) { DocktoMain(sender); };
    const auto setPrecision = [this] {
        DisplayPrecision =
            std::clamp(askNumber(u"Gap Precision"_qs, u"Enter number of digits to display"_qs,
                                 DisplayPrecision),
                       0, MostDecimals);
        refresh();
    };
    const auto setRate = [this] {
        tmrUpdate.setInterval(
            std::max(0,
                     askNumber(u"Update Interval"_qs, u"Update Interval (ms), 0=event driven"_qs,
                               tmrUpdate.interval())));
    };
    const auto showGaps = [this](MenuItem *sender) {
        toggleMenuItem(sender);
        const TCompetitorInfo &us = TeamCarRecord();
        if (mnuGap2Us.isChecked() && mnuPostPitCar.isChecked() && !us.Number.isEmpty())
            announceLengthOfStop(us);
    };
    const auto undo = [this] {
        HiddenCars.clear();
        FrozenOrder = UndoOrder;
        refresh();
    };
    ppmMenu.build({
        {ITEM(mnuBlendLine), u"BlendLine\tAlt+B", Check | Away, option},
        {ITEM(mnuClearFreeze), u"Clear Freeze\tAlt+C", Away, [this] { ClearFreeze(); }},
        {ITEM(mnuFreezeField), u"Freeze Field\tAlt+F", Away, [this] { FreezeField(); }},
        {ITEM(mnuPause), u"Pause\tAlt+P", Check, show},
        {ITEM(mnuRestart), u"Restart\tAlt+R", Check | Away, option},
        {ITEM(mnuStartGrid), u"Start Grid\tAlt+S", Check | Away, option},
        {ITEM(mnuUndo), u"Undo\tCtrl+Z", undo},
        {ITEM(mnuSetLeader), u"Set Leader\tCtrl+L", Away, [this] { SetLeader(); }},
        {ITEM(mnuShowDetails), u"Show Details\tAlt+D", Check | On, option},
        {ITEM(mnuShowSpeed), u"- Show Speed", Check, show},
        {ITEM(mnuGap2Us), u"Gap2Us\tAlt+G", Check, showGaps},
        {ITEM(mnuGapPrecision), u"- Gap Precision", setPrecision},
        {ITEM(mnuShowDriver), u"Driver Name\tAlt+N", Check, option},
        {ITEM(mnuShowLastName), u"- Last Name Only", Check, show},
        {ITEM(mnuHighlightGap), u"Highlight Gap", [this] { SetHighlightGap(); }},
        {ITEM(mnuHighlightLeadLap), u"Highlight Lead Lap", Check, option},
        {ITEM(mnuHighlightPassAround), u"Highlight Pass Around", Check | On | Away, option},
        {ITEM(mnuPassAroundColor), u"> Pass Around Color", Away,
         [this] { PassAroundColor = dialogs().color(PassAroundColor).value_or(PassAroundColor); }},
        {ITEM(mnuHighlightLL),
         u"> Highlight ",
         {{ITEM(mnuHighlightLDCautionOnly), u"Caution Only", Check | On, show},
          {ITEM(mnuHighlightLDTeamClassOnly), u"Team Class Only", Check, show}}},
        {ITEM(mnuLapDownAFTERCaution), u"Lap Down AFTER Caution", Check | Disabled, option},
        {ITEM(mnuLiveRank), u"Live Rank\tAlt+L", Check | On, option},
        {ITEM(mnuShadedRows), u"Shaded  Rows", Check | On, option},
        {ITEM(mnuHideInactive), u"Hide Inactive", Check | On, option},
        {ITEM(mnuAutoFreezeField), u"Auto Freeze On FCY", Check | Away},
        {ITEM(mnuShowLastCaronLap), u"Show Last Car on Lap", Check, show},
        {ITEM(mnuPostPitCar), u"Post Pit Car", Check | On, show},
        {ITEM(mnuHighlightLSP), u"Highlight Laps Since Pit", Check, show},
        {ITEM(mnuLSPThresholds), u"LSP Thresholds"},
        {ITEM(mnuHighlightTeamCars), u"Highlight Team Cars", Check, show},
        &mnuHideColumn,
        {},
        {ITEM(mnuExcludeOtherClasses), u"Exclude Other Classes\tAlt+X", Check, option},
        {ITEM(mnuIncludeClassLeaders), u"Include Class Leaders", Check, option},
        {ITEM(mnuHighlightTeamClassLeaderOnly), u"Highlight Team Class Leader Only", Check, show},
        {ITEM(mnuExcludeEmergencyCars), u"Exclude Emergency (E) Cars", Check, option},
        &mnuClasses,
        {},
        {&mnuSetFont, "mnuFont", u"Font"},
        {ITEM(mnuDocktoMain), u"Dock to Main", Check, dock},
        {ITEM(mnuDocktoResults), u"Dock to Results", Check, dock},
        &mnuDocking,
        {ITEM(mnuOpenOnCaution), u"Open On Caution", Check | On | Away},
        {ITEM(mnuTimedRefreshes), u"Refresh Rate", setRate},
        &mnuSaveCSV,
        &mnuPrint,
        {ITEM(mnuClose), u"Close\tF9", [this] { close(); }},
        {ITEM(mnuRefresh), u"Refresh\tF5", [this] { refreshAll(); }},
        &mnuResetColumns,
        {&mnuSavelayout, "mnuSaveLayout", u"Save Layout"},
        {&mnuCopyToClipboard, "mnuCopyDatatoClipboard", u"Copy Data to Clipboard\tCtrl+C"},
        &mnuCopyImageToClipboard,
    });
    mnuHighlightLeadLap.hint = u"Highlight cars on the Lead Lap"_qs;
    mnuLiveRank.hint = u"Rank updated at each timeline"_qs;
    mnuClasses.onFilter = [this] { toggleMenuItem(); };
}

void TfrmRunningOrder::ppmMenuPopup()
{
    GridWindow::ppmMenuPopup();
    checkDockItems();
    mnuHighlightLL.setVisible(mnuHighlightLeadLap.isChecked());
    mnuIncludeClassLeaders.setVisible(mnuExcludeOtherClasses.isChecked());
    offerClasses(mnuClasses);

    qDeleteAll(mnuLSPThresholds.newItems());
    mnuLSPThresholds.setEnabled(mnuClasses.isVisible());
    if (!mnuClasses.isVisible())
        return;
    for (const MenuItem *option : mnuClasses.newItems()) {
        if (!option->isVisible())
            continue;
        const QString name = option->caption();
        mnuLSPThresholds.addCommand(name, [this, name] { SetLSPThreshold(name); }).name =
            u"mnuLSP_"_qs + option->name.mid(3);
    }
}

void TfrmRunningOrder::toggleMenuItem(MenuItem *sender)
{
    // One of these views at a time: the one that was asked for, else the first.
    MenuItem *const views[] = {&mnuStartGrid, &mnuRestart, &mnuBlendLine};
    const MenuItem *view =
        std::ranges::count(views, sender) && sender->isChecked() ? sender : nullptr;
    for (MenuItem *item : views) {
        if (!view && item->isChecked())
            view = item;
        item->setChecked(item == view);
    }

    const bool isFrozen = FrozenOrder.size() > 1;
    m_tint = view == &mnuBlendLine ? Blue : isFrozen ? Yellow : CellLook::Unset;
    m_caption = isFrozen ? withOptions(u"Freeze on Lap %1 at %2"_qs.arg(FrozenOrder[1].Laps + 1)
                                           .arg(captionTime(FrozenOrder[1].LineElapsed)))
                         : withOptions();
    m_lineView = {};
    if (view == &mnuStartGrid)
        FrozenOrder.clear();
    refresh();
}

QString TfrmRunningOrder::withOptions(const QString &order) const
{
    QString caption = mnuRestart.isChecked() ? u"ReStart"_qs
        : mnuLiveRank.isChecked()            ? order + u" (Live Rank)"_qs
                                             : order;
    if (mnuStartGrid.isChecked())
        caption += u" Start Grid"_qs;
    if (mnuBlendLine.isChecked())
        caption += u" BlendLine included"_qs;
    if (mnuExcludeOtherClasses.isChecked())
        caption += u" - Exclude Other Classes"_qs;
    return caption;
}

void TfrmRunningOrder::refreshAll()
{
    keepWidths();
    m_lineView = {};
    followFreeze();
    refresh();
}

void TfrmRunningOrder::DocktoMain(MenuItem *sender)
{
    if (sender)
        (sender == &mnuDocktoMain ? mnuDocktoResults : mnuDocktoMain).setChecked(false);
    if (mnuDocktoMain.isChecked() || mnuDocktoResults.isChecked()) {
        const QString name = mnuDocktoResults.isChecked() ? u"pnlTop"_qs : u"frmMain"_qs;
        if (DockSite *site = DockSite::byName(name, *this))
            dockInto(*site);
    } else if (isDocked() && !dockSite()->hasTabs()) {
        Undock();
    }
}

/// The window may have been moved in other ways.
void TfrmRunningOrder::checkDockItems()
{
    const QString site = isDocked() ? dockSite()->name() : QString();
    mnuDocktoMain.setChecked(site == u"frmMain");
    mnuDocktoResults.setChecked(site == u"pnlTop");
}

void TfrmRunningOrder::SetHighlightGap()
{
    const auto threshold = [this] {
        return fixedText(inSeconds(GapThreshold), 7, ShownSession().Decimals);
    };
    const QString answer =
        dialogs().inputBox(u"Gap Threshold"_qs, u"Gap to highlight, 0 to disable."_qs, threshold());
    double seconds = 0;
    const bool isNumber = userNumber(answer.trimmed(), seconds);
    if (isNumber)
        GapThreshold = durationOf(seconds);
    mnuHighlightGap.setCaption(u"Highlight Gap (%1)"_qs.arg(threshold()));
    mnuHighlightGap.setChecked(GapThreshold > 0ms || CautionGapThreshold > 0ms);
    refresh();
    if (!isNumber)
        dialogs().message(u"'%1' is not a valid number"_qs.arg(answer));
}

void TfrmRunningOrder::SetLSPThreshold(const QString &className)
{
    const qint32 threshold = askNumber(
        u"LSP Threshold for "_qs + className,
        u"Enter LSP Threshold. Cars with more laps since their stop will be highlighted in red "
        "as likely to pit."_qs,
        GetClassLSPThreshold(className));
    if (const int index = FindOrAddClass(className, false); index >= 0)
        ClassList[index].LSPThreshold = threshold;
    SettingsFile file(DataFolder + u"ClassMenus.ini"_qs);
    file.setInteger(u"LSP Threshold"_qs, className.trimmed(), threshold);
    updateDataFile(file);
    refresh();
}

void TfrmRunningOrder::chooseClassColor(int column, int row)
{
    const QString name = sgdResults.text(column, row).trimmed();
    if (row < 1 || sgdResults.text(column, 0) != u"CLS" || FindOrAddClass(name, false) < 0)
        return;
    const std::optional<Color> color = dialogs().color(GetClassColor(name), name);
    if (!color || FindOrAddClass(name, false) < 0) // the feed ran on
        return;
    SetClassColor(name, *color);
    announceChange(Change::Options);
    refresh();
}

void TfrmRunningOrder::saveLayout()
{
    const QString name =
        dialogs().saveFile({.title = u"Save Layout"_qs,
                            .filter = u"Configuration Files|*.ini|All Files|*.*"_qs,
                            .extension = u"ini"_qs});
    if (name.isEmpty())
        return;
    SettingsFile file(name);
    SaveGridColumns(sgdResults, file);
    if (!file.update())
        dialogs().message(u"Can't write "_qs + name);
}
