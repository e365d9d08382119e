/*
 * Filters names by check marks that are kept in a settings file. Options are made on demand, when
 * a name is first offered or tested, and start with their stored state. A click may adjust the
 * other options, then the states are saved and onFilter is called.
 */
#include "FilterMenu.h"

#include "SettingsFile.h"
#include "StartUp.h"
#include "TextLiterals.h"

FilterMenu::FilterMenu(const QString &name, const QString &caption, const QString &file)
    : MenuItem(name, caption), all({}, u"All"_qs), file(file)
{
    add(all);
    all.onClick = [this] { clicked(all); };
}

void FilterMenu::offer(const QStringList &names)
{
    for (MenuItem *item : newItems())
        item->setVisible(names.contains(item->caption(), Qt::CaseInsensitive));
    for (const QString &name : names) {
        if (!name.isEmpty())
            option(name).setVisible(true);
    }
}

bool FilterMenu::passes(const QString &name)
{
    // Asked before looking at the other option, so that a new name gets its option even when
    // everything passes.
    const bool checked = option(name).isChecked();
    return checked || all.isChecked();
}

MenuItem &FilterMenu::option(const QString &name)
{
    const QString caption = name.isEmpty() ? u"Not Rated"_qs : name;
    if (MenuItem *known = findByCaption(caption))
        return *known;
    MenuItem &item = addOption(name, [this](MenuItem *sender) { clicked(*sender); });
    item.setCaption(caption);
    const SettingsFile stored(DataFolder + file);
    // The fallback is for a whole missing section. A name missing from an existing one starts
    // checked.
    item.setChecked(
        stored.boolean(stored.hasSection(section) ? section : otherSection, item.name, true));
    return item;
}

void FilterMenu::clicked(const MenuItem &sender)
{
    if (onlyOne && &sender != &all)
        return showOnly(sender.caption());
    const std::vector<MenuItem *> options = newItems();
    // Hidden options don't count: if the only one still checked is hidden, unchecking the last
    // visible one checks them all again.
    const bool anyPasses = std::ranges::any_of(
        options, [](const MenuItem *item) { return item->isVisible() && item->isChecked(); });
    // Without any class there would be nothing to see.
    if (!all.autoCheck && (&sender == &all || !anyPasses)) {
        for (MenuItem *item : options)
            item->setChecked(true);
    }
    save();
}

void FilterMenu::showOnly(const QString &name)
{
    for (MenuItem *item : newItems())
        item->setChecked(item->caption() == name);
    save();
}

void FilterMenu::save()
{
    SettingsFile stored(DataFolder + file);
    for (const MenuItem *item : items()) {
        // Plain commands have no state to store, and without a section nothing is stored, but
        // onFilter is still called.
        if (item->autoCheck && !section.isEmpty())
            stored.setBoolean(section, item->name, item->isChecked());
    }
    stored.save();
    if (onFilter)
        onFilter();
}
