#pragma once

class QFont;
class QWidget;

/// Also of the grids and lists in it. The columns have room for as many letters as before.
void setFontOfWindow(QWidget &window, const QFont &font);
