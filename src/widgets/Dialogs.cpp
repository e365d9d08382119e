/*
 * Puts the program's questions to the user in modal Qt boxes. Callers reach them through
 * dialogs(), which gives the one implementation in use. The public openFile, saveFile, inputBox
 * and refuse are built on the virtual calls, so the check for databases in use and the Cancelled
 * exception work alike with whatever implementation is set. On the screen, each box takes its
 * parent from owner(), which also sets up the filter that raises dialogs when they are shown.
 */
#include "Dialogs.h"

#include "Database.h"
#include "Form.h"
#include "Guarded.h"
#include "Shell.h"
#include "TextLiterals.h"
#include "TextTools.h"
#include "Theme.h"

#include <QApplication>
#include <QColorDialog>
#include <QDir>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QFontDialog>
#include <QHeaderView>
#include <QInputDialog>
#include <QLabel>
#include <QMessageBox>
#include <QPointer>
#include <QPrintDialog>
#include <QPushButton>
#include <QTimer>
#include <QTreeView>

namespace {

// Read in both directions: ask() turns the offered answers into buttons and the clicked button
// back into an answer. Answer::None has no row, so buttonFor gives NoButton for it.
constexpr std::pair<Answer, QMessageBox::StandardButton> answerButtons[] = {
    {Answer::Yes, QMessageBox::Yes},      {Answer::No, QMessageBox::No},
    {Answer::Ok, QMessageBox::Ok},        {Answer::Cancel, QMessageBox::Cancel},
    {Answer::Abort, QMessageBox::Abort},  {Answer::Ignore, QMessageBox::Ignore},
    {Answer::All, QMessageBox::YesToAll},
};

QMessageBox::StandardButton buttonFor(Answer answer)
{
    for (const auto &[each, button] : answerButtons) {
        if (each == answer)
            return button;
    }
    return QMessageBox::NoButton;
}

/// Behind another window a dialog would block the program unseen.
class DialogRaiser : public QObject
{
public:
    // As a child of qApp the filter is deleted together with the application that it watches.
    DialogRaiser() : QObject(qApp) { qApp->installEventFilter(this); }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        auto *dialog = event->type() == QEvent::Show ? qobject_cast<QDialog *>(watched) : nullptr;
        if (dialog && dialog->windowHandle())
            putInFront(*dialog);
        return false;
    }
};

/// A question that is open, too, when another program is active. Right after a question no window
/// is active.
QWidget *owner()
{
    // Turns null when the application deletes the raiser, so a later application gets a new one. A
    // box asks for its owner before it is shown, so the filter is there in time.
    static QPointer<DialogRaiser> raiser;
    if (!raiser)
        raiser = new DialogRaiser;
    // The modal dialog comes first: a question asked from within it has to belong to it, not to a
    // window that it blocks.
    for (QWidget *window : {QApplication::activeModalWidget(), QApplication::activeWindow()})
        if (window)
            return window;
    return shell().mainForm();
}

// Turns "CSV|*.csv|All Files|*.*" into "CSV (*.csv)" and "All Files (*)". Qt wants a space between
// masks where the filter text has a semicolon, and takes "*.*" literally, which would leave out
// names without a dot.
QStringList nameFilters(const QString &filter)
{
    QStringList filters;
    for (const auto &[name, mask] : SetDialogFileTypes(filter)) {
        QString masks = mask;
        masks.replace(u';', u' ').replace(u"*.*"_qs, u"*"_qs);
        filters += u"%1 (%2)"_qs.arg(name, masks);
    }
    return filters;
}

/// Qt's own reads each file of the folder to choose its icon. When it closes a database that is
/// in use here, SQLite loses its locks on it, and the next program that reads it ends this one.
class IconsByKind : public QFileIconProvider
{
public:
    QIcon icon(const QFileInfo &info) const override { return info.isDir() ? m_folder : m_file; }
    QString type(const QFileInfo &info) const override
    {
        return info.isDir() ? u"Folder"_qs : info.suffix() + u" File"_qs;
    }

private:
    // Asked for by kind, not by file, so no file is opened for them.
    const QIcon m_folder = QFileIconProvider::icon(Folder), m_file = QFileIconProvider::icon(File);
};

