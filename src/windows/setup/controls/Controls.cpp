#include "Controls.h"

#include "Dialogs.h"
#include "Guarded.h"
#include "Menu.h"
#include "TextLiterals.h"
#include "Theme.h"

#include <QAbstractItemView>
#include <QHeaderView>
#include <QKeyEvent>
#include <QPainter>
#include <QScopedValueRollback>

namespace {

const QColor RefusedGround(0xD0, 0x28, 0x28);
const QColor RefusedText(Qt::white);

void paintWhileEmpty(QAbstractItemView &view, const QString &text)
{
    if (view.model()->rowCount() > 0)
        return;
    QPainter painter(view.viewport());
    painter.setPen(view.palette().color(QPalette::PlaceholderText));
    painter.drawText(view.viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap, text);
}

QString listed(const MenuItem &item)
{
    return item.caption().isEmpty() ? u"N/A"_qs : item.caption();
}

std::vector<MenuItem *> optionsOf(const MenuItem &submenu)
{
    std::vector<MenuItem *> options = submenu.newItems();
    std::erase_if(options, [](MenuItem *item) { return !item->isVisible() || !item->autoCheck; });
    return options;
}

} // namespace

Bound &Bound::named(const char *name)
{
    widget.setObjectName(QLatin1String(name));
    return *this;
}

Bound &Bound::hint(QStringView text)
{
    widget.setToolTip(text.toString());
    return *this;
}

Bound &Bound::enabledIf(Condition condition)
{
    m_conditions.push_back(std::move(condition));
    return *this;
}

Bound &Bound::visibleIf(Condition condition)
{
    m_isVisible = std::move(condition);
    return *this;
}

void Bound::follow()
{
    if (m_isVisible)
        widget.setVisible(m_isVisible());
    widget.setEnabled(std::ranges::all_of(m_conditions, [](const Condition &is) { return is(); }));
    showValue();
}

void Bound::use(const Action &change)
{
    guarded("Setup", change);
    if (onUsed)
        guarded("RefreshSettings", onUsed);
}

// Only the user's own click or key is passed on, never what showValue() does.

BoundCheck::BoundCheck(QString caption, Value<bool> bound)
    : QCheckBox(caption.replace(u'&', u"&&"_qs)), Bound(this), value(bound)
{
    connect(this, &QCheckBox::clicked, [this](bool on) { use([&] { value.set(on); }); });
}

BoundRadio::BoundRadio(const QString &caption, Value<bool> bound)
    : QRadioButton(caption), Bound(this), value(bound)
{
    setAutoExclusive(false);
    connect(this, &QRadioButton::clicked, [this] { use([&] { value.set(true); }); });
}

BoundEdit::BoundEdit(TypedValue bound) : Bound(this), value(bound)
{
    connect(this, &QLineEdit::editingFinished, [this] { commit(); });
    connect(this, &QLineEdit::textEdited, [this] { setRefused(false); });
}

void BoundEdit::commit()
{
    if (!isModified())
        return;
    setModified(false); // a question takes the focus, which comes here again
    use([this] { setRefused(!value.set(text().trimmed())); });
}

void BoundEdit::dropTyping()
{
    setModified(false);
    setRefused(false);
}

void BoundEdit::showValue()
{
    if (isModified() || m_isRefused)
        return;
    if (const QString shown = value.get(); shown != text())
        setText(shown);
}

void BoundEdit::setRefused(bool refused)
{
    m_isRefused = refused;
    QPalette colors;
    if (refused) {
        colors.setColor(QPalette::Base, RefusedGround);
        colors.setColor(QPalette::Text, RefusedText);
    }
    setPalette(colors);
}

void BoundEdit::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Escape || !(isModified() || m_isRefused))
        return QLineEdit::keyPressEvent(event);
    dropTyping();
    showValue();
}

BoundPick::BoundPick(Value<QString> bound, std::function<QStringList()> names)
    : Bound(this), value(bound), m_names(std::move(names))
{
    setFocusPolicy(Qt::StrongFocus);
    setMaxVisibleItems(20);
    connect(this, &QComboBox::textActivated, [this](const QString &name) {
        if (name != value.get())
            use([&] { value.set(name); });
    });
}

void BoundPick::showValue()
{
    if (view()->isVisible())
        return;
    const QString present = value.get();
    QStringList names = m_names();
    if (!names.contains(present))
        names.prepend(present);
    if (names != m_offered) {
        clear();
        addItems(m_offered = names);
    }
    setCurrentIndex(int(names.indexOf(present)));
}

void BoundPick::wheelEvent(QWheelEvent *event)
{
    event->ignore();
}

BoundColor::BoundColor(const QString &title, Value<Color> bound) : Bound(this), value(bound)
{
    connect(this, &QPushButton::clicked, [this, title] {
        use([&] {
            if (const std::optional<Color> chosen = dialogs().color(value.get(), title))
                value.set(*chosen);
        });
    });
}

