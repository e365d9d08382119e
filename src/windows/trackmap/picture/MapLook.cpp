/*
 * Moves the look of one map window to and from a settings section. A keep call names a key and
 * hands over the field itself, so the same lists serve for loading and for saving, and the section
 * decides the direction. Ranges are repaired after the keep calls, because a loaded value may lie
 * outside them.
 */
#include "MapLook.h"

#include "ControlSettings.h"
#include "DisplaySettings.h"
#include "Model.h"
#include "ModelSettings.h"
#include "SettingsSection.h"
#include "TextLiterals.h"

void ColoredFont::keep(const SettingsSection &section, const QString &prefix)
{
    keepFont(section, font, prefix);
    section.keep(prefix + u"FontColor"_qs, color);
}

MapLook::MapLook()
{
    for (ColoredFont *each : {&MapFont, &CarFont, &CustomFont, &TemperatureFont})
        each->font.setPointSize(8);
}

void MapLook::keepOwn(const SettingsSection &section)
{
    MapFont.keep(section);
    CustomFont.keep(section, u"Custom"_qs);
    TemperatureFont.keep(section, u"Temperature"_qs);
    CarFont.keep(section, u"Car"_qs);
    section.keep(u"MinSpacing"_qs, MinSpacing);

    // The two colours are compared before keep can change TeamCarColor. If both were 42495 and
    // keep returns true with 255, PostPitCarColor becomes 255 too; its own key comes later in the
    // list and can still override that.
    const bool isOneColor = PostPitCarColor == TeamCarColor;
    if (section.keep(u"TeamCarColor"_qs, TeamCarColor) && isOneColor)
        PostPitCarColor = TeamCarColor;
    // rx() and ry() are references into FlagPosition, so its coordinates can stand here as int
    // pointers.
    const std::pair<const char16_t *, int *> values[] = {
        {u"EdgeWidth", &EdgeWidth},
        {u"PostPitSize", &PostPitSize},
        {u"TrackColor", &TrackColor},
        {u"LabelColor", &LabelColor},
        {u"BGColor", &BGColor},
        {u"LeaderColor", &LeaderColor},
        {u"SlowColor", &SlowColor},
        {u"PostPitCarColor", &PostPitCarColor},
        {u"Caution", &CautionColor},
        {u"Top6", &Top6Color},
        {u"NonTop6", &NonTop6Color},
        {u"Bump", &BumpColor},
        {u"ProjP1", &ProjP1Color},
        {u"GapThreshold", &GapThreshold},
        {u"FlagLeft", &FlagPosition.rx()},
        {u"FlagTop", &FlagPosition.ry()},
        {u"CarAlpha", &CarAlpha},
        {u"GPSSize", &GPSSize},
    };
    for (const auto &[key, value] : values)
        section.keep(QString::fromUtf16(key), *value);
    CarAlpha = std::clamp(CarAlpha, 0, 255);
}

void MapLook::keepCommon(const SettingsSection &section)
{
    section.keep(u"SmoothFactor"_qs, SmoothFactor);
    section.keep(u"RefreshInterval"_qs, RefreshInterval);
    section.keep(u"PiOffset"_qs, PiOffset);
    section.keep(u"TrackWidth"_qs, TrackWidth);
    section.keep(u"TowTimeLines"_qs, TowTimeLines);
    section.keep(u"PitColor"_qs, ColorInPits);
    section.keep(u"CarColor"_qs, DefaultCarColor);
    if (section.name() == u"TrackMap") {
        section.keep(u"CautionSpeed"_qs, CautionSpeed);
        section.keep(u"AlternateTireColor"_qs, ColorAlternateTires);
        section.keep(u"GPSSpeedThreshold"_qs, GPSSpeedThreshold);
    }
    // Everything below is for loading alone: a SmoothFactor of 4 becomes 10, a RefreshInterval of
    // 0 or less becomes 100.
    if (section.isSaving())
        return;
    section.keep(u"SlowTheshold"_qs, SlowThreshold);
    SmoothFactor = std::max(SmoothFactor, 10);
    RefreshInterval = RefreshInterval > 0 ? RefreshInterval : 100;
    TrackWidth = TrackWidth != 0 ? TrackWidth : 5;
    CautionSpeed = CautionSpeed != 0 ? CautionSpeed : 50;
}
