#pragma once

#include "Clock.h"
#include "Form.h"
#include "Menu.h"
#include "TickTimer.h"

/// One large readout. It floats, freely or at a fixed distance from the track map, or lies on the
/// map.
class TfrmCustomWindow : public Form
{
public:
    TfrmCustomWindow();

    void LoadSettings(const SettingsFile &settings) override;
    void SaveSettings(SettingsFile &settings) override;
    void onChange(Changes changes, int car) override;
    bool isOpen() const override { return m_hiddenWithMap || Form::isOpen(); }
    /// A linked clock goes back to its distance from the track map.
    void AlignClockToTrackMap();

    const Clock &clock() const { return m_clock; }
    const ClockType &type() const;

    Menu ppmMenu;
    MenuItem mnuType; ///< an item for each of the clockTypes()
    MenuItem mnuTitle, mnuFont, mnuColor, mnuTransparency, mnuHideBorders, mnuSetDefault, mnuUnDock,
        mnuLinktoTrackMap, mnuSetAverageLaptime, mnuIncludeTypeLabel, mnuColorStages,
        mnuSetNumberofStages, mnuExit;
    MenuItem mnuLabelLocation, mnuLabelTopLeft, mnuLabelTopRight, mnuLabelBottomLeft,
        mnuLabelBottomRight, mnuLabelLeft, mnuLabelRight, mnuLabelAbove, mnuLabelBelow;
    TSVATimer tmrDisplay;

protected:
    void FormShow() override;
    void FormHide() override;
    void FormResize() override;
    void paintEvent(QPaintEvent *event) override;
    void moveEvent(QMoveEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    /// What is painted.
    struct Face
    {
        QString text;
        Color background = 0, textColor = 0;
        const ClockType *type = nullptr;

        bool operator==(const Face &) const = default;
    };

    void tmrDisplayTimer();
    QString sampleText() const;
    QRect changedPart(Face face) const;
    void fitFont();

    // Its place
    void stayOnDesktop();
    void followTrackMap();
    void takeOffset();
    void placeOn(QWidget *map); ///< null: it floats
    void toggleBorders();

    // Commands
    void buildMenu();
    void SetClockType(const ClockType &chosen, bool byUser);
    void SetFont();
    void SetColor();
    void SetTransparency();
    void SetDefaultClock();
    void EnsureBackgroundContrast();
    void saveOwnSettings();
    void keepLook(const SettingsSection &section);
    void keepStages(const SettingsSection &section);

    Clock m_clock;
    Face m_face;
    QFont m_fittedFont;
    int m_alpha = 255;
    QRect m_lastPlace; ///< at the last tick
    QPoint m_offset; ///< from the clock to the picture of the track map
    std::optional<QPoint> m_mapOrigin; ///< on the screen, at the last tick
    bool m_hiddenWithMap = false;
    std::optional<QPoint> m_grip; ///< where the mouse holds it
    bool m_wasDragged = false;
};

/// Of all that are shown.
void AlignClocksToTrackMap();
