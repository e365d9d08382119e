#include "PostPitCar.h"

#include "CarSettings.h"
#include "CarTracker.h"
#include "Derived.h"
#include "Dialogs.h"
#include "DisplaySettings.h"
#include "FuelCalculator.h"
#include "Guarded.h"
#include "MapPrompts.h"
#include "Numbers.h"
#include "PrimaryMap.h"
#include "ShadowCar.h"
#include "Shell.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "TextLiterals.h"

#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QPushButton>

namespace {

/// Esc takes back what was typed since the last entry.
class Entry : public QLineEdit
{
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() != Qt::Key_Escape || !isModified())
            return QLineEdit::keyPressEvent(event);
        while (isUndoAvailable())
            undo();
        setModified(false);
    }
};

/// `left` runs when the user has typed something and goes on.
QLineEdit *addEdit(QGridLayout &grid, int row, int column, std::function<void(QLineEdit *)> left)
{
    auto *edit = new Entry;
    edit->setAlignment(Qt::AlignRight);
    edit->setFixedWidth(edit->fontMetrics().horizontalAdvance(u"00000.0000"_qs));
    grid.addWidget(edit, row, column);
    QObject::connect(edit, &QLineEdit::editingFinished, edit, [edit, left] {
        edit->setText(edit->text()); // the last entry, from now on
        guarded("Post Pit Car", [&] { left(edit); });
    });
    return edit;
}

QList<QLabel *> addTitles(QGridLayout &grid, int row, int column, const QStringList &titles)
{
    QList<QLabel *> labels;
    for (const QString &title : titles)
        grid.addWidget(labels.emplace_back(new QLabel(title)), row, column++);
    return labels;
}

std::optional<double> valueOf(const QLineEdit *edit, BadNumber bad = BadNumber::Ignored)
{
    double value = 0;
    return readNumber(edit->text(), value, bad) ? std::optional(value) : std::nullopt;
}

void showFuel(QLineEdit *edit, std::optional<double> value)
{
    if (value)
        edit->setText(fixedText(*value, 12, 3));
}

/// Not while the user is at it.
void follow(QLineEdit *edit, const QString &text)
{
    if (!edit->isModified() && edit->text() != text)
        edit->setText(text);
}

} // namespace

QString withFirstTeamCar(const QString &list, const QString &number)
{
    QStringList numbers = list.split(u',', Qt::SkipEmptyParts);
    numbers.removeAll(number);
    return number.isEmpty() ? list : (QStringList(number) + numbers).join(u',');
}

TfrmPostPitCar::TfrmPostPitCar() : Form(u"frmPostPitCar"_qs)
{
    setWindowTitle(u"Post Pit Car"_qs);
    setStaysOnTop(true);
    auto *stops = new QGridLayout;
    addTitles(*stops, 0, 2, {u"Post Pit Time"_qs, u"Range"_qs, u"End"_qs});
    addStop(*stops, 1, u"Team Car"_qs, team);
    addStop(*stops, 2, u"Post Pit Car"_qs, second);
    second.range->setText(u"0"_qs);
    second.car->setToolTip(u"A car number, P1 for the leader, CP1 for the leader of our class"_qs);
    for (QLineEdit *edit : {second.car, second.start, second.range})
        connect(edit, &QLineEdit::textChanged, this, [this] { publishSecond(); });
    team.mnuSetColor.onClick = [] {
        if (PrimaryMap)
            PrimaryMap->menu.mnuSetPPS.click();
    };
    second.mnuSetColor.onClick = [] { askColor(SecondPostPitCar.color); };

    auto *layout = new QVBoxLayout(this);
    layout->addLayout(stops);
    layout->addWidget(makeCalculator());
    layout->setSizeConstraint(QLayout::SetFixedSize);
}

// The shadow cars

void TfrmPostPitCar::addStop(QGridLayout &grid, int row, const QString &title, Stop &stop)
{
    QLabel *label = addTitles(grid, row, 0, {title}).first();
    int column = 1;
    for (QLineEdit **edit : {&stop.car, &stop.start, &stop.range, &stop.end})
        *edit = addEdit(grid, row, column++,
                        [this, &stop](QLineEdit *left) { UpdateSettings(stop, left); });
    grid.addWidget(stop.shape = new QLabel, row, column);
    const auto setWidth = [] {
        if (PrimaryMap)
            PrimaryMap->menu.mnuPostPitSize.click();
    };
    stop.ppmPPS.build({{&stop.mnuSetWidth, "mnuSetWidth", u"Set Width", setWidth},
                       {&stop.mnuSetColor, "mnuSetColor", u"Set Color"}});
    for (QLabel *each : {label, stop.shape})
        setPopupMenu(*each, &stop.ppmPPS);
}

void TfrmPostPitCar::UpdateSettings(Stop &stop, const QLineEdit *left)
{
    if (left == team.car) {
        TeamCarList = withFirstTeamCar(TeamCarList, left->text().trimmed());
        return shell().setTeamCar();
    }
    const std::optional<double> start = valueOf(stop.start), end = valueOf(stop.end);
    if (left == stop.end && start && end)
        stop.range->setText(numberText(*end - *start));
    const std::optional<double> range = valueOf(stop.range);
    if (left != stop.end && start && range)
        stop.end->setText(numberText(*start + *range));
    if (left == team.start && start)
        PitStopTime = durationOf(*start);
    else if (range && (left == team.range || (left == team.end && end)))
        PitStopRange = durationOf(*range);
}

