#pragma once

#include "Form.h"
#include "MapView.h"
#include "Printable.h"
#include "TickTimer.h"

#include <QPointer>

class PrintJob;
class QLabel;

/// A track map window. Its menu's items are its commands and options: who sets one of its values
/// from outside calls UpdateMenuItems afterwards.
class TfrmCarTracker : public Form, public Printable
{
public:
    enum class Kind {
        Primary, ///< owns the map files and [TrackMap]; hidden, it goes into the main window
        Further,
        // These keep to one display type, and show no cars.
        BestLap,
        BestSplits,
        BestRollingLap
    };
    explicit TfrmCarTracker(Kind kind);

    MapMenu menu;
    MapLook look;
    MapGeometry projection;
    ComparedCars compared;
    MapView *DisplayImage;
    QLabel *txtCarsInPit, *txtAnnouncements;
    TSVATimer DisplayTimer;

    /// Applies the options and draws anew.
    void UpdateMenuItems(MenuItem *sender = nullptr);
    void applyRefreshInterval(); ///< after that of its look was set
    void redraw();
    /// Into a picture of the size that it has on the screen, with the cars.
    QPixmap grabMap();

    /// Asks for a map file.
    void LoadMap();
    /// While nobody may be asked, what goes wrong is only announced. False when there is no map.
    bool LoadMapFile(QString fileName, bool mayAsk = true);
    void takeCircle(); ///< in place of a map, also at the next start
    /// The file that the settings name, whether it could be loaded or not.
    const QString &wantedMapFile() const { return m_wantedFile; }

    /// Below what the job has printed so far, into all that is left of its page.
    void PrintMap(PrintJob &job);
    void printInto(PrintJob &job, int fontSize) override;
    /// The same into a part of a page; the first y below it.
    int PrintMap(QPainter &painter, const QRect &room);

    void FormCreate() override;
    void LoadSettings(const SettingsFile &settings) override;
    void SaveSettings(SettingsFile &settings) override;
    void onChange(Changes changes, int car) override;

protected:
    void FormShow() override;
    void FormHide() override;
    void FormActivate() override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool showsCars() const { return m_kind == Kind::Primary || m_kind == Kind::Further; }
    TfrmCarTracker &primary(); ///< this one, while there is none
    bool isInPanel() const;
    void dockIntoPanel();
    void DockMap();
    void keepToKind();
    void followPlace();
    void tick();
    void showCaption();
    void showStrips();
    void styleStrips();

    void keepMapOptions(const SettingsSection &section);
    void loadMapOptions(const SettingsFile &settings);
    void saveEverything();
    void offerTrackRecord(const QString &record, bool mayAsk);

    void connectCommands();
    void connectColors();
    void connectFonts();
    void connectNumbers();
    void connectLabels();
    void compareTwoCars();
    void compareTwoLaps();
    bool checkComparedCars();
    void PrintMapPage();
    void saveImage();
    void SetBackgroundImage();
    void ClearBackgroundImage();
    void loadOtherSettings();
    void setCircleTrack();
    void SetSF();
    void labelsChanged(bool saves);

    const Kind m_kind;
    QString m_wantedFile;
};

inline double BlueFlagThreshold = 0.25; ///< seconds

/// Null while there is none.
extern QPointer<TfrmCarTracker> PrimaryMap;
/// After a change of what all maps share.
void redrawAllMaps();
