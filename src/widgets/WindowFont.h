#pragma once

class QFont;
class QString;
class QWidget;
class SettingsSection;

/// Also of the grids and lists in it. The columns have room for as many letters as before.
void setFontOfWindow(QWidget &window, const QFont &font);

/// The font that the user chose for all windows: those that are made later begin with it.
QFont &commonFont();
void keepCommonFont(const SettingsSection &section);
/// Windows and lists that a settings file knows come back with the font, too.
void setFontInFile(const QString &path, const QFont &font);
