#pragma once

class Form;
class QObject;
class QWidget;
class SettingsSection;

/// The state of a control in its window's section, or in a section of its own name, which equal
/// names in other windows share.
void keepControl(const SettingsSection &window, const Form &form, QObject &control);

void keepFont(const SettingsSection &section, QWidget &widget);
