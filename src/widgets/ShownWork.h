#pragma once

#include <functional>

class Form;
class QString;
class QWidget;

/// Work on what a control shows, as copying a long table, in short steps. Each tells what part of
/// all is done, 1 at the end. Mostly that is reached at once. Else the windows live meanwhile: the
/// control says how far the work is, and its window doesn't refresh before the end. Closing it
/// finishes the work, and so does whatever else changes what is shown. Further work on the control
/// waits for its turn.
void workOnShown(QWidget &control, const QString &doing, std::function<double()> step);
void finishWorkOn(const QWidget &controlOrForm); ///< at once
bool isWorkedOn(const Form &form);
