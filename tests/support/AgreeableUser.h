#pragma once

#include "Dialogs.h"
#include "Model.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QFileInfo>
#include <QPrinter>

/// Agrees to everything, takes what is proposed, and opens what it has saved before.
class AgreeableUser : public Dialogs
{
public:
    void message(const QString &) override {}
    Answer ask(const Question &question) override { return question.offered.front(); }
    bool inputQuery(const QString &, const QString &, QString &text) override
    {
        if (text.isEmpty())
            text = TeamCarList.section(u',', 0, 0);
        return true;
    }
    std::optional<Color> color(Color, const QString &) override { return 0x336699; }
    std::optional<QFont> font(const QFont &) override { return QFont(u"Serif"_qs, 11); }
    bool printer(QPrinter &printer) override
    {
        printer.setOutputFileName(DataFolder + u"printed.pdf"_qs);
        return true;
    }
    QString chooseFile(const FileRequest &request, bool isNew) override
    {
        if (!isNew && QFileInfo(request.name).isFile())
            return request.name;
        QFile file(DataFolder + u"saved"_qs + extensionOf(request));
        if (!isNew)
            file.open(QIODevice::ReadWrite); // an empty one, unless it was saved
        return file.fileName();
    }

private:
    static QString extensionOf(const FileRequest &request)
    {
        const auto types = SetDialogFileTypes(request.filter);
        const QString mask = types.empty() ? u"*.*"_qs : types.front().second.section(u';', 0, 0);
        return mask == u"*.*" ? u".txt"_qs : mask.mid(mask.lastIndexOf(u'.'));
    }
};
