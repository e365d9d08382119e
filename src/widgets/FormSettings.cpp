/*
 * Carries the state of windows between Form objects and a settings file. Most of the keep
 * functions serve both directions: the SettingsSection knows whether it saves or loads, and its
 * keep either writes the given variable or replaces it with the stored value. Saving runs through
 * save(), which writes the file itself unless saveForms is collecting several windows. Loading
 * goes in steps: LoadFormSettings applies placement, look, menus and controls, LoadDocking then
 * docks or floats the window, and LoadTabOrder needs the docked windows in place before it can
 * sort their tabs.
 */
#include "FormSettings.h"

#include "ControlSettings.h"
#include "Docking.h"
#include "Guarded.h"
#include "Menu.h"
#include "Places.h"
#include "SettingsSection.h"
#include "StringGrid.h"
#include "TextLiterals.h"

#include <QScopedValueRollback>
#include <QTabBar>

#include <map>

namespace {

// As settings files number them
constexpr int NormalStyle = 0, StaysOnTop = 3;
constexpr int NormalState = 0, MaximizedState = 2;

// The file that saveForms is filling just now. save() compares addresses and leaves writing this
// one to the caller; while it is null, each save writes its file.
const SettingsFile *writtenLater = nullptr;

// For a floating window only "Docked" is written, as false. Site and tab from an earlier time may
// stay in the file, which does no harm because LoadDocking looks at "Docked" first.
void saveDocking(const Form &form, SettingsFile &settings)
{
    const DockSite *site = form.dockSite();
    settings.setBoolean(form.section(), u"Docked"_qs, site);
    if (!site)
        return;
    settings.setText(form.section(), u"DockSite"_qs, site->name());
    if (const auto *tabs = dynamic_cast<const TabSite *>(site))
        settings.setInteger(form.section(), u"Tab"_qs, tabs->indexOf(form.parentWidget()));
    settings.setText(form.section(), u"DockParentClass"_qs, site->parentClass());
}

// The locals start with the window's present state. Saving writes them; loading overwrites those
// that the file has, so a missing key applies what is already there.
void keepPlacement(const SettingsSection &section, Form &form)
{
    if (section.isSaving())
        keepPlace(section, form);
    int style = form.staysOnTop() ? StaysOnTop : NormalStyle;
    int border = int(form.borderStyle());
    int state = form.isMaximized() ? MaximizedState : NormalState;
    int borderWidth = form.borderWidth();
    const std::pair<const char16_t *, int *> values[] = {
        {u"FormStyle", &style},
        {u"BorderStyle", &border},
        {u"WindowState", &state},
        {u"BorderWidth", &borderWidth},
    };
    for (const auto &[key, value] : values)
        section.keep(QString::fromUtf16(key), *value);
    if (section.isSaving())
        return;

    // The desktop does not tell a window again how large it is when it is maximised anew.
    const bool staysMaximized =
        form.isVisible() && !form.isDocked() && form.isMaximized() && state == MaximizedState;
    // Style, borders and place are applied to a window in its normal state, so it is maximised
    // again only at the very end. A docked window keeps its state.
    if (!form.isDocked() && !staysMaximized)
        form.setWindowState(Qt::WindowNoState);
    form.setStaysOnTop(style == StaysOnTop);
    // A number outside the enumeration, such as 9 or -1, leaves the present border style.
    if (border >= 0 && border <= int(BorderStyle::SizeToolWindow))
        form.setBorderStyle(BorderStyle(border));
    constexpr int WidestBorder = 100; ///< a file from elsewhere may say anything
    form.setBorderWidth(std::clamp(borderWidth, 0, WidestBorder));
    if (staysMaximized)
        return;
    keepPlace(section, form);
    if (!form.isDocked() && state == MaximizedState)
        form.setWindowState(Qt::WindowMaximized);
}

void keepLook(const SettingsSection &section, Form &form)
{
    keepFont(section, form);
    Color color = form.color();
    if (section.keep(u"Color"_qs, color))
        form.setColor(color);
}

// Each control is guarded on its own, so that one that fails does not keep the others from being
// handled. The step names the form and the control.
void keepControls(const SettingsSection &section, Form &form)
{
    for (QObject *control : form.components()) {
        const QString step = form.name() + u' ' + control->objectName();
        guarded(step.toUtf8(), [&] { keepControl(section, form, *control); });
    }
}

void save(Form &form, SettingsFile &settings, bool withVisible)
{
    const SettingsSection section = SettingsSection::saving(settings, form.section());
    saveDocking(form, settings);
    keepPlacement(section, form);
    keepLook(section, form);
    if (withVisible)
        settings.setBoolean(form.section(), u"Visible"_qs, !form.isHidden());
    for (const Menu *menu : form.menus)
        SaveMenuChecks(menu->root, settings, form.section());
    keepControls(section, form);
    if (&settings != writtenLater)
        settings.save();
    form.setWindowState(form.windowState() & ~Qt::WindowMinimized);
}

} // namespace

