#pragma once

#include "Theme.h"

#include <QFont>
#include <QPoint>

class SettingsSection;

struct ColoredFont
{
    QFont font;
    Color color = White; ///< gives way where it would not be readable

    /// Under the keys FontName, FontSize, FontColor and FontStyle, each behind the prefix.
    void keep(const SettingsSection &section, const QString &prefix = {});
};

/// The colours, fonts and sizes of one map window.
struct MapLook
{
    Color TrackColor = 12632256;
    Color LabelColor = 16711680;
    Color BGColor = WindowColor;
    Color LeaderColor = 65280;
    Color SlowColor = 65535;
    Color TeamCarColor = 42495;
    Color PostPitCarColor = 42495;
    Color CautionColor = 65535;
    // Qualifying
    Color Top6Color = 32768;
    Color NonTop6Color = 65535;
    Color BumpColor = 65280;
    Color ProjP1Color = 16777215;

    ColoredFont MapFont, CarFont, CustomFont, TemperatureFont;

    int CarAlpha = 191;
    int SmoothFactor = 10; ///< metres between the points of a band
    int TrackWidth = 5;
    int EdgeWidth = 1; ///< of the ring round a car
    int PostPitSize = 5;
    int GPSSize = 8;
    int RefreshInterval = 100; ///< ms
    QPoint FlagPosition{3, 114};
    double MinSpacing = 0; ///< metres between cars; up to 5 it follows from their font
    double SlowThreshold = 1.5; ///< times the usual time of a section
    double GPSSpeedThreshold = 0;
    // Only kept
    int GapThreshold = 500;
    double PiOffset = 0;

    MapLook();
    /// What a further map may have of its own.
    void keepOwn(const SettingsSection &section);
    /// What every map takes from [TrackMap].
    void keepCommon(const SettingsSection &section);
};
