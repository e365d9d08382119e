#pragma once

#include "BestLapAnalysis.h"
#include "Cars.h"
#include "DisplaySettings.h"
#include "FeedTest.h"
#include "LapCharts.h"
#include "LapTimes.h"
#include "Numbers.h"
#include "Registry.h"
#include "ScriptedDialogs.h"
#include "SplitAnalysis.h"
#include "TrapSpeeds.h"

#include <QFile>

/// A grid as "Save CSV" writes it.
struct Csv
{
    QList<QStringList> rows;

    /// The column so many behind the one of that title.
    int column(const QString &title, int behind = 0) const
    {
        EXPECT_TRUE(rows.first().contains(title)) << qPrintable(title);
        return int(rows.first().indexOf(title)) + behind;
    }
    /// From the top, "7|12|3".
    QString texts(const QString &title, int behind = 0) const
    {
        QStringList found;
        for (const QStringList &row : rows.mid(1))
            found += row.value(column(title, behind));
        return found.join(u'|');
    }
};

class AnalysisTest : public FeedTest
{
protected:
    void SetUp() override
    {
        FeedTest::SetUp();
        ResetDisplaySettings();
        setDecimalSeparator(u'.');
    }

    template <class Window>
    Window &open()
    {
        auto &window = static_cast<Window &>(*m_windows.emplace_back(new Window));
        window.listensTo = ReportChanges | Change::Laps;
        window.FormCreate();
        window.show();
        return window;
    }

    Csv csv(AnalysisWindow &window)
    {
        do
            window.refresh();
        while (window.windowTitle().startsWith(u"Updating"));
        EXPECT_FALSE(window.windowTitle().startsWith(u"Error"));
        QFile file(DataFolder + u"saved.csv"_qs);
        user.files = {file.fileName()};
        window.mnuSaveCSV.click();
        user.asked.removeLast();
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        Csv saved;
        for (const QString &line :
             QString::fromLatin1(file.readAll()).split(u"\r\n"_qs, Qt::SkipEmptyParts))
            saved.rows += line.split(u',');
        return saved;
    }

    void answer(MenuItem &item, const QString &text)
    {
        user.texts = {text};
        item.click();
    }

    ScriptedDialogs user;

private:
    std::vector<std::unique_ptr<Form>> m_windows;
};
