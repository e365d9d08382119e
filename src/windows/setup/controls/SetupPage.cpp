/*
 * Builds a setup page out of columns, cards and rows, and keeps its controls in step with what
 * they show. A column stacks cards, and a card holds a three-column grid with its heading in row
 * 0; new rows go into the card that group() started last. Controls come from make(), which lists
 * them in m_controls and lets the use of one bring the whole page up to date through follow(). A
 * group therefore has to be started before its rows, and the menu items handed in have to outlive
 * the page.
 */
#include "SetupPage.h"

#include "Menu.h"
#include "TextLiterals.h"
#include "Theme.h"

#include <QBoxLayout>
#include <QGridLayout>
#include <QPainter>

namespace {

constexpr int Gap = 10; ///< between groups, and inside their edges
constexpr int FieldDigits = 13;
constexpr int RowColumns = 3; ///< label, control, unit

class Card : public QWidget
{
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(toQColor(themeColors().line));
        painter.setBrush(toQColor(themeColors().cell));
        // The half pixel puts the one-pixel pen on pixel centres, so that the antialiased edge
        // stays sharp and inside the widget.
        painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 5, 5);
    }
};

// Copies the text, because the view may be gone by the time the function is called.
Text always(QStringView text)
{
    return [text = text.toString()] { return text; };
}

QString captionOf(const MenuItem &item, QStringView caption)
{
    return caption.isEmpty() ? item.caption().simplified() : caption.toString();
}

} // namespace

SetupPage::SetupPage() : m_columns(new QHBoxLayout(this))
{
    m_columns->setContentsMargins({});
    m_columns->setSpacing(Gap);
}

void SetupPage::follow()
{
    // Runs first, so that the controls below read a menu that is already up to date.
    if (beforeFollowing)
        beforeFollowing();
    for (Bound *control : m_controls)
        control->follow();
}

void SetupPage::commitTyping()
{
    for (Bound *control : m_controls)
        if (auto *edit = dynamic_cast<BoundEdit *>(control))
            edit->commit();
}

void SetupPage::dropTyping()
{
    for (Bound *control : m_controls)
        control->dropTyping();
}

// Its frame

void SetupPage::column(int share)
{
    m_column = new QVBoxLayout;
    m_column->setSpacing(Gap);
    // This stretch stays the last item of the column and pushes the cards to the top.
    m_column->addStretch();
    m_columns->addLayout(m_column, share);
    // Labels line up within one column, so the measuring starts again. m_rows still points into
    // the old column until group() is called.
    m_groups.clear();
    m_labelWidth = 0;
}

void SetupPage::group(QStringView title)
{
    if (!m_column)
        column();
    m_card = new Card;
    m_column->insertWidget(m_column->count() - 1, m_card);
    m_rows = m_groups.emplace_back(new QGridLayout(m_card));
    m_rows->setContentsMargins(Gap + 2, Gap, Gap + 2, Gap);
    m_rows->setHorizontalSpacing(Gap);
    m_rows->setVerticalSpacing(5);
    m_rows->setColumnStretch(RowColumns - 1, 1);
    auto *heading = new QLabel(title.toString());
    QFont bold;
    bold.setBold(true);
    heading->setFont(bold);
    heading->setForegroundRole(QPalette::Link);
    m_rows->addWidget(heading, 0, 0, 1, RowColumns);
    m_buttons = nullptr;
}

// The row below those in use: 1 right after the heading. It is taken only once something is put
// there. Asking for it also ends the current row of buttons, so a button that follows another
// control starts a new row.
int SetupPage::nextRow()
{
    m_buttons = nullptr;
    return m_rows->rowCount();
}

// The control has no parent until a layout of the page takes it, so the caller has to add what it
// gets.
template <class Control, class... Arguments>
Control &SetupPage::make(Arguments &&...arguments)
{
    auto *control = new Control(std::forward<Arguments>(arguments)...);
    control->onUsed = [this] { follow(); };
    m_controls.push_back(control);
    return *control;
}

Bound &SetupPage::addRow(Bound &control)
{
    m_rows->addWidget(&control.widget, nextRow(), 0, 1, RowColumns);
    return control;
}

// With a span of 1 the field has a fixed width and leaves the third column to a unit; with 2 it
// runs across that column as well.
Bound &SetupPage::addRow(QStringView label, Bound &control, int span)
{
    const int row = nextRow();
    control.widget.setAccessibleName(label.toString());
    if (span == 1)
        control.widget.setFixedWidth(FieldDigits * fontMetrics().horizontalAdvance(u'0'));
    auto *name = new QLabel(label.toString());
    m_labelWidth = std::max(m_labelWidth, name->sizeHint().width());
    // Earlier groups are widened too: if the widest label was 60 pixels and this one needs 90, the
    // fields of the whole column move to 90.
    for (QGridLayout *rows : m_groups)
        rows->setColumnMinimumWidth(0, m_labelWidth);
    m_rows->addWidget(name, row, 0);
    m_rows->addWidget(&control.widget, row, 1, 1, span);
    return control;
}

