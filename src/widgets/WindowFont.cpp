/*
 * Applies a font to a window with its lists and grids, and keeps one common font together with the
 * time of its choice. That time is also kept in the sections of other fonts, so that
 * isFormerFont() can tell which of them are older than the common one.
 */
#include "WindowFont.h"

#include "ControlSettings.h"
#include "DateTimes.h"
#include "Grid.h"
#include "SettingsSection.h"
#include "TextLiterals.h"

namespace {

const QString Section = u"CommonFont"_qs;
const QString ChosenAt = u"CommonFontChosenAt"_qs; ///< also of each font that is saved later

struct CommonFont
{
    QFont font;
    DateTime chosenAt = 0; ///< 0 = never

    void keep(const SettingsSection &section)
    {
        // The time goes first: on loading it is filled in here and then decides whether there is a
        // font to read.
        section.keep(ChosenAt, chosenAt);
        if (chosenAt > 0)
            keepFont(section, font, {});
    }
};

CommonFont &common()
{
    static CommonFont font;
    return font;
}

} // namespace

void setFontOfWindow(QWidget &window, const QFont &font)
{
    // Measured before the font changes, because adaptedWidth() needs the former letter width to
    // convert the columns.
    std::vector<std::pair<Grid *, int>> grids;
    for (Grid *grid : window.findChildren<Grid *>())
        grids.emplace_back(grid, grid->letterWidth());
    window.setFont(font);
    for (QAbstractScrollArea *list : window.findChildren<QAbstractScrollArea *>())
        list->setFont({}); // the window's, also when that changes again
    for (const auto &[grid, former] : grids)
        for (int column = 0; column < grid->columnCount(); ++column)
            grid->setColumnWidth(column, grid->adaptedWidth(grid->columnWidth(column), former));
}

const QFont &commonFont()
{
    return common().font;
}

void chooseCommonFont(const QFont &font)
{
    common() = {font, now()};
}

void loadCommonFont(const SettingsFile &settings)
{
    // Otherwise a font from settings loaded earlier would remain when these have none.
    common() = {};
    common().keep(SettingsSection::loading(settings, Section));
}

void saveCommonFont(SettingsFile &settings)
{
    common().keep(SettingsSection::saving(settings, Section));
}

// On loading, a section without a time counts as 0. If the common font was chosen at 5, a section
// with 3 is former and one with 5 is not. On saving, the section gets the common font's time, and
// the answer is false, as it is when no common font was ever chosen.
bool isFormerFont(const SettingsSection &section)
{
    const DateTime last = common().chosenAt;
    DateTime chosenAt = section.isSaving() ? last : 0;
    if (last > 0)
        section.keep(ChosenAt, chosenAt);
    return chosenAt < last;
}
