#include "ControlSettings.h"

#include "DataGrid.h"
#include "Form.h"
#include "Guarded.h"
#include "Host.h"
#include "SettingsSection.h"
#include "StartUp.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "TickTimer.h"
#include "WindowFont.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFile>
#include <QFontInfo>
#include <QLabel>
#include <QLayout>
#include <QLineEdit>
#include <QListView>
#include <QSignalBlocker>
#include <QSplitter>

#include <numeric>

namespace {

/// Where a control sits in what is around it, as settings files number it.
enum Align { AlignNone = 0, AlignTop = 1, AlignLeft = 3, AlignClient = 5 };
enum TextAlignment { TextLeft = 0, TextRight = 1, TextCentre = 2 };

Align alignment(const QWidget &control)
{
    const QWidget *parent = control.parentWidget();
    const bool fills = parent && (parent->layout() || qobject_cast<const QSplitter *>(parent));
    return fills ? AlignClient : AlignNone;
}

void keepBounds(const SettingsSection &section, QWidget &control)
{
    int top = control.y(), left = control.x(), width = control.width(), height = control.height();
    bool moved = section.keep(u"Top"_qs, top);
    moved |= section.keep(u"Left"_qs, left);
    moved |= section.keep(u"Width"_qs, width);
    moved |= section.keep(u"Height"_qs, height);
    if (moved && alignment(control) == AlignNone)
        control.setGeometry(left, top, width, height);
}

void keepAlign(const SettingsSection &section, const QWidget &control, const QString &key)
{
    int align = alignment(control); // the layout decides
    section.keep(key, align);
}

void keepPanel(const SettingsSection &section, QWidget &panel)
{
    keepBounds(section, panel);
    auto *label = qobject_cast<QLabel *>(&panel);
    const Qt::Alignment shown = label ? label->alignment() : Qt::AlignHCenter;
    int side = shown & Qt::AlignHCenter ? TextCentre
        : shown & Qt::AlignRight        ? TextRight
                                        : TextLeft;
    if (section.keep(u"Alignment"_qs, side) && label) {
        const Qt::Alignment sides[] = {Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter};
        label->setAlignment(sides[std::clamp(side, 0, 2)] | (shown & Qt::AlignVertical_Mask));
    }
    keepFont(section, panel);
}

void keepList(const SettingsSection &section, QWidget &list)
{
    keepBounds(section, list);
    keepAlign(section, list, u"Align"_qs);
    keepFont(section, list);
}

void keepCheckBox(const SettingsSection &window, QCheckBox &box)
{
    const QSignalBlocker withoutHandlers(box);
    bool checked = box.isChecked();
    if (window.keep(box.objectName(), checked))
        box.setChecked(checked);
}

void keepEdit(const SettingsSection &window, QLineEdit &edit)
{
    QString text = edit.text();
    if (window.keep(edit.objectName(), text))
        edit.setText(text);
}

void keepTimer(const SettingsSection &window, TSVATimer &timer)
{
    int interval = timer.interval();
    if (window.keep(timer.objectName(), interval))
        timer.setInterval(interval);
}

void keepComboBox(const SettingsSection &window, QComboBox &box)
{
    QString items;
    for (int i = 0; i < box.count(); ++i)
        items += box.itemText(i) + u',';
    QString text = box.currentText();
    const bool otherItems = window.keep(box.objectName() + u"_Items"_qs, items);
    if (!window.keep(box.objectName() + u"_Text"_qs, text) && !otherItems)
        return;
    if (otherItems && !items.isEmpty()) {
        if (items.endsWith(u','))
            items.chop(1);
        box.clear();
        box.addItems(items.split(u','));
    }
    box.setCurrentIndex(box.findText(text, Qt::MatchFixedString));
    if (box.isEditable())
        box.setEditText(text);
}

/// The place of the bar behind the first part; unknown until the window has been shown.
void keepSplitter(const SettingsSection &window, QSplitter &splitter)
{
    const QString name = splitter.objectName();
    const bool sideways = splitter.orientation() == Qt::Horizontal;
    const QList<int> sizes = splitter.sizes();
    const int total = std::accumulate(sizes.begin(), sizes.end(), 0);
    if (sizes.size() < 2 || (window.isSaving() && total == 0))
        return;
    int align = sideways ? AlignLeft : AlignTop;
    QPoint bar = splitter.handle(1)->pos();
    window.keep(name + u"_Align"_qs, align);
    bool moved = window.keep(name + u"_Top"_qs, bar.ry());
    moved |= window.keep(name + u"_Left"_qs, bar.rx());
    if (!moved)
        return;
    const int first = sideways ? bar.x() : bar.y();
    const int all = total ? total : sideways ? splitter.width() : splitter.height();
    QList<int> parts = sizes;
    parts[1] = std::max(0, all - first - (total - sizes[0] - sizes[1]));
    parts[0] = first;
    splitter.setSizes(parts);
}

/// Its columns lie in a file of the data folder. Without that file the grid stays as it is.
void keepDataGrid(const SettingsSection &window, const Form &form, TDBGrid &grid)
{
    const QString name = form.name() + u'_' + grid.objectName() + u".dbg"_qs;
    const QString file = DataFolder + name;
    if (window.isSaving() ? grid.columnCount() < 2 : !QFile::exists(file))
        return;
    keepList(window.other(grid.objectName()), grid);
    if (!window.isSaving())
        grid.setFont({}); // the window's, whatever grids of the same name in other windows have
    if (window.isSaving()) {
        if (!grid.saveColumns(file))
            reportFailure("Save settings", u"Could not write "_qs + file);
    } else if (!grid.loadColumns(file)) {
        // A question would hold up the start, and with it the feed.
        host().announce(grid.objectName() + u" grid cannot be restored. Error loading "_qs + name);
        QFile::remove(file);
        grid.setDefaultColumns();
    }
}

} // namespace

