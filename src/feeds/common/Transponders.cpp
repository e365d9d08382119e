#include "Transponders.h"

#include "Model.h"
#include "SessionStore.h"

#include <vector>

namespace {

void moveRows(Table &table, const TCompetitorInfo &car, qint32 transponder)
{
    std::vector<qint64> rows;
    Query found = table.select(u"WHERE Number = ? AND SessionCode = ? AND TransponderID = ?"_qs,
                               {car.Number, SessionRecord.SessionCode, car.TransponderID});
    while (found.next())
        rows.push_back(found.integer("IDX"));
    for (const qint64 row : rows)
        table.update(row, {{"TransponderID", transponder}});
}

} // namespace

void setTransponder(TCompetitorInfo &car, qint32 transponder)
{
    if (car.TransponderID == transponder)
        return;
    for (Table *table : {&CompetitorsTable, &SessionTable, &SessionLogTable, &SectionLogTable,
                         &LineCrossingLogTable, &StintsTable})
        if (isWritten(*table))
            moveRows(*table, car, transponder);
    for (TStint &stint : car.StintList)
        stint.TransponderID = transponder;
    car.TransponderID = transponder;
}
