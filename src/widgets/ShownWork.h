#pragma once

#include <functional>

class Form;
class QString;
class QWidget;

/// Work on what a control shows, as copying a long table, in short steps. Each tells what part of
/// all is done, 1 at the end. Mostly that is reached at once. Else the windows live meanwhile: the
/// control says how far the work is, and before the end its window neither refreshes nor closes for
/// the user. Whatever else hides it or changes what it shows finishes the work. Further work on the
/// control waits for its turn.
void workOnShown(QWidget &control, const QString &doing, std::function<double()> step);
void finishWorkOn(const QWidget &controlOrForm); ///< at once
bool isWorkedOn(const Form &form);
bool closesAfterWork(const Form &form); ///< false when there is none
