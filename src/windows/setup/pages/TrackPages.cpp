#include "Pages.h"

#include "CarTracker.h"
#include "Dialogs.h"
#include "DisplaySettings.h"
#include "Model.h"
#include "ModelSettings.h"
#include "Numbers.h"
#include "ShownTimes.h"
#include "Track.h"
#include "TrackDistances.h"
#include "TrackEditing.h"

#include <QFileInfo>

namespace {

const QString NoTrack = u"The track comes with the feed, or with a map."_qs;
constexpr double MetresPerFoot = 0.3048;

double metresPerUnit()
{
    return SessionRecord.MetricUnits ? 1 : MetresPerFoot;
}

QString withUnit(const QString &title)
{
    return title + (SessionRecord.MetricUnits ? u" (m)"_qs : u" (ft)"_qs);
}

QString distanceText(double metres)
{
    return metres < 0 ? QString() : fixedText(metres / metresPerUnit(), 9, 1);
}

/// With an empty one for "none".
template <class Part>
QStringList namesOf(const DynArray<Part> &parts)
{
    QStringList names{QString()};
    for (const Part &part : parts)
        if (!part.Name.isEmpty())
            names += part.Name;
    return names;
}
QStringList sectionNames()
{
    return namesOf(TrackRecord.Sections);
}
QStringList lineNames()
{
    return namesOf(TrackRecord.TimeLines);
}

bool hasMap()
{
    return QFileInfo(TrackMapFile).isFile();
}

QString mapName()
{
    return hasMap() ? QFileInfo(TrackMapFile).fileName() : u"None"_qs;
}

void addNames(SetupPage &page)
{
    const auto section = [&page](QStringView label, QString &name) {
        page.pick(label, variable(name, trackEdited), sectionNames);
    };
    const auto line = [&page](QStringView label, QString &name) {
        page.pick(label, variable(name, trackEdited), lineNames);
    };
    page.group(u"Pit Lane");
    section(u"Pit Section", PitSectionName);
    section(u"In-Lap Section", TrackRecord.InLapSection);
    section(u"Out-Lap Section", TrackRecord.OutLapSection);
    line(u"Blend Line", BlendLine);
    line(u"Joins Track At", BlendTrackLine);
    line(u"Stints Start At", StintStartLine);
    line(u"Stints End At", StintEndLine);
}

void addNewSection(SetupPage &page)
{
    struct Draft
    {
        QString name, start, end;
    };
    const auto draft = std::make_shared<Draft>(); // lives with the button
    page.group(u"New Section");
    page.wideEdit(u"Name", anyText(variable(draft->name))).named("edtSectionName");
    page.pick(u"From Line", variable(draft->start), lineNames);
    page.pick(u"To Line", variable(draft->end), lineNames);
    page.button(u"Add Section", [&page, draft] {
        page.commitTyping();
        if (const Outcome added = addSection(draft->name, draft->start, draft->end); !added)
            return dialogs().message(added.reason);
        *draft = {};
    });
}

void addSections(SetupPage &page)
{
    const auto titles = [] {
        return u"Section|Alias|From|To|Type"_qs.split(u'|') << withUnit(u"Length"_qs);
    };
    const auto rows = [] {
        BoundTable::Rows texts;
        for (const TSectionData &section : TrackRecord.Sections)
            if (!section.Name.isEmpty())
                texts.push_back({section.Name, section.Alias, section.StartLine, section.EndLine,
                                 section.SectionType,
                                 distanceText(section.Length * MetresPerMile)});
        return texts;
    };
    const auto set = [](const QString &section, int, const QString &alias) {
        return setAlias(section, alias);
    };
    page.group(u"Sections");
    page.note(u"Double-click an alias to change it.");
    BoundTable &table = page.table({titles, rows, NoTrack, {1}, set});
    table.named("sgdSections");
    page.button(u"Delete Section", [&table] { deleteSection(table.currentKey()); })
        .hint(u"One that you have added.")
        .enabledIf([&table] { return canDeleteSection(table.currentKey()); });
    page.button(u"Regenerate SectionTimes", regenerateSectionTimes)
        .hint(u"Works out every section time anew from the cars' line crossings.");
}

void addTimeLines(SetupPage &page)
{
    const auto titles = [] {
        return QStringList{u"Line"_qs, withUnit(u"Distance"_qs), u"In the Pit Lane, Beside"_qs};
    };
    const auto rows = [] {
        BoundTable::Rows texts;
        for (const TTimeLine &line : TrackRecord.TimeLines)
            texts.push_back({line.Name, distanceText(line.Distance),
                             line.IsPitLine ? line.TrackLine : QString()});
        return texts;
    };
    const auto set = [](const QString &line, int, const QString &text) {
        double distance = 0;
        return userNumber(text, distance) && moveTimeLine(line, distance * metresPerUnit());
    };
    page.group(u"Time Lines");
    page.note(u"A changed distance is applied to the sections at that line.");
    page.table({titles, rows, NoTrack, {1}, set}).named("sgdTimeLines");
    page.button(u"Open Line Audit", [] { openWindow(*windowFor(u"frmTimeLineAudit"_qs)); })
        .hint(u"Shows every crossing that the feed tells of a line.");
}

} // namespace

