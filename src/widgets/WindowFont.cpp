#include "WindowFont.h"

#include "ControlSettings.h"
#include "Grid.h"
#include "SettingsSection.h"
#include "TextLiterals.h"

void setFontOfWindow(QWidget &window, const QFont &font)
{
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

QFont &commonFont()
{
    static QFont font;
    return font;
}

void keepCommonFont(const SettingsSection &section)
{
    if (!section.isSaving())
        commonFont() = {};
    keepFont(section, commonFont(), u"Common"_qs);
}

void setFontInFile(const QString &path, const QFont &font)
{
    SettingsFile file(path);
    for (const QString &section : file.sections()) {
        const bool isPanel = file.hasKey(section, u"Alignment"_qs); // a window's font leaves them
        if (!file.hasKey(section, u"FontName"_qs) || isPanel)
            continue;
        QFont own = font;
        keepFont(SettingsSection::saving(file, section), own, {});
        if (file.hasKey(section, u"Font"_qs))
            file.setText(section, u"Font"_qs, font.family());
    }
    file.save();
}