class ScreenDialogs : public Dialogs
{
public:
    void message(const QString &text) override
    {
        QMessageBox box(QMessageBox::NoIcon, QApplication::applicationDisplayName(), text,
                        QMessageBox::Ok, owner());
        // Otherwise Qt would guess the format, and a text that looks like HTML would lose its
        // tags.
        box.setTextFormat(Qt::PlainText);
        box.exec();
    }

    Answer ask(const Question &question) override
    {
        QMessageBox box(QMessageBox::NoIcon, QApplication::applicationDisplayName(), question.text,
                        QMessageBox::NoButton, owner());
        box.setTextFormat(Qt::PlainText);
        for (const Answer answer : question.offered) {
            QPushButton *button = box.addButton(buttonFor(answer));
            if (answer == Answer::All)
                button->setText(u"&All"_qs);
        }
        // Without a proposed answer there must be at least one offered, as the first becomes the
        // default.
        box.setDefaultButton(buttonFor(question.proposed == Answer::None ? question.offered.front()
                                                                         : question.proposed));
        // The last one found wins, so Cancel goes before No, and No before Abort: with Yes, No and
        // Cancel offered, Esc means Cancel.
        for (const Answer refusal : {Answer::Abort, Answer::No, Answer::Cancel}) {
            if (QAbstractButton *button = box.button(buttonFor(refusal)))
                box.setEscapeButton(button);
        }
        // Closes the box without a click, so clickedButton() is null, no row of the table matches
        // and the answer is None. The box is the timer's context: once it is gone, the timer no
        // longer fires.
        if (question.milliseconds > 0)
            QTimer::singleShot(question.milliseconds, &box, [&box] { box.done(0); });
        box.exec();
        const QMessageBox::StandardButton clicked = box.standardButton(box.clickedButton());
        for (const auto &[answer, button] : answerButtons) {
            if (button == clicked)
                return answer;
        }
        return Answer::None;
    }

    bool inputQuery(const QString &title, const QString &prompt, QString &text) override
    {
        QInputDialog dialog(owner());
        dialog.setWindowTitle(title);
        dialog.setLabelText(prompt);
        // The label exists only after setLabelText, so this can't come earlier.
        dialog.findChild<QLabel *>()->setTextFormat(Qt::PlainText); // names come from the feed
        dialog.setTextValue(text);
        // Wide enough to read a query, and the title between its buttons
        const QFontMetrics font = dialog.fontMetrics();
        // A text 300 pixels wide under a title of 100 asks for max(360, 260) = 360. The limit of
        // 1200 holds for this width only; the dialog's own size hint can still make it wider.
        const int width =
            std::max(font.horizontalAdvance(text) + 60, font.horizontalAdvance(title) + 160);
        dialog.resize(dialog.sizeHint().expandedTo({std::min(width, 1200), 0}));
        const bool accepted = dialog.exec() == QDialog::Accepted;
        // After Cancel the caller's text stays as it was.
        if (accepted)
            text = dialog.textValue();
        return accepted;
    }

    std::optional<Color> color(Color current, const QString &title) override
    {
        // Qt returns an invalid color when the user cancels.
        const QColor chosen = QColorDialog::getColor(toQColor(current), owner(), title);
        return chosen.isValid() ? std::optional(toColor(chosen)) : std::nullopt;
    }

    std::optional<QFont> font(const QFont &current) override
    {
        bool accepted = false;
        // On Cancel Qt returns a font as well, so only the flag tells the two apart.
        const QFont chosen = QFontDialog::getFont(&accepted, current, owner());
        return accepted ? std::optional(chosen) : std::nullopt;
    }

