#pragma once

/// Gives the keys of menu items to the focused control's popup menu first, then to the windows
/// around it, then to the program's main menu: Qt itself fires neither of two equal shortcuts.
/// Text fields keep the keys that edit.
void installShortcuts();