TypedValue trackLength()
{
    const auto get = [] {
        const double told = SessionRecord.TrackLength;
        return inShownUnits(told > 0 ? told : TrackRecord.TrackLength, SessionRecord);
    };
    return positiveNumber(
        {get, [](double length) { setTrackLength(length / inShownUnits(1, SessionRecord)); }}, 3);
}

void buildTrackEditorPage(SetupPage &page, SetupHost &)
{
    page.column(2);
    page.group(u"Track");
    page.text(u"Name", [] { return TrackRecord.TrackName; });
    page.edit(u"Length", trackLength(), byUnits(u"Km", u"Miles")).named("edtTrackLength");
    page.text({}, [] {
        return hasMap() ? u"Kept in "_qs + QFileInfo(TrackDefinitionFile()).fileName()
                        : u"Without a map, changes are not kept."_qs;
    });
    page.button(u"Save Configuration", saveTrackConfiguration).enabledIf(hasMap);
    addNames(page);
    addNewSection(page);

    page.column(3);
    addSections(page);
    addTimeLines(page);
}

void buildTrackMapPage(SetupPage &page, SetupHost &)
{
    auto &map = listedWindow<TfrmCarTracker>(u"frmCarTracker");
    MapMenu &menu = map.menu;
    MapLook &look = map.look;
    const auto update = [&map] { map.UpdateMenuItems(); };
    page.group(u"Map");
    page.text(u"File", mapName);
    page.button(menu.mnuLoadMap);
    page.button(menu.mnuUnstickCars);
    page.checks({&menu.mnuCircleTrack, &menu.mnuCounterClockwise, &menu.mnuTrackFlag});
    page.edit(u"Track Width", wholeNumber(variable(look.TrackWidth, update), 1, 100));
    const auto setInterval = [&map] { map.applyRefreshInterval(); };
    page.edit(u"Refresh Interval",
              wholeNumber(variable(look.RefreshInterval, setInterval), 10, 10'000), u"ms");
    page.edit(u"Caution Speed", positiveNumber(variable(CautionSpeed), 1), u"mph");
    page.group(u"Labels");
    page.checks({&menu.mnuSectionLabels, &menu.mnuTimeLineLabels, &menu.mnuShowCustomLabels});
    page.font(
        u"Map Font", [&look] { return look.MapFont.font; }, [&menu] { menu.mnuMapFont.click(); });
    page.font(
        u"Car Font", [&look] { return look.CarFont.font; },
        [&menu] { menu.mnuSetCarFont.click(); });

    page.column();
    page.group(u"Cars");
    page.checks({&menu.mnuHighlightTeamCar, &menu.mnuFlashTeamCar, &menu.mnuHighlightTeamCars,
                 &menu.mnuHighlightLeaders, &menu.mnuHighlightSlowCars, &menu.mnuUseClassColor,
                 &menu.mnuDisplayPostPitCar, &menu.mnuHidePitCars});
    page.group(u"Colors");
    const std::pair<QStringView, Color &> colors[] = {
        {u"Track", look.TrackColor},      {u"Pit Lane", ColorInPits},
        {u"Background", look.BGColor},    {u"Labels", look.LabelColor},
        {u"Team Car", look.TeamCarColor}, {u"Leader", look.LeaderColor},
        {u"Slow Car", look.SlowColor}};
    for (const auto &[label, color] : colors)
        page.color(label, variable(color, redrawAllMaps));
}
