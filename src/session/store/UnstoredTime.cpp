#include "UnstoredTime.h"

#include "SessionStore.h"
#include "TextLiterals.h"

namespace {

const QString Note = u"UnstoredTime"_qs;

}

void noteUnstoredTime(const UnstoredTime &time)
{
    SessionDatabase.execute(
        u"CREATE TABLE IF NOT EXISTS main.%1 (Start DATETIME, Log TEXT)"_qs.arg(Note));
    SessionDatabase.query(u"INSERT INTO main.%1 VALUES (?, ?)"_qs.arg(Note), {time.start, time.log})
        .next();
}

std::optional<UnstoredTime> takeUnstoredTime()
{
    std::optional<UnstoredTime> time;
    if (!SessionDatabase.isOpen() || !SessionDatabase.hasTable(Note))
        return time;
    if (Query note = SessionDatabase.query(u"SELECT Start, Log FROM main.%1"_qs.arg(Note));
        note.next())
        time = {note.real(0), note.text(1)};
    SessionDatabase.execute(u"DROP TABLE main."_qs + Note);
    return time;
}
