#pragma once

/// Asks for the values behind a column of the status line: offset, start, duration, laps and flag
/// times. A text that is none leaves its value alone.
void SetSessionDuration(int column);
