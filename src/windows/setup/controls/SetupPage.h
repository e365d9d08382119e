#pragma once

#include "Controls.h"

#include <QWidget>

class QBoxLayout;
class QGridLayout;

/// A page of the setup window: columns of titled groups, filled from the top with a line of code
/// per control.
///     page.group(u"Rows");
///     page.checks({&window.mnuShowAll, &window.mnuEngine});
///     page.edit(u"Line Width", wholeNumber(variable(width, redraw), 1, 20), u"pixels");
class SetupPage : public QWidget
{
public:
    SetupPage();

    void follow();
    void commitTyping();
    void dropTyping();
    const std::vector<Bound *> &controls() const { return m_controls; }
    Action beforeFollowing; ///< brings the menu that the page shows up to date

    void column(int share = 1); ///< of the width
    void group(QStringView title);
    void note(QStringView text);

    Bound &check(QStringView caption, Value<bool> value);
    Bound &check(MenuItem &item, QStringView caption = {}); ///< without one, the item's own
    void checks(std::initializer_list<MenuItem *> items);
    void radios(std::initializer_list<MenuItem *> items);
    Bound &edit(QStringView label, TypedValue value, QStringView unit = {});
    Bound &edit(QStringView label, TypedValue value, Text unit);
    Bound &wideEdit(QStringView label, TypedValue value);
    Bound &pick(QStringView label, Value<QString> value, std::function<QStringList()> names);
    Bound &color(QStringView label, Value<Color> value);
    Bound &font(QStringView label, std::function<QFont()> font, Action choose);
    Bound &text(QStringView label, Text text);
    Bound &list(MenuItem &submenu, QStringView noun);
    BoundTable &table(BoundTable::Source source); ///< takes the room that is left
    /// Buttons that follow each other stand in one row.
    Bound &button(Text caption, Action action);
    Bound &button(QStringView caption, Action action);
    Bound &button(MenuItem &command, QStringView caption = {});

private:
    template <class Control, class... Arguments>
    Control &make(Arguments &&...arguments);
    Bound &addRow(Bound &control);
    Bound &addRow(QStringView label, Bound &control, int span = 1);
    int nextRow();

    std::vector<Bound *> m_controls;
    QBoxLayout *m_columns;
    QBoxLayout *m_column = nullptr;
    QWidget *m_card = nullptr;
    std::vector<QGridLayout *> m_groups; ///< of that column: their fields line up
    int m_labelWidth = 0;
    QGridLayout *m_rows = nullptr;
    QBoxLayout *m_buttons = nullptr;
};
