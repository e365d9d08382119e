/*
 * Builds the page of the feed and the page that restores stored sessions. The boxes of the feed
 * page work directly on the filters of the two decoders, which therefore have to outlive it; a few
 * also touch a menu item, the options or the whole session. The restore page lists the sessions of
 * the open database and passes the chosen one to the host. The position in that list is the key of
 * a row, and it is looked up again in a fresh list when the user selects it.
 */
#include "Pages.h"

#include "AnsiText.h"
#include "Dialogs.h"
#include "Menu.h"
#include "Model.h"
#include "ModelSettings.h"
#include "RMonDecoder.h"
#include "SessionFlags.h"
#include "SessionLoad.h"
#include "SessionStore.h"
#include "Shell.h"
#include "StoredRow.h"
#include "TimeGearDecoder.h"
#include "TrackDefinition.h"

#include <QFileInfo>

namespace {

// Turning it on asks for the record in two parts. Cancelling either question, or entering
// something that is no track record, leaves the override as it was, so the box goes back to its
// old state when the page follows.
void setCustomTrack(bool wanted)
{
    if (!wanted)
        return TrackDefinitionOverride.clear();
    const QString title = u"Custom $T"_qs;
    QString first, second;
    if (!dialogs().inputQuery(title, u"Enter replacement $T part 1/2"_qs, first)
        || !dialogs().inputQuery(title, u"Enter replacement $T part 2/2"_qs, second))
        return;
    // Trimmed only after joining, so a blank where the two parts meet is kept.
    const QString record = (first + second).trimmed();
    if (!isTrackRecord(record))
        return dialogs().message(u"That is no $T record."_qs);
    // Set before the record goes in, so that it is already in force while the line is processed.
    TrackDefinitionOverride = toAnsi(record);
    shell().ProcessInputLine(record);
    announceChange(Change::Track);
}

/// The times that the session has would be read in the other unit.
Value<bool> tenthsOfMilliseconds(TTimeGear &decoder)
{
    bool &tenths = decoder.InputFilters[TTimeGear::TenthsOfMilliseconds].checked;
    const auto set = [&decoder, &tenths](bool wanted) {
        // Without packets or without competitors there are no times to misread, and the unit
        // changes without a question.
        if (decoder.PacketCount > 0 && !CompetitorList.isEmpty()) {
            const QString question =
                u"The times of this session are in the other unit. Clear the session?"_qs;
            MenuItem &clear = mainItem(u"mnuNew");
            // The menu item is looked at after the answer. Without a yes, or while it is disabled,
            // the old unit stays.
            if (dialogs().ask({.text = question, .proposed = Answer::No}) != Answer::Yes
                || !clear.isEnabled())
                return;
            clear.click();
        }
        // Written last, after the old times have been cleared.
        tenths = wanted;
    };
    return {[&tenths] { return tenths; }, set};
}

void addInput(SetupPage &page, TRMON &rmonitor, TTimeGear &timegear)
{
    page.group(u"Input");
    page.note(u"The format is recognized by itself. Records of an unchecked type are logged, but "
              "not decoded.");
    // One count for both decoders, added up in 64 bits.
    page.text(u"Packets",
              [&] { return QString::number(qint64(rmonitor.incount) + timegear.incount); })
        .named("labInCount");
    page.button(u"Reset Count", [&] { rmonitor.incount = timegear.incount = 0; });

    page.group(u"Track Record");
    bool &takesOne = rmonitor.InputFilters[TRMON::FilterTrack].checked;
    bool &takesOther = timegear.InputFilters[TTimeGear::FilterTrack].checked;
    // The reverse of two filters: it shows as checked only while both are off. If just one of them
    // is on, checking the box turns that one off too, and clearing it later turns on both.
    page.check(u"Ignore $T",
               {[&] { return !takesOne && !takesOther; },
                [&](bool ignores) { takesOne = takesOther = !ignores; }});
    page.check(u"Custom $T", {[] { return !TrackDefinitionOverride.isEmpty(); }, setCustomTrack})
        .named("ckCustomTrack")
        .hint(u"A track record of your own takes the place of the feed's.");
}

/// Of its boxes, those for record types or the others.
void addBoxes(SetupPage &page, TRMON &decoder, bool ofRecords)
{
    for (int index = 0; index < TRMON::FilterCount; ++index) {
        TRMON::FilterBox &box = decoder.InputFilters[size_t(index)];
        // Runs after variable() has written the new state into box.checked.
        const auto toggled = [&decoder, index] {
            decoder.ToggleFilters(TRMON::Filter(index));
            if (index == TRMON::LapRank)
                applyOptions();
        };
        // Captions that begin with a dollar sign are record types; the two calls for a decoder
        // thus share out its boxes between two groups.
        if ((box.caption[0] == '$') != ofRecords)
            continue;
        Bound &control = page.check(fromAnsi(box.caption), variable(box.checked, toggled));
        if (index == TRMON::LapRank)
            control.hint(u"This run is a race: rank by laps");
    }
}

void addBoxes(SetupPage &page, TTimeGear &decoder, bool ofRecords)
{
    for (int index = 0; index < TTimeGear::FilterCount; ++index) {
        TTimeGear::FilterBox &box = decoder.InputFilters[size_t(index)];
        const auto toggled = [&box, index] {
            // Keeps the check mark in the main menu equal to this box.
            if (index == TTimeGear::MonitorTimelines)
                mainItem(u"mnuValidateTimelines").setChecked(box.checked);
        };
        if ((box.caption[0] == '$') != ofRecords)
            continue;
        // This one can't be a plain variable, since changing it may have to clear the session
        // first.
        if (index == TTimeGear::TenthsOfMilliseconds)
            page.check(u"0.1 ms precision", tenthsOfMilliseconds(decoder)).named("ckTenths");
        else
            page.check(fromAnsi(box.caption), variable(box.checked, toggled));
    }
}

struct StoredSession
{
    DateTime start = 0;
    QStringList texts;
};

// Empty while no database is open. The texts stand in the order of the table's titles: number,
// start, code, run, event.
std::vector<StoredSession> storedSessions()
{
    std::vector<StoredSession> sessions;
    if (!SessionInfoTable.isOpen())
        return sessions;
    for (Query rows = SessionInfoTable.select(u"ORDER BY IDX"_qs); rows.next();) {
        const StoredRow row(rows);
        StoredSession session;
        // Counted from 1 in the order of IDX. showChosenSession() turns it back into an index, so
        // both depend on this order.
        session.texts += QString::number(sessions.size() + 1);
        row.read("StartDateTime", session.start);
        // A start of 0 leaves the cell empty but keeps its place in the row.
        session.texts +=
            session.start > 0 ? formatDateTime(u"yyyy-MM-dd hh:mm"_qs, session.start) : QString();
        for (const char *column : {"SessionCode", "RunName", "EventName"})
            row.read(column, session.texts.emplace_back());
        sessions.push_back(session);
    }
    return sessions;
}

void showChosenSession(SetupHost &host, const QString &number)
{
    if (SessionLoad::isRunning())
        return dialogs().message(
            u"Please abort current restore before selecting a different session."_qs);
    const std::vector<StoredSession> sessions = storedSessions();
    // "3" becomes index 2. Text that is no number gives 0, then -1, which as size_t is huge and
    // fails the range check below.
    const auto row = size_t(number.toInt() - 1);
    if (row < sessions.size() && mainItem(u"mnuRestoreSession").isEnabled())
        host.selectSession(sessions[row].start);
}

} // namespace

