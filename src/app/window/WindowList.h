#pragma once

/// Fills the list of window kinds: a new window is one more row here.
void listWindows();
