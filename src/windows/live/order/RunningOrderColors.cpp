#include "RunningOrderCells.h"

#include "DisplaySettings.h"
#include "Flags.h"
#include "NamedColors.h"
#include "RowColors.h"
#include "ShownCars.h"
#include "Theme.h"
#include "Vocabulary.h"

using enum OrderColumn;

namespace {

constexpr Color Unset = CellLook::Unset;

bool hasMarks(OrderColumn column)
{
    return column == Number || column == Line || column == Elapsed || column == Gap
        || column == Position;
}

/// Gives the cell the colours of its marks. True when one of them tells of the pit lane.
bool takeMarks(QStringView marks, CellLook &look)
{
    static constexpr struct
    {
        QStringView mark;
        Color background, text;
    } colors[] = {{u"R", Red, White},    {u"Y", Yellow, Unset}, {u"U", Aqua, Unset},
                  {u"G", Lime, Unset},   {u"*P", Red, White},   {u"*", Unset, Red},
                  {u"O", Fuchsia, Unset}};
    for (const auto &[mark, background, text] : colors) {
        if (!marks.startsWith(mark))
            continue;
        marks = marks.mid(1);
        if (background != Unset)
            look.background = background;
        if (text != Unset)
            look.text = text;
    }
    return marks.startsWith(u'P');
}

/// A caution colours all rows, which would blind at night and hide our own.
Color cautionColor()
{
    return theme() == Theme::Dark ? themeColors().yellowFlag : Yellow;
}

Color sincePitColor(const TCompetitorInfo &car, int laps)
{
    if (!ClassList.has(car.ClassIndex))
        return Unset;
    const int threshold = ClassList[car.ClassIndex].LSPThreshold;
    return threshold == 0 ? White : laps > threshold ? Red : Lime;
}

} // namespace

OrderRowPainter::OrderRowPainter(const TRunningOrderDetail &car, int row,
                                 const OrderLookOptions &options)
    : m_classColor(classColor(car.ClassName)), m_isSafetyCar(isSafetyCar(car.Number, car.ClassName))
{
    const TCompetitorInfo &ours = TeamCarRecord();
    m_isOurs = car.Number == ours.Number;
    const bool isOurClass = car.ClassName == ours.ClassName;
    m_isShaded = options.shadedRows && !m_isOurs && isShadedRow(row);
    m_look.alignment = Qt::AlignRight;
    m_look.bold = m_isOurs; // the colour of a class leader hides the team's
    m_look.background = isFlag(car.TrackStatus, u"Y") ? cautionColor() : options.window;
    if (m_isOurs)
        m_look.background = TeamCarColor;
    else if (options.teamCars && isTeamCar(car.Number))
        m_look.background = HighlightColor;
    if (car.ClassPosition == 1 && (!options.teamClassLeaderOnly || car.Position == 1 || isOurClass))
        m_leaderColor = m_classColor == Unset && !m_isOurs ? Aqua : m_classColor;

    const TSessionInfo &session = ShownSession();
    const TCompetitorInfo *record = isRace(session) ? shownCar(car.Number) : nullptr;
    if (record && options.leadLap && record->ClassLapsDown == 0
        && (!options.leadLapCautionOnly || isFlag(session.TrackStatus, u"Y"))
        && (!options.leadLapTeamClassOnly || isOurClass))
        m_leadLapColor = Lime;
    if (record && options.lapsSincePit && car.LapsSincePit)
        m_sincePitColor = sincePitColor(*record, *car.LapsSincePit);
}

/// From the strongest claim to the weakest, which is the colour of the row or of a mark.
Color OrderRowPainter::backgroundOf(OrderColumn column, Color marked) const
{
    if (m_isSafetyCar)
        return Red;
    if (column == LapsSincePit && m_sincePitColor != Unset)
        return m_sincePitColor;
    if ((column == ClassPosition || column == Class || column == Number) && m_classColor != Unset)
        return m_classColor;
    const bool tellsOurs = m_isOurs && (column == Place || column == Driver);
    if (m_leaderColor != Unset && !tellsOurs)
        return m_leaderColor;
    if ((column == LapsSincePit || column == LapsDown) && m_leadLapColor != Unset)
        marked = m_leadLapColor;
    if (!m_isShaded)
        return marked;
    // A dark cell can't be told from a darker one.
    return marked == Unset ? ColorShaded : DarkenColorByPercent(marked, 25);
}

CellView OrderRowPainter::view(OrderColumn column, const OrderCell &cell) const
{
    const bool isToUs = column == GapToUs || column == BehindUs;
    CellView view{hasMarks(column) || isToUs ? cell.value : cell.text(), m_look};
    CellLook &look = view.look;
    const bool isInPit = hasMarks(column) && takeMarks(cell.marks, look);
    if (const qsizetype at = column == Class ? view.text.indexOf(u"LM") : -1; at >= 0)
        view.text.remove(at, 2);

    look.background = backgroundOf(column, look.background);
    if (m_isSafetyCar)
        look.text = Yellow;
    if (isToUs && !cell.marks.isEmpty()) {
        look.background = cell.marks == u"+" ? Lime : Red;
        look.frame = ContrastingTextColor(look.background, Black); // the whole row may be as red
        look.frameWidth = 2;
    }
    if (isInPit) {
        look.background = look.frame = Blue;
        look.frameWidth = 2;
    }
    if (look.text != Unset)
        look.text = readableText(look);
    return view;
}
