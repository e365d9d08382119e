#pragma once

class Form;
class MenuItem;
class QString;
class SettingsFile;
class TStringGrid;

/// A window's section in a settings file: placement, font, colour, docking, menu options, controls.

/// Writes the form's section and its controls', saves the columns of its data grids, and writes the
/// file back. An error in one control is logged and the next one follows.
void SaveFormSettings(Form &form, SettingsFile &settings, bool withPlacement);
/// Applies them; what is missing or unreadable stays as it is.
void LoadFormSettings(Form &form, SettingsFile &settings);

/// The docking part: docks, floats or shows the form as it was saved.
void LoadDocking(Form &form, const SettingsFile &settings);

void SaveMenuChecks(const MenuItem &item, SettingsFile &settings, const QString &section);
void LoadMenuChecks(MenuItem &item, const SettingsFile &settings, const QString &section);
/// Titles and widths of a string grid's columns.
void SaveGridColumns(const TStringGrid &grid, SettingsFile &settings);
void LoadGridColumns(TStringGrid &grid, const SettingsFile &settings);
