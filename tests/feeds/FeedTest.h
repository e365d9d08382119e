#pragma once

#include "Host.h"
#include "InputPass.h"
#include "LineBuffer.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Printing.h"
#include "RMonDecoder.h"
#include "SessionFlags.h"
#include "SessionStore.h"
#include "SettingsFile.h"
#include "TemporaryDataFolder.h"
#include "TimeGearDecoder.h"

#include <gtest/gtest.h>

/// A decoder that gets its lines as in the program, with a store of its own.
class FeedTest : public testing::Test
{
protected:
    void SetUp() override
    {
        reset();
        ASSERT_TRUE(OpenSessionDatabase(u"feed.abs"_qs, true));
        m_timegear.CreateFilters();
        m_rmonitor.CreateFilters();
    }
    void TearDown() override
    {
        CloseSessionDatabase();
        InputBuffer.clear();
        setClockForTests();
        host() = {};
        ResetModel();
    }

    /// An empty session, whose rows stay in memory.
    static void reset()
    {
        ResetModel();
        DatabaseFolder = LogFolder = DataFolder;
        DatabaseInMemory = true;
    }
    /// One burst; the lines need no line ends.
    void feed(std::initializer_list<QByteArray> lines)
    {
        for (const QByteArray &line : lines)
            InputBuffer.append(line + "\r\n");
        m_pass.run(60000);
    }
    /// One line; what it tells.
    FeedNews decode(const QByteArray &line) { return m_pass.decode(line + "\r\n").news; }

    /// What a query finds: "12|GT, 7|GTD".
    static QString rows(const QString &sql)
    {
        QStringList found;
        for (Query query = SessionDatabase.query(sql); query.next();) {
            QStringList columns;
            for (int column = 0; column < query.columnCount(); ++column)
                columns += query.text(column);
            found += columns.join(u'|');
        }
        return found.join(u", "_qs);
    }

    /// Every row of the tables that the feeds write.
    static QStringList tables()
    {
        QStringList all;
        for (Table *table :
             {&CompetitorsTable, &SessionTable, &SessionLogTable, &SessionInfoTable,
              &SectionLogTable, &LineCrossingLogTable, &StintsTable, &FlagTimesTable})
            for (Query row = table->select(u"ORDER BY IDX"_qs); row.next();) {
                QStringList cells(QString::fromUtf8(table->schema().name));
                for (int column = 0; column < row.columnCount(); ++column)
                    cells += row.columnName(column) + u'=' + row.text(column);
                all += cells.join(u' ');
            }
        return all;
    }

    TemporaryDataFolder m_dataFolder;
    TRMON m_rmonitor;
    TTimeGear m_timegear;
    InputPass m_pass{m_rmonitor, m_timegear};
};
