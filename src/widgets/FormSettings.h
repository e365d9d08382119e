#pragma once

#include <vector>

class Form;
class MenuItem;
class QString;
class SettingsFile;
class SettingsSection;
class TStringGrid;

/// A window in a settings file: its own section holds placement, font, colour, docking and the
/// state of its menus; controls write there or into sections of their own.

/// Writes all of it, saves the columns of its data grids, and writes the file back. What can't be
/// written is logged, and the rest follows.
void SaveFormSettings(Form &form, SettingsFile &settings);
/// Each saves its own way. The file is left for the caller to write, once.
void saveForms(const std::vector<Form *> &forms, SettingsFile &settings);
/// For a window that is just closing: whether it is shown stays as stored.
void SaveFormSettingsIni(Form &form, SettingsFile &settings);
/// Applies them; what is missing or unreadable stays as it is.
void LoadFormSettings(Form &form, const SettingsFile &settings);
/// The docking part, which follows: docks and shows the form, or floats it, as it was saved. A
/// floating one is shown by whoever wants it.
void LoadDocking(Form &form, const SettingsFile &settings);
/// When all windows are docked: puts their tabs where they were.
void LoadTabOrder(const SettingsSection &settings);
/// Where the window floats. On another desktop than the one that it was kept for, the whole window
/// comes into view.
void keepPlace(const SettingsSection &section, Form &form);

void SaveMenuChecks(const MenuItem &item, SettingsFile &settings, const QString &section);
void LoadMenuChecks(MenuItem &item, const SettingsFile &settings, const QString &section);
/// Titles and widths of a string grid's columns.
void SaveGridColumns(const TStringGrid &grid, SettingsFile &settings);
void LoadGridColumns(TStringGrid &grid, const SettingsFile &settings);
