/*
 * Builds a dialog from a chart and reads it back as a new look. While the widgets are made, those
 * for titles, axes and series are noted together with the text, member or built values they stand
 * for. look() later walks these lists and lays what the widgets hold over a copy of the look the
 * dialog opened with. A row of the series table and an index into the list of series are the same
 * number, so neither may be sorted alone.
 */
#include "ChartEditor.h"

#include "ChartTexts.h"
#include "DateTimes.h"
#include "Dialogs.h"
#include "Numbers.h"
#include "TextLiterals.h"
#include "Theme.h"
#include "TimeText.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QTableWidget>

namespace {

enum Column { TitleColumn, ColorColumn, WidthColumn };

// An empty field stands for an automatic end. Time axes count in days, so a limit of 0.0625 goes
// to the formatter as 5400 seconds.
QLineEdit *limitEdit(std::optional<double> limit, bool isTime)
{
    auto *edit = new QLineEdit;
    edit->setPlaceholderText(u"Automatic"_qs);
    if (limit)
        edit->setText(isTime ? FormatSeconds(*limit * SecondsPerDay, false, 0)
                             : plainNumber(*limit));
    return edit;
}

// A time has to be above zero to count as a limit, while for a number the answer of userNumber()
// decides. The condition runs before the value is wrapped, so userNumber() can fill it in first.
std::optional<double> limitOf(const QLineEdit &edit, bool isTime)
{
    const QString text = edit.text().trimmed();
    double value = isTime ? TimeTextToSeconds(text) / SecondsPerDay : 0;
    return (isTime ? value > 0 : userNumber(text, value)) ? std::optional(value) : std::nullopt;
}

} // namespace

