#include "NextRun.h"

#include "FieldReader.h"
#include "Limits.h"

bool NextRun::keep(const QString &record, QChar delimiter, bool withGrid)
{
    constexpr int MostRecords = 4 * Limits::Cars + Limits::Classes;
    FieldReader fields(record, delimiter);
    const QStringView name = fields.next();
    const bool isEntry = name == u"$A" || name == u"$COMP" || name == u"$C" || name == u"$E";
    const bool isResult = withGrid && (name == u"$G" || name == u"$H");
    if (!isEntry && !isResult && name != u"$T")
        return false; // most of the feed
    QString subject = name.toString();
    if (isResult)
        fields.next();
    if (isEntry || isResult)
        subject.append(u' ').append(fields.next());
    if (qint32 laps = 0; isResult && fields.nextInteger(laps) && laps != 0)
        return false; // of the run that is over
    m_records.removeIf([&](const Record &kept) { return kept.subject == subject; });
    if (m_records.size() < MostRecords)
        m_records.append({subject, record});
    return true;
}

void NextRun::completeFrom(const NextRun &former)
{
    const auto isCar = [](const Record &record) {
        return record.subject.startsWith(u"$A ") || record.subject.startsWith(u"$COMP ");
    };
    if (std::ranges::none_of(m_records, isCar))
        m_records = former.m_records + m_records;
}

bool NextRun::hasResultOf(const QString &car) const
{
    return std::ranges::any_of(
        m_records, [&](const Record &record) { return record.subject == u"$G "_qs + car; });
}

QStringList NextRun::take()
{
    QStringList texts;
    for (const Record &record : std::exchange(m_records, {}))
        texts += record.text;
    return texts;
}
