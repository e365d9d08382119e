#pragma once

#include "Colors.h"

#include <QFont>
#include <QString>

#include <memory>
#include <optional>
#include <utility>
#include <vector>

class QPrinter;

enum class Answer { None, Yes, No, Ok, Cancel, Abort, Ignore, All };

/// Everything the program asks its user, so that tests can answer.
class Dialogs
{
public:
    virtual ~Dialogs() = default;

    virtual void message(const QString &text) = 0;

    struct Question
    {
        QString text;
        std::vector<Answer> offered = {Answer::Yes, Answer::No};
        Answer proposed = Answer::None; ///< what Enter gives; none: the first one offered
        int milliseconds = 0; ///< above 0: it closes itself after that time
    };
    /// Closing the box refuses: Cancel, No or Abort, whichever is offered. None: nobody answered.
    virtual Answer ask(const Question &question) = 0;

    /// Cancel ends the command (Cancelled), so it asks everything before it changes anything.
    QString inputBox(const QString &title, const QString &prompt, const QString &proposed);
    /// What the user typed can't be used: he is told, and the command ends as if he had cancelled.
    [[noreturn]] void refuse(const QString &reason);
    /// False when the user cancels.
    virtual bool inputQuery(const QString &title, const QString &prompt, QString &text) = 0;
    virtual std::optional<Color> color(Color current, const QString &title = {}) = 0;
    virtual std::optional<QFont> font(const QFont &current) = 0;
    /// Sets the printer up; false when the user cancels.
    virtual bool printer(QPrinter &printer) = 0;

    struct FileRequest
    {
        QString title;
        QString filter; ///< "CSV|*.csv|All Files|*.*"
        QString name; ///< proposed
        QString folder; ///< empty: the one used last
        QString extension; ///< for a name without one
        bool isForDatabase = false; ///< SQLite gets the file, and nobody else
    };
    /// Empty: cancelled. Nor can anybody read or replace a database that is in use: closing the
    /// file would end the locks that SQLite has on it.
    QString openFile(const FileRequest &request);
    QString saveFile(const FileRequest &request);

protected:
    virtual QString chooseFile(const FileRequest &request, bool isNew) = 0;
};

/// The dialogs in use: the program's own, or a test's.
Dialogs &dialogs();
void setDialogs(std::unique_ptr<Dialogs> dialogs);

/// The (name, mask) pairs of a filter text.
std::vector<std::pair<QString, QString>> SetDialogFileTypes(const QString &filter);