bool keepFont(const SettingsSection &section, QFont &font, const QString &prefix)
{
    QString name = font.family();
    int size = QFontInfo(font).pointSize();
    int style = font.bold() | font.italic() << 1 | font.underline() << 2 | font.strikeOut() << 3;
    bool changed = section.keep(prefix + u"FontName"_qs, name);
    changed |= section.keep(prefix + u"FontSize"_qs, size);
    changed |= section.keep(prefix + u"FontStyle"_qs, style);
    if (changed) {
        font.setFamily(name);
        if (size > 0)
            font.setPointSize(size);
        font.setBold(style & 1);
        font.setItalic(style & 2);
        font.setUnderline(style & 4);
        font.setStrikeOut(style & 8);
    }
    return changed;
}

void keepFont(const SettingsSection &section, QWidget &widget)
{
    auto *form = qobject_cast<Form *>(&widget);
    if (isFormerFont(section))
        widget.setFont(form ? commonFont() : QFont());
    else if (QFont font = widget.font(); keepFont(section, font, {}))
        widget.setFont(font);

    QPalette colors = widget.palette();
    const Color former = form ? form->textColor()
        : colors.isBrushSet(QPalette::Active, QPalette::Text)
        ? toColor(colors.color(QPalette::Text))
        : WindowTextColor;
    Color color = former;
    section.keep(u"FontColor"_qs, color);
    if (color == Black) // from a font dialog that offers no colour of the desktop
        color = WindowTextColor;
    if (section.isSaving() || color == former)
        return;
    if (form)
        return form->setTextColor(color);
    colors.setColor(QPalette::Text, toQColor(color));
    colors.setColor(QPalette::WindowText, toQColor(color));
    widget.setPalette(colors);
}

void keepControl(const SettingsSection &window, const Form &form, QObject &control)
{
    if (auto *box = qobject_cast<QCheckBox *>(&control))
        keepCheckBox(window, *box);
    else if (auto *edit = qobject_cast<QLineEdit *>(&control))
        keepEdit(window, *edit);
    else if (auto *timer = dynamic_cast<TSVATimer *>(&control))
        keepTimer(window, *timer);
    else if (auto *comboBox = qobject_cast<QComboBox *>(&control))
        keepComboBox(window, *comboBox);
    else if (auto *splitter = qobject_cast<QSplitter *>(&control))
        keepSplitter(window, *splitter);
    else if (auto *list = qobject_cast<QListView *>(&control))
        keepList(window.other(list->objectName()), *list);
    else if (auto *dataGrid = qobject_cast<TDBGrid *>(&control))
        keepDataGrid(window, form, *dataGrid);
    else if (auto *grid = qobject_cast<TStringGrid *>(&control))
        keepFont(window.other(grid->objectName()), *grid);
    else if (auto *panel = qobject_cast<QWidget *>(&control))
        keepPanel(window.other(panel->objectName()), *panel);
}