// The first group makes the first column by itself; the two calls of column() begin the second and
// the third.
void buildFeedPage(SetupPage &page, SetupHost &host)
{
    const SetupHost::Parts parts = host.parts();
    addInput(page, parts.RMonDecoder, parts.TimeGearDecoder);
    page.group(u"TimeGear Options");
    addBoxes(page, parts.TimeGearDecoder, false);
    page.column();
    page.group(u"RMonitor Records");
    addBoxes(page, parts.RMonDecoder, true);
    page.group(u"RMonitor Options");
    addBoxes(page, parts.RMonDecoder, false);
    page.column();
    page.group(u"TimeGear Records");
    addBoxes(page, parts.TimeGearDecoder, true);
}

void buildRestorePage(SetupPage &page, SetupHost &host)
{
    // One button does both: during a restore it raises the flag to abort, otherwise it starts one.
    const auto btnSelectDatabaseClick = [&host] {
        if (SessionLoad::isRunning())
            AbortRestore = true;
        else
            host.restoreSession();
    };
    page.group(u"Database");
    page.note(u"Every session is stored while it runs. Restore Session opens such a file and loads "
              "its latest session in the place of the one that is shown.");
    page.text(u"Open file", [] { return QFileInfo(SessionDatabase.file()).fileName(); });
    // The caption is a function, so it changes with the state. The button stays enabled during a
    // restore, whatever the menu item says, or there would be no way to abort.
    page.button(
            [] { return SessionLoad::isRunning() ? u"Abort Restore."_qs : u"Restore Session"_qs; },
            btnSelectDatabaseClick)
        .named("btnSelectDatabase")
        .enabledIf(
            [] { return SessionLoad::isRunning() || mainItem(u"mnuRestoreSession").isEnabled(); });

    const auto rows = [] {
        BoundTable::Rows texts;
        for (const StoredSession &session : storedSessions())
            texts.push_back(session.texts);
        return texts;
    };
    page.group(u"Sessions in This File");
    BoundTable &table =
        page.table({[] { return u"#|Start|Code|Run|Event"_qs.split(u'|'); }, rows, u"None yet"_qs});
    table.named("lstSessions");
    // The key is the first text of the row, its number in the list.
    page.button(u"Select Session", [&host, &table] { showChosenSession(host, table.currentKey()); })
        .enabledIf([&table] { return !table.currentKey().isEmpty(); });
}
