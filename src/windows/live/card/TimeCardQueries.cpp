/*
 * Turns what the user asks for into the cars, the query or the pair of laps that a card shows.
 * Filters are queries, too: filterBy() and TopLapsFilter() write the text and setCustomQuery()
 * lets the user change it. That just notes the wanted text; the card's refresh calls runQuery()
 * once the table is complete, and showResult() puts the rows into the grid or goes back to the
 * former query. endQuery() returns the card to its table and comes before a comparison.
 */
#include "TimeCard.h"

#include "Dialogs.h"
#include "Guarded.h"
#include "Laps.h"
#include "Numbers.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "ShownWork.h"
#include "TextLiterals.h"
#include "TimeText.h"

#include <QCoreApplication>
#include <QRegularExpression>

// What the user asks of a time card: other cars, filters, queries, a comparison

namespace {

QString askToCompare(const QString &prompt, const QString &proposed = {})
{
    return dialogs().inputBox(u"Compare 2 Cars"_qs, prompt, proposed);
}

// Relies on refuse() not returning: car is used right after the test for null.
QString withLaps(const QString &typed)
{
    const QString number = typed.trimmed();
    const TCompetitorInfo *car = shownCar(number);
    if (!car)
        dialogs().refuse(u"Could not find Car "_qs + number);
    if (car->LapList.isEmpty())
        dialogs().refuse(u"Car %1 has no lap data."_qs.arg(number));
    return number;
}

// Ends in a comma, so that the next number can be typed at once: 5 and 7 give "5,7,".
QString withCommas(const QStringList &cars)
{
    return cars.isEmpty() ? QString() : cars.join(u',') + u',';
}

// Compares names in their order, so the same fields in another order count as different.
bool hasSameFields(const RecordSet &one, const RecordSet &other)
{
    return std::ranges::equal(one.columns(), other.columns(), {}, &RecordColumn::name,
                              &RecordColumn::name);
}

/// That of a sub-query doesn't count.
bool hasOwnOrder(const QString &sql)
{
    // An ORDER BY doesn't count if a closing bracket follows with no opening one between, as in
    // "(SELECT Lap ... ORDER BY LapTime)". "ORDER BY coalesce(Lap,0)" counts, since its own
    // bracket opens first.
    static const QRegularExpression order(uR"(\bORDER\s+BY\b(?![^(]*\)))"_qs,
                                          QRegularExpression::CaseInsensitiveOption);
    return sql.contains(order);
}

/// Outside races. Some feeds count the way out of the pits as a lap, which can be the shortest.
bool beganInPits(const TCompetitorInfo &car)
{
    const TLapTimes &first = lapOrNone(car, 1);
    return HasTime(first.LapTime) && !IsStruck(first)
        && !isWholeLap(first.LapTime, car.BestLapTime);
}

} // namespace

// The process and the Tag keep cards and running programs apart: process 4120 with Tag 2 gives
// TimeCard_4120_2.
QString TfrmTimeCard::tableName() const
{
    return u"TimeCard_%1_%2"_qs.arg(QCoreApplication::applicationPid()).arg(Tag);
}

void TfrmTimeCard::UpdateCarList()
{
    QString cars = withCommas(CarList);
    if (!dialogs().inputQuery(u"Time Card"_qs, u"Cars to display"_qs, cars))
        return;
    CarList.clear();
    // Must be reset here, as RefreshTimeCard() can set this check but doesn't clear it. An emptied
    // box thus shows all cars.
    mnuShowAll.setChecked(false);
    RefreshTimeCard(cars);
}

ComparedLaps askForComparedLaps(const QStringList &proposed)
{
    // "12,34,1:02:30" answers everything at once; "12," leads to questions for the second car and
    // the time.
    const QString answer =
        askToCompare(u"Car 1[,Car 2[,ElapsedTime]]:"_qs, withCommas(proposed.mid(0, 2)));
    const QString first = withLaps(answer.section(u',', 0, 0));
    QString second = answer.section(u',', 1, 1).trimmed();
    if (second.isEmpty())
        second = askToCompare(u"Car 2:"_qs);
    second = withLaps(second);
    QString time = answer.section(u',', 2).trimmed();
    if (time.isEmpty())
        time = askToCompare(u"ElapsedTime ([h:]mm:ss, empty: the last laps):"_qs).trimmed();
    // An empty time passes and stands for the last laps; other text needs at least one digit.
    if (!time.isEmpty() && std::ranges::none_of(time, [](QChar c) { return c.isDigit(); }))
        dialogs().refuse(u"Could not calculate ElapsedTime:"_qs + time);
    return {first, second, TimeTextToSeconds(time)};
}