void TfrmPostPitCar::publishSecond()
{
    const std::optional<double> start = valueOf(second.start), range = valueOf(second.range);
    SecondPostPitCar.car = start && range ? second.car->text().trimmed() : QString();
    SecondPostPitCar.seconds = start.value_or(0);
    SecondPostPitCar.range = range.value_or(0);
}

void TfrmPostPitCar::showShapes()
{
    const MapLook &look = primaryMapLook();
    const int size = std::clamp(look.PostPitSize, 1, 11);
    for (const auto &[shape, color] :
         {std::pair(team.shape, look.PostPitCarColor), {second.shape, SecondPostPitCar.color}}) {
        QPixmap picture(QSize(24, 24) * devicePixelRatio());
        picture.setDevicePixelRatio(devicePixelRatio());
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setBrush(toQColor(color));
        painter.drawEllipse(QPoint(12, 12), size, size);
        painter.end();
        shape->setPixmap(picture);
    }
}

/// What the main window and the setup window may change too.
void TfrmPostPitCar::followProgram()
{
    follow(team.car, TeamCarList.section(u',', 0, 0));
    follow(team.start, numberText(inSeconds(PitStopTime)));
    follow(team.range, numberText(inSeconds(PitStopRange)));
    follow(team.end, numberText(inSeconds(PitStopTime + PitStopRange)));
    showShapes();

    QStringList numbers;
    for (const TCompetitorInfo &car : CompetitorList)
        numbers += car.Number;
    if (std::exchange(m_numbers, numbers) != numbers) {
        const QString chosen = cbxCarNumber->currentText();
        cbxCarNumber->clear();
        cbxCarNumber->addItems(numbers);
        cbxCarNumber->setCurrentIndex(int(numbers.indexOf(chosen)));
    }
    if (cbxCarNumber->currentIndex() < 0 && numbers.contains(TeamCarRecord().Number)) {
        cbxCarNumber->setCurrentText(TeamCarRecord().Number);
        SelectCar();
    }
}

void TfrmPostPitCar::onChange(Changes, int)
{
    followProgram();
    if (m_isMetric != SessionRecord.MetricUnits || !isInUse(m_shown.keys()))
        SelectCar();
    else if (const TCompetitorInfo *car = liveCar(cbxCarNumber->currentText());
             car && !isInUse({edtCustomFuelCapacity, edtCustomFuelUsed, edtCustomFuelAvailable}))
        showUsed(*car); // beside an economy that somebody tries out
}

void TfrmPostPitCar::FormShow()
{
    followProgram();
    SelectCar();
}

// The fuel calculator

QWidget *TfrmPostPitCar::makeCalculator()
{
    auto *box = new QGroupBox(u"Fuel"_qs);
    auto *grid = new QGridLayout(box);
    addTitles(*grid, 0, 0, {u"Car #"_qs, u"Capacity"_qs, u"Used"_qs, u"Available"_qs});
    grid->addWidget(cbxCarNumber = new QComboBox, 1, 0);
    cbxCarNumber->setPlaceholderText(u"Select Car"_qs);
    connect(cbxCarNumber, &QComboBox::activated, this, [this] { SelectCar(); });
    int column = 1;
    for (QLineEdit **edit : {&edtCustomFuelCapacity, &edtCustomFuelUsed, &edtCustomFuelAvailable})
        *edit =
            addEdit(*grid, 1, column++, [this](QLineEdit *left) { SetCustomFuelAvailable(left); });
    const QList<QLabel *> units = addTitles(*grid, 2, 1, {{}, {}, u"Laps/Tank"_qs});
    labMPG = units[0];
    labGPL = units[1];
    addConsumption(*grid, 3, u"Green"_qs, green);
    addConsumption(*grid, 4, u"Yellow"_qs, yellow);
    for (QLineEdit *figure : box->findChildren<QLineEdit *>())
        m_shown[figure] = figure->text();
    grid->addWidget(btnApply = new QPushButton(u"Apply"_qs), 4, 4);
    connect(btnApply, &QPushButton::clicked, this,
            [this] { guarded("Apply", [this] { apply(); }); });
    return box;
}

void TfrmPostPitCar::addConsumption(QGridLayout &grid, int row, const QString &title,
                                    Consumption &figures)
{
    const auto typed = [this, &figures](QLineEdit *left) {
        if (!valueOf(edtCustomFuelCapacity))
            return dialogs().message(u"Enter Fuel Capacity."_qs);
        derive(figures, left);
        if (const std::optional<double> litres = valueOf(left);
            litres && m_isMetric && left == green.economy)
            dialogs().message(u"%1L/100Km=%2mpg"_qs.arg(
                left->text(), fixedText(FuelUnits{true}.otherEconomy(*litres), 12, 3)));
    };
    addTitles(grid, row, 0, {title});
    figures = {addEdit(grid, row, 1, typed), addEdit(grid, row, 2, typed),
               addEdit(grid, row, 3, typed)};
    figures.perLap->setText(fixedText(0, 12, 3));
    figures.perTank->setText(u'0' + fixedText(0, 12, 2));
}