void keepPlace(const SettingsSection &section, Form &form)
{
    // Marks a missing coordinate. Loading starts from it when the window has no place yet; if the
    // file gives no Top or Left either, only the size is applied. Saving skips both keys for such
    // a window, so the mark does not get into the file.
    constexpr int Nowhere = -1'000'000;
    constexpr int Largest = 16'000; // beyond it a window takes gigabytes
    const QRect place = form.WindowPosition();
    int top = form.hasPlace() ? place.top() : Nowhere;
    int left = form.hasPlace() ? place.left() : Nowhere;
    int width = place.width(), height = place.height();
    QString desktop = section.isSaving() ? desktopText() : QString();
    if (form.hasPlace() || !section.isSaving()) {
        section.keep(u"Top"_qs, top);
        section.keep(u"Left"_qs, left);
    }
    section.keep(u"Width"_qs, width);
    section.keep(u"Height"_qs, height);
    section.keep(u"Desktop"_qs, desktop);
    if (section.isSaving())
        return;

    // Files of before have a window that was never open in the corner.
    const bool wasNeverOpen = desktop.isEmpty() && top == 0 && left == 0;
    // An unusable size discards the stored position too: 800 by 20000 changes nothing here. The
    // check against the screen below still runs, for the place the window has.
    if (width > 0 && height > 0 && std::max(width, height) <= Largest) {
        if (wasNeverOpen || top == Nowhere || left == Nowhere)
            form.setWindowSize({width, height});
        else
            form.setWindowPosition({left, top, width, height});
    }
    desktop == desktopText() ? KeepFormOnScreen(form) : fitOntoDesktop(form);
}

void SaveFormSettings(Form &form, SettingsFile &settings)
{
    save(form, settings, true);
}

// The rollback resets writtenLater at the end, also when an exception leaves the function. A
// window that fails does not stop those after it.
void saveForms(const std::vector<Form *> &forms, SettingsFile &settings)
{
    const QScopedValueRollback<const SettingsFile *> once(writtenLater, &settings);
    for (Form *form : forms)
        guarded("SaveSettings", [&] { form->SaveSettings(settings); });
}

void SaveFormSettingsIni(Form &form, SettingsFile &settings)
{
    save(form, settings, false);
}

void LoadFormSettings(Form &form, const SettingsFile &settings)
{
    const SettingsSection section = SettingsSection::loading(settings, form.section());
    keepPlacement(section, form);
    keepLook(section, form);
    for (Menu *menu : form.menus) {
        // The section "Menu" comes first and the window's own second, so the window's own wins. An
        // item that is missing there keeps what the first pass set, since its present state is the
        // default.
        LoadMenuChecks(menu->root, settings, u"Menu"_qs);
        LoadMenuChecks(menu->root, settings, form.section());
    }
    keepControls(section, form);
}

void LoadDocking(Form &form, const SettingsFile &settings)
{
    if (settings.boolean(form.section(), u"Docked"_qs)) {
        const QString name = settings.text(form.section(), u"DockSite"_qs);
        // A site that can't be found leaves the window as it is, neither docked nor floated.
        if (DockSite *site = DockSite::byName(name, form))
            form.dockInto(*site);
        return;
    }
    if (form.isDocked()) {
        form.Undock();
        form.setVisible(settings.boolean(form.section(), u"Visible"_qs));
    }
}

void LoadTabOrder(const SettingsSection &settings)
{
    for (DockSite *site : DockSite::all()) {
        auto *tabs = dynamic_cast<TabSite *>(site);
        // Sorted by saved position; pages with the same number keep their present order. Moving
        // from the lowest up means that a later move does not disturb the tabs already placed.
        // With A, B, C saved as 2, 0, 1, B goes to 0, then C to 1, and A ends at 2.
        std::multimap<int, QWidget *> pages;
        for (int tab = 0; tabs && tab < tabs->count(); ++tab)
            if (const Form *form = tabs->formAt(tab)) {
                int saved = tab;
                settings.other(form->section()).keep(u"Tab"_qs, saved);
                pages.emplace(saved, tabs->widget(tab));
            }
        // The index is asked for anew because earlier moves shift it. A saved 7 among three tabs
        // becomes 2.
        for (const auto &[tab, page] : pages)
            tabs->tabBar()->moveTab(tabs->indexOf(page), std::clamp(tab, 0, tabs->count() - 1));
    }
}

void SaveMenuChecks(const MenuItem &item, SettingsFile &settings, const QString &section)
{
    if (!item.name.isEmpty())
        settings.setBoolean(section, item.name, item.isChecked());
    for (const MenuItem *each : item.items())
        SaveMenuChecks(*each, settings, section);
}

void LoadMenuChecks(MenuItem &item, const SettingsFile &settings, const QString &section)
{
    // The root takes in all keys of the section, also those that no present item has. A second
    // section adds to the same map and replaces equal keys.
    if (!item.parentItem())
        for (const QString &key : settings.keys(section))
            item.storedChecks[key.toLower()] = settings.boolean(section, key);
    if (!item.name.isEmpty())
        item.setChecked(settings.boolean(section, item.name, item.isChecked()));
    for (MenuItem *each : item.items())
        LoadMenuChecks(*each, settings, section);
}

namespace {

// Column 3 and "Width" give "Col_3_Width".
QString columnKey(int column, const char16_t *what)
{
    return u"Col_%1_%2"_qs.arg(column).arg(QString::fromUtf16(what));
}

} // namespace

void SaveGridColumns(const TStringGrid &grid, SettingsFile &settings)
{
    for (int column = 0; column < grid.columnCount(); ++column) {
        settings.setText(grid.objectName(), columnKey(column, u"Name"), grid.text(column, 0));
        settings.setInteger(grid.objectName(), columnKey(column, u"Width"),
                            grid.columnWidth(column));
    }
}

// Goes by column number and reads just the columns that the grid has now, so their count must be
// set before. A negative width becomes 0.
void LoadGridColumns(TStringGrid &grid, const SettingsFile &settings)
{
    const SettingsSection section = SettingsSection::loading(settings, grid.objectName());
    for (int column = 0; column < grid.columnCount(); ++column) {
        QString title = grid.text(column, 0);
        int width = grid.columnWidth(column);
        if (section.keep(columnKey(column, u"Name"), title))
            grid.setText(column, 0, title);
        if (section.keep(columnKey(column, u"Width"), width))
            grid.setColumnWidth(column, std::max(width, 0));
    }
}
