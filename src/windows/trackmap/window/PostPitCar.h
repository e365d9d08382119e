#pragma once

#include "Form.h"
#include "Menu.h"

class QComboBox;
class QGridLayout;
class QLabel;
class QLineEdit;
class QPushButton;
struct TCompetitorInfo;

/// Sets up the shadow cars of the map, and works out the fuel figures of a car.
class TfrmPostPitCar : public Form
{
public:
    TfrmPostPitCar();

    /// What a stop costs one car, in seconds.
    struct Stop
    {
        QLineEdit *car, *start, *range, *end;
        QLabel *shape;
        Menu ppmPPS;
        MenuItem mnuSetWidth, mnuSetColor;
    };
    Stop team, second;

    /// The fuel that the car takes under one flag.
    struct Consumption
    {
        QLineEdit *economy, *perLap, *perTank;
    };
    QComboBox *cbxCarNumber;
    QLineEdit *edtCustomFuelCapacity, *edtCustomFuelUsed, *edtCustomFuelAvailable;
    Consumption green, yellow;
    QPushButton *btnApply;

    void SelectCar();
    void onChange(Changes changes, int car) override;

protected:
    void FormShow() override;

private:
    void addStop(QGridLayout &grid, int row, const QString &title, Stop &stop);
    QWidget *makeCalculator();
    void addConsumption(QGridLayout &grid, int row, const QString &title, Consumption &figures);
    void followProgram();
    void showShapes();
    void UpdateSettings(Stop &stop, const QLineEdit *left);
    void publishSecond();
    void SetCustomFuelAvailable(const QLineEdit *left);
    void derive(const Consumption &figures, const QLineEdit *left);
    bool isTyped(QLineEdit *figure) const; ///< and not applied yet
    bool isInUse(const QList<QLineEdit *> &figures) const;
    void showUsed(const TCompetitorInfo &car);
    void apply();

    QLabel *labMPG, *labGPL;
    QStringList m_numbers; ///< in the list of cars
    bool m_isMetric = false; ///< the figures in the calculator
    QHash<QLineEdit *, QString> m_shown; ///< the calculator's figures of the car
};

/// The list with this number first, and nowhere else.
QString withFirstTeamCar(const QString &list, const QString &number);
