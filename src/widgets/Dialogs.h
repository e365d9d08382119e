#pragma once

#include "Colors.h"

#include <QFont>
#include <QString>

#include <memory>
#include <optional>

enum class Answer { None, Yes, No, Cancel, Abort, Ignore, All, Ok };

/// Everything the program asks its user, so that tests can answer.
class Dialogs
{
public:
    virtual ~Dialogs() = default;

    virtual void message(const QString &text) = 0;
    /// One of the offered answers; closing the box is the last one offered. With a time, the box
    /// closes itself.
    virtual Answer ask(const QString &question, std::initializer_list<Answer> offered,
                       int milliseconds = 0) = 0;
    /// The proposed text when the user cancels: that is then the answer.
    virtual QString inputBox(const QString &title, const QString &prompt, const QString &text) = 0;
    /// False when the user cancels.
    virtual bool inputQuery(const QString &title, const QString &prompt, QString &text) = 0;
    virtual std::optional<Color> color(Color current) = 0;
    virtual std::optional<QFont> font(const QFont &current) = 0;

    struct FileRequest
    {
        QString title;
        QString filter; ///< "CSV|*.csv|All Files|*.*"
        QString name; ///< proposed
        QString folder; ///< empty: the one used last
        QString extension; ///< for a name without one
    };
    virtual QString openFile(const FileRequest &request) = 0; ///< empty: cancelled
    virtual QString saveFile(const FileRequest &request) = 0;
};

/// The dialogs in use: the program's own, or a test's.
Dialogs &dialogs();
void setDialogs(std::unique_ptr<Dialogs> dialogs);

/// The (name, mask) pairs of a filter text.
std::vector<std::pair<QString, QString>> SetDialogFileTypes(const QString &filter);