void SetupPage::note(QStringView text)
{
    auto *label = new QLabel(text.toString());
    label->setWordWrap(true);
    label->setForegroundRole(QPalette::PlaceholderText);
    m_rows->addWidget(label, nextRow(), 0, 1, RowColumns);
}

// Its controls

Bound &SetupPage::check(QStringView caption, Value<bool> value)
{
    return addRow(make<BoundCheck>(caption.toString(), value));
}

// The box is usable only while its menu item is both enabled and visible.
Bound &SetupPage::check(MenuItem &item, QStringView caption)
{
    Bound &box = check(captionOf(item, caption), checkOf(item));
    box.widget.setObjectName(item.name);
    return box.hint(item.hint).enabledIf([&item] { return item.isEnabled() && item.isVisible(); });
}

void SetupPage::checks(std::initializer_list<MenuItem *> items)
{
    for (MenuItem *item : items)
        check(*item);
}

void SetupPage::radios(std::initializer_list<MenuItem *> items)
{
    for (MenuItem *item : items) {
        const auto choose = [item](bool) { // also when it is on: some ask for a car or a lap
            // Switched off first, so that the click meets an unchecked item even if this choice
            // was already made.
            item->setChecked(false);
            item->click();
        };
        const Value<bool> choice{checkOf(*item).get, choose};
        Bound &radio = addRow(make<BoundRadio>(captionOf(*item, {}), choice));
        radio.widget.setObjectName(item->name);
        radio.enabledIf([item] { return item->isEnabled() && item->parentItem()->isVisible(); });
    }
}

Bound &SetupPage::edit(QStringView label, TypedValue value, QStringView unit)
{
    return edit(label, value, always(unit));
}

// The unit is a bound label of its own, so it changes along with the page, for instance between
// metric and imperial.
Bound &SetupPage::edit(QStringView label, TypedValue value, Text unit)
{
    Bound &field = addRow(label, make<BoundEdit>(value));
    auto &behind = make<BoundLabel>(unit);
    behind.setForegroundRole(QPalette::PlaceholderText);
    // addRow() has just filled the last row, so the unit goes into that one and not into
    // nextRow().
    m_rows->addWidget(&behind, m_rows->rowCount() - 1, RowColumns - 1);
    return field;
}

Bound &SetupPage::wideEdit(QStringView label, TypedValue value)
{
    return addRow(label, make<BoundEdit>(value), 2);
}

Bound &SetupPage::pick(QStringView label, Value<QString> value, std::function<QStringList()> names)
{
    return addRow(label, make<BoundPick>(value, names), 2);
}

Bound &SetupPage::color(QStringView label, Value<Color> value)
{
    return addRow(label, make<BoundColor>(label.toString(), value));
}

Bound &SetupPage::font(QStringView label, std::function<QFont()> font, Action choose)
{
    const auto name = [font] {
        // The font that is really used, which can differ from the one asked for.
        const QFontInfo shown(font());
        return u"%1, %2"_qs.arg(shown.family()).arg(shown.pointSize());
    };
    return addRow(label, make<BoundButton>(name, choose), 2);
}

Bound &SetupPage::text(QStringView label, Text text)
{
    auto &shown = make<BoundLabel>(text);
    shown.setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // however long the text
    return label.isEmpty() ? addRow(shown) : addRow(label, shown, 2);
}

Bound &SetupPage::list(MenuItem &submenu, QStringView noun)
{
    auto &entries = make<BoundList>(submenu, noun.toString());
    entries.setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    entries.setObjectName(submenu.name);
    return addRow(entries);
}

BoundTable &SetupPage::table(BoundTable::Source source)
{
    auto &cells = make<BoundTable>(std::move(source));
    addRow(cells);
    m_rows->setRowStretch(m_rows->rowCount() - 1, 1);
    // The stretch at the end of the column has factor 0, so a card with factor 1 gets the spare
    // height, and the row stretch hands it on to the table.
    m_column->setStretchFactor(m_card, 1);
    return cells;
}

Bound &SetupPage::button(Text caption, Action action)
{
    if (!m_buttons) {
        auto *row = new QHBoxLayout;
        row->setContentsMargins(0, 3, 0, 3);
        row->setSpacing(6);
        row->addStretch();
        m_rows->addLayout(row, nextRow(), 0, 1, RowColumns);
        // Set after nextRow(), which clears it.
        m_buttons = row;
    }
    auto &made = make<BoundButton>(caption, action);
    // In front of the stretch, so the buttons stand at the left in the order of the calls.
    m_buttons->insertWidget(m_buttons->count() - 1, &made);
    return made;
}

Bound &SetupPage::button(QStringView caption, Action action)
{
    return button(always(caption), action);
}

Bound &SetupPage::button(MenuItem &command, QStringView caption)
{
    return button(captionOf(command, caption), [&command] { command.click(); })
        .enabledIf([&command] { return command.isEnabled(); });
}