ChartEditor::ChartEditor(const Chart &chart, QWidget *parent)
    : QDialog(parent),
      m_look(chart.look),
      m_background(new QComboBox),
      m_legend(new QCheckBox(u"Legend"_qs)),
      m_grid(new QCheckBox(u"Grid"_qs))
{
    auto *grid = new QGridLayout(this);
    grid->addWidget(new QLabel(u"Title"_qs), 0, 0);
    grid->addWidget(titleEdit(chart.title), 0, 1, 1, 3);
    grid->addWidget(new QLabel(u"Minimum"_qs), 1, 2);
    grid->addWidget(new QLabel(u"Maximum"_qs), 1, 3);
    addAxis(*grid, u"Bottom axis"_qs, chart.bottom, &ChartLook::bottom);
    addAxis(*grid, u"Left axis"_qs, chart.left, &ChartLook::left);
    // Without this row, the limits of the right axis pass through look() as they were.
    if (chart.usesRightAxis())
        addAxis(*grid, u"Right axis"_qs, chart.right, &ChartLook::right);
    grid->setColumnStretch(1, 2);
    grid->setColumnMinimumWidth(1, 180);

    // The entries stand in the order of ChartLook::Background, since the index is cast to it and
    // back.
    m_background->addItems({u"As the program"_qs, u"White"_qs, u"Black"_qs});
    m_background->setCurrentIndex(int(m_look.background));
    m_legend->setChecked(m_look.legend);
    m_grid->setChecked(m_look.grid);
    // Read after the axes are in, as their number varies: this is row 5 with a right axis and row
    // 4 without.
    const int row = grid->rowCount();
    grid->addWidget(new QLabel(u"Background"_qs), row, 0);
    grid->addWidget(m_background, row, 1);
    grid->addWidget(m_legend, row, 2);
    grid->addWidget(m_grid, row, 3);

    m_table = seriesTable(chart);
    grid->addWidget(m_table, row + 1, 0, 1, 4);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    grid->addWidget(buttons, row + 2, 0, 1, 4);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

QLineEdit *ChartEditor::titleEdit(const QString &built)
{
    auto *edit = new QLineEdit(m_look.titles.value(built));
    edit->setPlaceholderText(built);
    // An empty built title gives nothing to file the user's text under.
    edit->setEnabled(!built.isEmpty());
    m_titles.emplace_back(built, edit);
    return edit;
}

void ChartEditor::addAxis(QGridLayout &grid, const QString &name, const ChartAxis &axis,
                          AxisLimits ChartLook::*limits)
{
    // Taken once, before the first widget goes in, because that already makes the grid longer.
    const int row = grid.rowCount();
    const AxisRow &edits =
        m_axes.emplace_back(limits, axis.isTime(), limitEdit((m_look.*limits).min, axis.isTime()),
                            limitEdit((m_look.*limits).max, axis.isTime()));
    grid.addWidget(new QLabel(name), row, 0);
    grid.addWidget(titleEdit(axis.title), row, 1);
    grid.addWidget(edits.min, row, 2);
    grid.addWidget(edits.max, row, 3);
}

QTableWidget *ChartEditor::seriesTable(const Chart &chart)
{
    auto *table = new QTableWidget(int(chart.series.size()), WidthColumn + 1);
    table->setHorizontalHeaderLabels({u"Series"_qs, u"Color"_qs, u"Line Width"_qs});
    table->horizontalHeader()->setSectionResizeMode(TitleColumn, QHeaderView::Stretch);
    table->verticalHeader()->hide();
    table->setSelectionMode(QAbstractItemView::NoSelection);
    // One click starts editing, but just in the width cells: the flags of the other two leave out
    // Qt::ItemIsEditable.
    table->setEditTriggers(QAbstractItemView::AllEditTriggers);
    for (const ChartSeries &series : chart.series) {
        const int row = int(m_series.size());
        // The values without the user's own, for look() to compare with.
        m_series.push_back({series.name(), series.color, series.lineWidth});
        auto *title = new QTableWidgetItem(series.title);
        title->setFlags(Qt::ItemIsEnabled | Qt::ItemIsUserCheckable);
        title->setCheckState(chart.shows(series) ? Qt::Checked : Qt::Unchecked);
        table->setItem(row, TitleColumn, title);
        auto *color = new QTableWidgetItem;
        color->setFlags(Qt::ItemIsEnabled);
        color->setBackground(toQColor(chart.colorOf(series)));
        table->setItem(row, ColorColumn, color);
        auto *width = new QTableWidgetItem;
        width->setData(Qt::EditRole,
                       m_look.series.value(series.name()).lineWidth.value_or(series.lineWidth));
        table->setItem(row, WidthColumn, width);
    }
    connect(table, &QTableWidget::cellClicked, this, [this](int row, int column) {
        if (column == ColorColumn)
            chooseColor(row);
    });
    return table;
}

// The cell's background is where the chosen colour is kept until look() reads it. If the dialog
// returns none, the cell stays as it is.
void ChartEditor::chooseColor(int row)
{
    QTableWidgetItem &item = *m_table->item(row, ColorColumn);
    if (const std::optional<Color> color = dialogs().color(toColor(item.background().color())))
        item.setBackground(toQColor(*color));
}

ChartLook ChartEditor::look() const
{
    // Starting from the old look keeps what has no widget here, such as the settings of series
    // that this chart does not have.
    ChartLook look = m_look;
    look.background = ChartLook::Background(m_background->currentIndex());
    look.legend = m_legend->isChecked();
    look.grid = m_grid->isChecked();
    for (const auto &[built, edit] : m_titles) {
        if (edit->text().isEmpty())
            look.titles.remove(built);
        else
            look.titles[built] = edit->text();
    }
    for (const AxisRow &axis : m_axes)
        look.*axis.limits = {limitOf(*axis.min, axis.isTime), limitOf(*axis.max, axis.isTime)};

    // Only what differs is kept, so that the rest follows the builder.
    const auto changed = [](int value, int built) {
        // With a built width of 2, a cell with 2 gives none and one with 3 gives 3.
        return value == built ? std::nullopt : std::optional(value);
    };
    for (int row = 0; row < int(m_series.size()); ++row) {
        const SeriesRow &built = m_series[size_t(row)];
        const SeriesLook own{
            changed(toColor(m_table->item(row, ColorColumn)->background().color()), built.color),
            changed(m_table->item(row, WidthColumn)->data(Qt::EditRole).toInt(), built.lineWidth)};
        // Dropped first, so that a series set back to its built values leaves no entry behind.
        look.series.remove(built.name);
        if (own != SeriesLook())
            look.series[built.name] = own;
        look.hidden.remove(built.name);
        if (m_table->item(row, TitleColumn)->checkState() == Qt::Unchecked)
            look.hidden.insert(built.name);
    }
    return look;
}
