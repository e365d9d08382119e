#pragma once

class Form;
class QRect;
class QSize;
class QString;

/// Where windows stand on the desktop.

/// On a scaled screen, a window that was moved to a place may say that it is so far beside it.
constexpr int Rounding = 2;

/// The rectangle that spans all monitors; its origin may be negative.
QRect desktopRect();
/// The monitors and how they lie: places are kept for them.
QString desktopText();
/// What the desktop adds to a window's size; a guess until it has shown it.
QSize frameOf(const Form &form);
/// That of the main window; a guess until the desktop has shown it.
int titleBarHeight();

/// Brings the whole window onto the monitors. It may span several; else it moves onto the one that
/// shows most of it, and gives up what is larger than that. Docked, it floats there later.
void fitOntoDesktop(Form &form);
/// The same, but only once its corner has left the desktop: it may hang over the other edges.
void KeepFormOnScreen(Form &form);
/// Without borders over a whole screen, as the user leaves it by Escape.
bool fillsScreen(const Form &form);
/// Gives the window that size. From where it stands it grows only to the edges of its screen; a new
/// one finds its place afterwards.
void sizeWithinScreen(Form &form, const QSize &wanted);
/// Moves a window that is to grow up and to the left, as far as it would leave its screen. Flag and
/// clocks stay free.
void makeRoomToGrow(Form &form, const QSize &wanted);
/// To where it hides least of the other windows; flag and clocks of the main window matter most.
/// They fill the screen from its lower right corner on, so that there is room for the next ones.
void moveBesideOthers(Form &form);
/// Down by title bars until it lies exactly over no other window, which nobody would see any more.
void stepAside(Form &form);
