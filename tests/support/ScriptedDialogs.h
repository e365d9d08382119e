#pragma once

#include "Dialogs.h"

#include <QPrinter>

#include <deque>

/// Answers what the program asks, in the order in which a test put the answers, and notes what was
/// asked. Without an answer it refuses. It is in use until it goes.
class ScriptedDialogs
{
public:
    ScriptedDialogs() { setDialogs(std::make_unique<Script>(*this)); }
    ~ScriptedDialogs() { setDialogs(nullptr); }

    QStringList asked; ///< the texts of all messages, questions and prompts, and titles of others
    std::deque<Answer> answers;
    std::deque<QString> texts; ///< for input boxes; a null one takes what is proposed
    std::deque<QString> files; ///< also those that are printed to
    std::deque<Color> colors;
    std::deque<QFont> fonts;

private:
    Q_DISABLE_COPY(ScriptedDialogs)

    template <class Value>
    static std::optional<Value> next(std::deque<Value> &values)
    {
        if (values.empty())
            return std::nullopt;
        Value value = values.front();
        values.pop_front();
        return value;
    }

    struct Script : Dialogs
    {
        explicit Script(ScriptedDialogs &test) : test(test) {}

        void message(const QString &text) override { test.asked += text; }
        Answer ask(const Question &question) override
        {
            test.asked += question.text;
            return next(test.answers).value_or(Answer::None);
        }
        bool inputQuery(const QString &, const QString &prompt, QString &text) override
        {
            test.asked += prompt;
            const std::optional<QString> answer = next(test.texts);
            if (answer && !answer->isNull())
                text = *answer;
            return answer.has_value();
        }
        std::optional<Color> color(Color, const QString &title) override
        {
            test.asked += title;
            return next(test.colors);
        }
        std::optional<QFont> font(const QFont &) override { return next(test.fonts); }
        bool printer(QPrinter &printer) override
        {
            const std::optional<QString> file = next(test.files);
            printer.setOutputFileName(file.value_or(QString()));
            return file.has_value();
        }
        QString chooseFile(const FileRequest &request, bool) override
        {
            test.asked += request.title;
            return next(test.files).value_or(QString());
        }

        ScriptedDialogs &test;
    };
};
