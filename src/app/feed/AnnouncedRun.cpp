#include "AnnouncedRun.h"

#include "AnsiText.h"
#include "FieldReader.h"
#include "Model.h"
#include "RunDescription.h"
#include "RunIdentity.h"
#include "TextLiterals.h"
#include "TimeGearFields.h"

QByteArrayView lastRunRecord(QByteArrayView lines)
{
    QByteArrayView record;
    for (qsizetype found = 0; (found = lines.indexOf('$', found)) >= 0; ++found) {
        const QByteArrayView rest = lines.sliced(found);
        if (rest.startsWith("$B,") || rest.startsWith("$B\t") || rest.startsWith("$R\xA6"))
            record = rest;
    }
    const qsizetype lineEnd = record.indexOf('\n') + 1;
    return lineEnd > 0 ? record.first(lineEnd) : record;
}

AnnouncedRun AnnouncedRun::present()
{
    const TSessionInfo &session = SessionRecord;
    return {session.RunNumber, session.SessionCode, session.EventName, session.RunName};
}

/// RMonitor tells event and run in one text, and gives every run the same code.
QString AnnouncedRun::title() const
{
    if (eventName.isEmpty())
        return sessionCode;
    return isRMonitor(sessionCode) ? eventName : u"%1 - %2"_qs.arg(eventName, runName);
}

bool AnnouncedRun::isNone() const
{
    return !isRunNumber(number, sessionCode);
}

std::optional<AnnouncedRun> readRun(QByteArrayView line)
{
    const QString record = fromAnsi(lastRunRecord(line).trimmed());
    if (record.size() < 3)
        return {};
    AnnouncedRun run;
    FieldReader fields(record, record[2]);
    if (record[2] != TimeGearSeparator) {
        fields.skip(1);
        if (!fields.nextInteger(run.number))
            return {};
        run.sessionCode = u"RMON"_qs;
        run.eventName = fields.next().toString().remove(u'"').trimmed();
        run.runName = RunDescription(run.eventName).type;
        return run;
    }
    fields.skip(2);
    if (!toHexInteger(fields.next().trimmed(), run.number))
        return {};
    run.sessionCode = fields.next().trimmed().toString();
    run.eventName = fields.next().toString();
    fields.skip(1);
    run.runName = fields.next().trimmed().toString();
    return run;
}