void BoundColor::showValue()
{
    if (const QColor color = toQColor(value.get()); std::exchange(m_shown, color) != color)
        update();
}

void BoundColor::paintEvent(QPaintEvent *event)
{
    QPushButton::paintEvent(event);
    QPainter painter(this);
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.setBrush(m_shown);
    painter.drawRect(rect().adjusted(4, 4, -5, -5));
}

BoundButton::BoundButton(Text caption, Action action) : Bound(this), m_caption(std::move(caption))
{
    connect(this, &QPushButton::clicked, [this, action] { use(action); });
}

BoundLabel::BoundLabel(Text text) : Bound(this), m_text(std::move(text))
{
    setTextFormat(Qt::PlainText); // names come from the feed
}

// Lists

BoundList::BoundList(MenuItem &submenu, const QString &noun)
    : Bound(this), submenu(submenu), m_noun(noun)
{
    setSelectionMode(NoSelection);
    setSpacing(2);
    setFixedHeight(7 * fontMetrics().height());
    connect(this, &QListWidget::itemChanged, [this](const QListWidgetItem *entry) {
        use([this, caption = entry->text()] { toggle(caption); });
    });
}

void BoundList::toggle(const QString &caption)
{
    for (MenuItem *item : optionsOf(submenu))
        if (listed(*item) == caption)
            return item->click();
    dialogs().message(m_noun + u" not found."_qs);
}

void BoundList::showValue()
{
    const QSignalBlocker isNoClick(this);
    const std::vector<MenuItem *> options = optionsOf(submenu);
    while (count() > int(options.size()))
        delete item(count() - 1);
    for (int row = 0; const MenuItem *option : options) {
        if (row == count())
            addItem(QString());
        item(row)->setText(listed(*option));
        item(row++)->setCheckState(option->isChecked() ? Qt::Checked : Qt::Unchecked);
    }
}

void BoundList::paintEvent(QPaintEvent *event)
{
    QListWidget::paintEvent(event);
    paintWhileEmpty(*this, u"No %1 to choose"_qs.arg(m_noun.toLower()));
}

// Tables

BoundTable::BoundTable(Source source) : Bound(this), m_source(std::move(source))
{
    verticalHeader()->hide();
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
    horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    setSelectionMode(SingleSelection);
    setSelectionBehavior(SelectRows);
    setTabKeyNavigation(false);
    setWordWrap(false);
    setMinimumHeight(8 * fontMetrics().height());
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    connect(this, &QTableWidget::itemChanged, [this](QTableWidgetItem *cell) {
        if (!m_isFilling)
            edited(*cell);
    });
}

QString BoundTable::currentKey() const
{
    const auto row = size_t(currentRow());
    return row < m_rows.size() && selectionModel()->hasSelection() ? m_rows[row].value(0)
                                                                   : QString();
}

void BoundTable::dropTyping()
{
    setRowCount(0);
    m_rows.clear();
}

/// Only cells that have changed are written, so one that was refused stays as it was typed.
void BoundTable::showValue()
{
    if (state() == EditingState)
        return;
    const QScopedValueRollback filling(m_isFilling, true);
    const QStringList titles = m_source.titles();
    const Rows rows = m_source.rows();
    if (std::exchange(m_titles, titles) != titles) {
        setColumnCount(int(titles.size()));
        setHorizontalHeaderLabels(titles);
    }
    setRowCount(int(rows.size()));
    m_rows.resize(rows.size());
    for (size_t row = 0; row < rows.size(); ++row)
        for (int column = 0; column < titles.size(); ++column) {
            const QString text = rows[row].value(column);
            if (column < m_rows[row].size() && m_rows[row][column] == text)
                continue;
            if (!item(int(row), column))
                setItem(int(row), column, new QTableWidgetItem);
            QTableWidgetItem &cell = *item(int(row), column);
            cell.setText(text);
            cell.setData(Qt::BackgroundRole, {});
            cell.setData(Qt::ForegroundRole, {});
            if (std::ranges::count(m_source.editable, column) == 0)
                cell.setFlags(cell.flags() & ~Qt::ItemIsEditable);
        }
    m_rows = rows;
}

void BoundTable::edited(QTableWidgetItem &cell)
{
    const QScopedValueRollback filling(m_isFilling, true);
    QStringList &shown = m_rows.at(size_t(cell.row()));
    const QString key = shown.value(0);
    use([&] {
        if (m_source.set(key, cell.column(), cell.text().trimmed()))
            return shown.clear(); // the whole row is written anew
        cell.setBackground(RefusedGround);
        cell.setForeground(RefusedText);
        clearSelection(); // it would cover the red
    });
}

void BoundTable::paintEvent(QPaintEvent *event)
{
    QTableWidget::paintEvent(event);
    paintWhileEmpty(*this, m_source.whileEmpty);
}
