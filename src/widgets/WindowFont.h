#pragma once

class QFont;
class QWidget;
class SettingsFile;
class SettingsSection;

/// Also of the grids and lists in it. The columns have room for as many letters as before.
void setFontOfWindow(QWidget &window, const QFont &font);

/// The font that the user chose for all windows: those that are made later begin with it.
const QFont &commonFont();
void chooseCommonFont(const QFont &font);
void loadCommonFont(const SettingsFile &settings);
void saveCommonFont(SettingsFile &settings);
/// Saving dates the font in the section. One that was saved before the common one was chosen gives
/// way to it, in whatever file it stands.
bool isFormerFont(const SettingsSection &section);