    bool printer(QPrinter &printer) override
    {
        return QPrintDialog(&printer, owner()).exec() == QDialog::Accepted;
    }

protected:
    QString chooseFile(const FileRequest &request, bool isNew) override
    {
        // Declared before the dialog so that it outlives it: the dialog uses the provider but
        // doesn't own it.
        IconsByKind icons;
        // It lists its first folder before it can be told of the icons.
        QFileDialog dialog(owner(), request.title, QDir::rootPath());
        dialog.setOption(QFileDialog::DontUseNativeDialog); // the desktop's reads the files, too
        dialog.setIconProvider(&icons);
        // The folder of the request goes first, then the one used last, then the current
        // directory.
        const QString folder = request.folder.isEmpty() ? m_folder : request.folder;
        dialog.setDirectory(folder.isEmpty() ? QDir::currentPath() : folder);
        dialog.setAcceptMode(isNew ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
        dialog.setFileMode(isNew ? QFileDialog::AnyFile : QFileDialog::ExistingFile);
        dialog.setNameFilters(nameFilters(request.filter));
        dialog.setDefaultSuffix(request.extension);
        if (const auto *files = dialog.findChild<QTreeView *>()) {
            files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
            files->header()->setSectionResizeMode(0, QHeaderView::Stretch); // the name
        }
        dialog.resize(dialog.size().expandedTo({900, 480})); // names of sessions are long
        if (!request.name.isEmpty())
            dialog.selectFile(request.name); // with its folder when it has one
        if (dialog.exec() != QDialog::Accepted)
            return {};
        // Kept only after a choice, and shared by opening and saving; a cancelled dialog doesn't
        // change it.
        m_folder = dialog.directory().path();
        return dialog.selectedFiles().value(0);
    }

private:
    QString m_folder;
};

// Passes on the chosen file unless it is a database in use and the request isn't for SQLite. The
// user is told, and the caller gets the same empty name as after Cancel, so it needs no case of
// its own.
QString unlessInUse(Dialogs &dialogs, const Dialogs::FileRequest &request, const QString &file)
{
    if (file.isEmpty() || request.isForDatabase || !Database::isInUse(file))
        return file;
    dialogs.message(file + u" is a session database in use."_qs);
    return {};
}

std::unique_ptr<Dialogs> &currentDialogs()
{
    static std::unique_ptr<Dialogs> current = std::make_unique<ScreenDialogs>();
    return current;
}

} // namespace

QString Dialogs::openFile(const FileRequest &request)
{
    return unlessInUse(*this, request, chooseFile(request, false));
}

QString Dialogs::saveFile(const FileRequest &request)
{
    return unlessInUse(*this, request, chooseFile(request, true));
}

// Returns only what the user accepted, which may be empty; Cancel leaves by the exception.
QString Dialogs::inputBox(const QString &title, const QString &prompt, const QString &proposed)
{
    QString text = proposed;
    if (!inputQuery(title, prompt, text))
        throw Cancelled();
    return text;
}

void Dialogs::refuse(const QString &reason)
{
    message(reason);
    throw Cancelled();
}

Dialogs &dialogs()
{
    return *currentDialogs();
}

// Takes ownership, and null brings the screen's dialogs back. The old object is deleted here, so a
// reference from an earlier dialogs() must not be used afterwards.
void setDialogs(std::unique_ptr<Dialogs> dialogs)
{
    currentDialogs() = dialogs ? std::move(dialogs) : std::make_unique<ScreenDialogs>();
}

std::vector<std::pair<QString, QString>> SetDialogFileTypes(const QString &filter)
{
    std::vector<std::pair<QString, QString>> types;
    for (QString rest = filter; !rest.isEmpty();) {
        // Taken in a statement of its own because C++ doesn't fix the order in which arguments are
        // evaluated: with both calls in one list, name and mask could change places.
        const QString name = ExtractField(u"|"_qs, rest);
        types.emplace_back(name, ExtractField(u"|"_qs, rest));
    }
    return types;
}
