#pragma once

#include "Form.h"
#include "TickTimer.h"

class QLabel;
class QLineEdit;
class QPushButton;
class QSlider;

/// Has all windows show the session as it stood at any moment of its past, while the feed goes on.
class TfrmReplayRemote : public Form
{
    Q_OBJECT

public:
    TfrmReplayRemote();

    // Nothing of it is kept: the program begins with the present.
    void LoadSettings(const SettingsFile &) override {}
    void SaveSettings(SettingsFile &) override {}
    void onChange(Changes changes, int car) override;

    QPushButton *btnLive, *btnSetTargetTime, *btnPlay;
    QLineEdit *edtSpeed;
    QSlider *tbrSpeed, *tbrPosition;
    TSVATimer replayTimer, StatusTimer;

    /// In seconds. Before the start there is only the present.
    void SetReplayElapsedTime(double seconds);

protected:
    void FormHide() override;
    void FormResize() override;
    void changeEvent(QEvent *event) override;

private:
    void makeControls();
    void btnLiveClick();
    void setPlaying(bool plays);
    void goTo();
    void advance();
    void UpdateStatus();
    void showPosition();

    QLabel *m_time, *m_note; ///< the panels of the status bar
    double m_seconds = 0;
};
