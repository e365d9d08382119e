#include "FuzzedFeed.h"

#include "Host.h"
#include "InputPass.h"
#include "LineBuffer.h"
#include "Model.h"
#include "ModelSettings.h"
#include "RMonDecoder.h"
#include "SessionFlags.h"
#include "SessionStore.h"
#include "TemporaryDataFolder.h"
#include "TimeGearDecoder.h"

namespace {

constexpr int LongerThanAnyBurst = 3'600'000;
constexpr DateTime Today = 45822.5; // the inputs' feeds are of that day

/// Files go into a folder of their own, the session's rows into memory.
class Store
{
public:
    Store()
    {
        setModel();
        OpenSessionDatabase(u"feed.abs"_qs, true);
    }
    ~Store() { CloseSessionDatabase(); }

    /// Opening the database takes ten times as long as decoding a small input.
    void clear()
    {
        setModel();
        for (Table *table : {&CompetitorsTable, &SessionTable, &SessionLogTable, &SessionInfoTable,
                             &SectionInfoTable, &SectionLogTable, &LineCrossingLogTable,
                             &StintsTable, &FlagTimesTable, &WeatherTable})
            table->clear();
    }

private:
    static void setModel()
    {
        DatabaseFolder = LogFolder = DataFolder;
        DatabaseInMemory = true;
    }

    const TemporaryDataFolder m_folder;
};

} // namespace

QStringList decodeFeed(QByteArrayView bytes)
{
    ResetModel();
    static Store store;
    store.clear();
    setClockForTests(Today);
    QStringList failures;
    host().failed = [&failures](const QString &step, const QString &reason) {
        // A record may be bad, but nothing in it may reach outside an array.
        if (step != u"ProcessInput" || reason.startsWith(u"index "))
            failures += step + u": "_qs + reason;
    };
    InputBuffer.clear();
    TRMON rmonitor;
    TTimeGear timegear;
    timegear.CreateFilters();
    rmonitor.CreateFilters();
    // What the user can have switched on.
    timegear.InputFilters[TTimeGear::MonitorTimelines].checked = true;
    HideInactive = true;
    InputPass pass(rmonitor, timegear);
    while (!bytes.isEmpty()) {
        const qsizetype emptyLine = bytes.indexOf("\n\n");
        const qsizetype end = emptyLine < 0 ? bytes.size() : emptyLine + 2;
        InputBuffer.append(bytes.first(end));
        InputBuffer.append("\n");
        pass.run(LongerThanAnyBurst);
        bytes = bytes.sliced(end);
    }
    host() = {};
    return failures;
}