void TfrmTimeCard::Compare2Laps(const ComparedLaps &laps)
{
    const TCompetitorInfo *one = shownCar(laps.first), *other = shownCar(laps.second);
    if (!one || !other) // the feed ran on
        return;
    // The steps depend on this order. The query must go for the table to be shown, and
    // refreshRows() drops an old filter. All rows have to be there before showBetween() picks
    // among them, and updateRows() would remove its filter if it came later.
    endQuery();
    CarList.clear();
    mnuShowAll.setChecked(false);
    RefreshTimeCard(laps.first + u',' + laps.second);
    const qint64 elapsed = roundToInt(laps.seconds * unitsPerSecond());
    updateRows(QDeadlineTimer::Forever);
    CardTable.showBetween(endOfLapAt(*one, elapsed), endOfLapAt(*other, elapsed));
    refresh();
}

void TfrmTimeCard::TopLapsFilter()
{
    const QString answer =
        dialogs().inputBox(u"Top Laps Filter"_qs, u"Enter Number of Fast Laps to Include"_qs, {});
    int laps = 0;
    if (!toInteger(answer.trimmed(), laps) || laps < 0)
        return dialogs().message(u"Invalid Number of Laps %1. Please try again."_qs.arg(answer));
    // One car that began so is enough to leave out lap 1 of all cars.
    const bool skipsFirst =
        !isRace(ShownSession()) && std::ranges::any_of(DisplayCompetitors(), beganInPits);
    // T1 is the name that filterBy() gives the outer table. The sub-query is tied to its car, so 3
    // means the three fastest laps of each car, not of the whole field.
    filterBy(u"Lap IN (SELECT TOP %1 Lap FROM %2 T2 WHERE T1.Car=T2.Car AND LapTime>0 "
             "AND Lap>=%3 AND Status<>'I' ORDER BY LapTime)"_qs.arg(
                 QString::number(laps), tableName(), QString::number(skipsFirst ? 2 : 1)));
}

void TfrmTimeCard::filterBy(const QString &condition)
{
    setCustomQuery(u"SELECT * FROM %1 T1 WHERE %2"_qs.arg(tableName(), condition));
}

void TfrmTimeCard::setCustomQuery(const QString &proposed)
{
    m_sql = dialogs()
                .inputBox(u"Custom Query (%1)"_qs.arg(tableName()),
                          u"Enter Query String, clear to disable Custom Query"_qs,
                          proposed.isEmpty() ? u"SELECT * FROM "_qs + tableName() : proposed)
                .trimmed();
    if (m_sql.isEmpty()) {
        endQuery();
    } else {
        // Stopped, so that the next fillGrid() finds no query running and starts this one. The
        // former result stays in the grid until then.
        m_query.stop();
        m_wantedSql = m_sql;
        m_resultIsOld = true;
    }
    refresh();
}

void TfrmTimeCard::runQuery()
{
    // Reset before the run: laps that come during it set the mark again and lead to another run.
    m_resultIsOld = false;
    m_query.run(m_wantedSql, CardTable.records, tableName(),
                [this](const CardQuery::Result &result) { showResult(result); });
}

void TfrmTimeCard::showResult(const CardQuery::Result &result)
{
    if (isWorkedOn(*this)) { // with the former result, which stays until then
        m_resultIsOld = true;
        return;
    }
    const bool isRepeated = m_wantedSql == m_resultSql;
    // If a new query fails, the one whose rows are shown is wanted again. If that one fails
    // itself, nothing is wanted any more, so it isn't tried with each lap.
    if (!result.rows) { // the error is told once, and what was shown goes on following the laps
        m_wantedSql = isRepeated ? QString() : m_resultSql;
        m_resultIsOld = true;
        refresh();
        return dialogs().message(result.error);
    }
    // Keeps the old rows alive, as the grid still points to them until showRows().
    const std::shared_ptr<RecordSet> former = std::exchange(m_result, result.rows);
    m_resultSql = m_wantedSql;
    const bool keepsColumns = hasSameFields(*dbgResults.records(), *m_result);
    // A repeated query keeps the order the user gave its rows. A new one without an ORDER BY takes
    // that of the table if the fields are the same; otherwise its rows stay as delivered.
    if (isRepeated && keepsColumns)
        m_result->setOrder(former->order());
    else if (!hasOwnOrder(m_resultSql) && hasSameFields(CardTable.records, *m_result))
        m_result->setOrder(CardTable.records.order());
    showRows(*m_result);
    if (!isRepeated && m_result->order().isEmpty())
        dbgResults.setTopRow(1);
    if (!keepsColumns)
        resetColumns();
    mnuCustomQuery.setChecked(true);
    refresh();
}

// Also cancels a query that has shown nothing yet. m_sql stays, so the dialog can propose it
// again.
void TfrmTimeCard::endQuery()
{
    finishWorkOn(*this);
    m_query.stop();
    m_wantedSql.clear();
    m_resultSql.clear();
    mnuCustomQuery.setChecked(false);
    // Held until the grid is back on the table and the fields are compared; the layout is loaded
    // if they differ.
    const std::shared_ptr<RecordSet> former = std::exchange(m_result, nullptr);
    if (!former)
        return;
    showRows(CardTable.records);
    if (!hasSameFields(*former, CardTable.records))
        loadLayout();
}
