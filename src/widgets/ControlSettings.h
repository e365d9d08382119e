#pragma once

class Form;
class QFont;
class QObject;
class QString;
class QWidget;
class SettingsSection;

/// The state of a control in its window's section, or in a section of its own name, which equal
/// names in other windows share.
void keepControl(const SettingsSection &window, const Form &form, QObject &control);

void keepFont(const SettingsSection &section, QWidget &widget);
/// Under FontName, FontSize and FontStyle, each behind the prefix. True when it is another one now.
bool keepFont(const SettingsSection &section, QFont &font, const QString &prefix);
