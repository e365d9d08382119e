#include "RunningOrder.h"

#include "ClassRanks.h"
#include "Derived.h"
#include "Dialogs.h"
#include "LineBlocks.h"
#include "Registry.h"
#include "ShownCars.h"
#include "ShownTimes.h"
#include "StringGrid.h"
#include "TextLiterals.h"
#include "TimeText.h"

// The running order under a caution: frozen orders, and the views of one time line

namespace {

constexpr int MillisecondsPerLook = 1000; ///< at a line whose crossings are still coming

} // namespace

QString TfrmRunningOrder::captionTime(qint64 time)
{
    return FormatSeconds(double(time) / unitsPerSecond(), true, 4);
}

void TfrmRunningOrder::setFloatingCaption(const QString &caption)
{
    if (!isDocked())
        m_caption = caption;
}

void TfrmRunningOrder::FreezeField()
{
    m_freeze = m_lineView = {};
    FrozenOrder.clear();
    NoteLapsDownAtCaution();
    refreshSoon();
}

void TfrmRunningOrder::ClearFreeze()
{
    m_freeze = m_lineView = {};
    tmrUpdate.setInterval(0);
    m_caption = withOptions();
    m_tint = CellLook::Unset;
    refresh();
}

void TfrmRunningOrder::FreezeAtTimeline(int lap, int line)
{
    m_freeze = {lap, line};
    const TLineCrossings *at = m_freeze.crossings();
    if (!at) {
        m_freeze = {};
        return;
    }
    for (MenuItem *view : {&mnuRestart, &mnuStartGrid, &mnuBlendLine})
        view->setChecked(false);
    m_lineView = {};
    FrozenOrder = orderAtLine(*at, LineView::Freeze, orderOptions());
    const QString onLap =
        at->Crossings.isEmpty() ? QString() : u"Lap %1 "_qs.arg(FrozenOrder.value(1).Laps + 1);
    setFloatingCaption(u"Freeze @ %1Line:%2 at: %3"_qs.arg(
        onLap, at->TimeLine.text(), FormatSeconds(ShownSession().ElapsedSeconds, true, 4)));
    if (tmrUpdate.interval() == 0)
        tmrUpdate.setInterval(MillisecondsPerLook);
}

void TfrmRunningOrder::followFreeze()
{
    FreezeAtTimeline(m_freeze.lap, m_freeze.line);
}

// Line views

/// False before the session has begun, and until the crossings so far are read.
bool TfrmRunningOrder::beginLineView()
{
    if (tmrUpdate.interval() == 0)
        tmrUpdate.setInterval(MillisecondsPerLook);
    const bool hasBegun = ShownSession().ElapsedSeconds > 0;
    if (!hasBegun)
        m_lineView = {};
    const bool hasMore = hasBegun && LineBlocks::ofSession().ReadLineCrossings();
    if (hasMore)
        refreshSoon();
    return hasBegun && !hasMore;
}

void TfrmRunningOrder::BuildStartGridOrder()
{
    if (!mnuStartGrid.isChecked() || !beginLineView())
        return;
    const int startLine = TrackRecord.StartLineIndex;
    if (m_lineView.lap < 0)
        m_lineView = {findStartLap(startLine), startLine};
    const TLineCrossings *at = m_lineView.crossings();
    if (!at)
        return;
    DisplayList = orderAtLine(*at, LineView::StartGrid, orderOptions(), FrozenOrder);
    setFloatingCaption(
        u"Start of Race:%1 at: %2"_qs.arg(at->TimeLine.text(), captionTime(at->LastElapsedTime)));
}

void TfrmRunningOrder::BuildRestartOrder()
{
    if (!mnuRestart.isChecked() || !beginLineView())
        return;
    m_lineView.line = TrackRecord.ControlLineIndex;
    if (m_lineView.lap < 0)
        m_lineView.lap = findRestartLap(m_lineView.line);
    const TLineCrossings *at = m_lineView.crossings();
    if (!at)
        return setFloatingCaption(u"Restart not found"_qs);
    DisplayList = orderAtLine(*at, LineView::Restart, orderOptions(), FrozenOrder);
    QString caption = u"Race Restart:"_qs + at->TimeLine.text();
    if (!at->Crossings.isEmpty())
        caption += u" on Lap %1 at %2"_qs.arg(DisplayList.value(1).Laps)
                       .arg(captionTime(at->Crossings.first().ElapsedTime));
    setFloatingCaption(caption);
}

// The order kept by crossings

void TfrmRunningOrder::AddCrossingToFrozenOrder(const TCompetitorInfo &car)
{
    if (!DisplayList.isEmpty() || IndexOfCar(car.Number, BlendOrder) < 0)
        sendToBack(BlendOrder, car);
}

void TfrmRunningOrder::ApplyBlendLineCrossing(const TCompetitorInfo &car)
{
    if (BlendOrder.isEmpty())
        return;
    if (!blendIn(BlendOrder, car))
        m_caption = u"Could not find prior Car"_qs;
    else if (mnuBlendLine.isChecked())
        m_caption = u"BlendedFreeze at: "_qs + captionTime(car.Location.LastCrossingTime);
    refreshSoon();
}

/// In a column of car numbers; empty elsewhere.
QString TfrmRunningOrder::numberAt(int column, int row) const
{
    const OrderColumn kind = orderColumn(sgdResults.text(column, 0));
    if (kind == OrderColumn::Number)
        return carAt(row);
    const TRunningOrderArray &frozen = mnuBlendLine.isChecked() ? BlendOrder : FrozenOrder;
    return kind == OrderColumn::FrozenNumber ? frozen.value(row - safetyOffset(DisplayList)).Number
                                             : QString();
}

void TfrmRunningOrder::SetLeader()
{
    const bool isOnFrozenCar = sgdResults.text(m_mouseCell.x(), 0) == u"Nr-";
    const QString number =
        dialogs().inputBox(u"Select Leader"_qs, u"Enter Car Number of Leader"_qs,
                           isOnFrozenCar ? numberAt(m_mouseCell.x(), m_mouseCell.y()) : QString());
    turnToLeader(BlendOrder, number.trimmed());
    refresh();
}

void TfrmRunningOrder::hideCar(const QString &number)
{
    if (number.isEmpty()
        || dialogs().ask({.text = u"Hide Car %1?"_qs.arg(number),
                          .offered = {Answer::Yes, Answer::Abort},
                          .proposed = Answer::Abort})
            != Answer::Yes)
        return;
    if (!HiddenCars.contains(number))
        HiddenCars += number;
    removeCar(FrozenOrder, number);
    removeCar(BlendOrder, number);
    changeLiveSession([&] {
        TCompetitorInfo *car = liveCar(number);
        if (!car || !isActive(*car))
            return;
        car->Status = CarStatus::Stalled;
        MarkChanged(Derived::TrackAndPitOrders);
    });
    refresh();
}