void TfrmPostPitCar::SelectCar()
{
    const FuelUnits units{m_isMetric = SessionRecord.MetricUnits};
    labMPG->setText(m_isMetric ? u"L/100Km"_qs : u"mpg"_qs);
    labGPL->setText(m_isMetric ? u"L/Lap"_qs : u"gal/Lap"_qs);
    const TCompetitorInfo *car = liveCar(cbxCarNumber->currentText());
    if (!car)
        return;
    showFuel(edtCustomFuelCapacity, units.shownVolume(car->FuelCapacity));
    showUsed(*car);
    for (const auto &[figures, economy] :
         {std::pair(green, car->GreenFuelEconomy), {yellow, car->YellowFuelEconomy}}) {
        showFuel(figures.economy, units.otherEconomy(economy));
        showFuel(figures.perLap, 0); // not those of the car before
        showFuel(figures.perTank, 0);
        derive(figures, figures.economy);
    }
    for (auto shown = m_shown.begin(); shown != m_shown.end(); ++shown)
        *shown = shown.key()->text();
}

void TfrmPostPitCar::showUsed(const TCompetitorInfo &car)
{
    if (car.LapList.has(car.Laps))
        showFuel(edtCustomFuelUsed,
                 FuelUnits{m_isMetric}.shownVolume(car.LapList[car.Laps].FuelUsed));
    SetCustomFuelAvailable(edtCustomFuelUsed);
    for (QLineEdit *figure : {edtCustomFuelUsed, edtCustomFuelAvailable})
        m_shown[figure] = figure->text();
}

bool TfrmPostPitCar::isTyped(QLineEdit *figure) const
{
    return figure->text() != m_shown[figure];
}

/// Meanwhile the car uses more fuel, but nothing is taken from who works something out.
bool TfrmPostPitCar::isInUse(const QList<QLineEdit *> &figures) const
{
    return std::ranges::any_of(
        figures, [this](QLineEdit *figure) { return figure->hasFocus() || isTyped(figure); });
}

void TfrmPostPitCar::SetCustomFuelAvailable(const QLineEdit *left)
{
    const bool fromAvailable = left == edtCustomFuelAvailable;
    const BadNumber bad = fromAvailable ? BadNumber::Told : BadNumber::Ignored;
    const std::optional<double> capacity = valueOf(edtCustomFuelCapacity, bad);
    const std::optional<double> part = valueOf(fromAvailable ? left : edtCustomFuelUsed, bad);
    if (capacity && part)
        showFuel(fromAvailable ? edtCustomFuelUsed : edtCustomFuelAvailable, *capacity - *part);
    if (left == edtCustomFuelCapacity)
        for (const Consumption &figures : {green, yellow})
            derive(figures, figures.economy);
}

/// The other two figures of a row, by way of the fuel for a lap.
void TfrmPostPitCar::derive(const Consumption &figures, const QLineEdit *left)
{
    const FuelUnits units{m_isMetric};
    const std::optional<double> capacity = valueOf(edtCustomFuelCapacity), value = valueOf(left);
    if (!capacity || !value || *value <= 0)
        return;
    const double miles = TrackRecord.TrackLength;
    const double perLap = left == figures.economy ? units.perLap(*value, miles).value_or(0)
        : left == figures.perTank                 ? *capacity / *value
                                                  : *value;
    if (left != figures.economy)
        showFuel(figures.economy, units.economy(perLap, miles));
    if (left != figures.perLap)
        showFuel(figures.perLap, perLap);
    if (left != figures.perTank && perLap > 0)
        showFuel(figures.perTank, *capacity / perLap);
}

void TfrmPostPitCar::apply()
{
    std::vector<double> values;
    for (QLineEdit *edit :
         {edtCustomFuelCapacity, edtCustomFuelUsed, green.economy, yellow.economy}) {
        if (edit->text().isEmpty())
            edit->setText(fixedText(0, 12, 2));
        if (!readNumber(edit->text(), values.emplace_back(), BadNumber::Told))
            return;
    }
    TCompetitorInfo *car = liveCar(cbxCarNumber->currentText());
    if (!car)
        return;
    changeLiveSession([&] {
        const FuelUnits units{m_isMetric};
        if (isTyped(edtCustomFuelCapacity))
            car->FuelCapacity = units.gallons(values[0]);
        if (isTyped(edtCustomFuelUsed) && car->LapList.has(car->Laps))
            car->LapList[car->Laps].FuelUsed = units.gallons(values[1]);
        if (isTyped(green.economy))
            car->GreenFuelEconomy = units.otherEconomy(values[2]);
        if (isTyped(yellow.economy))
            car->YellowFuelEconomy = units.otherEconomy(values[3]);
        saveFuelFigures(*car);
        MarkChanged(Derived::FuelWindows);
    });
    SelectCar();
    announceChange(Change::Options);
}
