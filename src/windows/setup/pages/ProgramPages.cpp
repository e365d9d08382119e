#include "Pages.h"

#include "Dialogs.h"
#include "DisplaySettings.h"
#include "Form.h"
#include "LiveSections.h"
#include "Model.h"
#include "ModelSettings.h"
#include "ReportTable.h"
#include "ResultsGrid.h"
#include "SessionFlags.h"
#include "Shell.h"
#include "StringGrid.h"

#include <QRegularExpression>

namespace {

using Connection = SetupHost::Connection;

bool isAddress(const QString &text)
{
    static const QRegularExpression nameOrIp(
        uR"(\A([\w.-]+|[\da-fA-F.]*(:[\da-fA-F.]*){2,})\z)"_qs);
    return nameOrIp.match(text).hasMatch();
}

QString connectionText(Connection state)
{
    return state == Connection::Connected ? u"Connected"_qs
        : state == Connection::Trying     ? u"No answer yet, trying again..."_qs
                                          : u"Not connected"_qs;
}

void addServer(SetupPage &page, SetupHost &host)
{
    const TypedValue address{[&host] { return host.server().address; },
                             [&host](const QString &text) {
                                 if (isAddress(text))
                                     host.setServer({text, host.server().port});
                                 return isAddress(text);
                             }};
    const Value<int> port{[&host] { return host.server().port.toInt(); },
                          [&host](int number) {
                              host.setServer({host.server().address, QString::number(number)});
                          }};
    const auto isOff = [&host] { return host.connection() == Connection::Off; };

    page.group(u"Timing and Scoring Server");
    page.note(u"Where the track's timing feed comes from. The timekeepers know address and port.");
    page.wideEdit(u"Address", address).named("edtAddress");
    page.edit(u"Port", wholeNumber(port, 1, 65535)).named("edtPort");
    page.text(u"Status", [&host] { return connectionText(host.connection()); });
    page.button([isOff] { return isOff() ? u"Connect"_qs : u"Disconnect"_qs; },
                [&host, isOff] { host.setConnected(isOff()); })
        .named("btnConnect");
}

QString teamCarText()
{
    const TCompetitorInfo &car = TeamCarRecord();
    if (TeamCarList.isEmpty())
        return u"None chosen"_qs;
    if (car.Number.isEmpty())
        return u"#%1 is not in the session yet"_qs.arg(TeamCarList.section(u',', 0, 0));
    return u"#%1 %2 %3"_qs.arg(car.Number, car.FirstName, car.LastName);
}

void addTeam(SetupPage &page)
{
    page.group(u"Team");
    page.note(u"Your car numbers, such as 24 or 24,7. Gaps, fuel and pit windows are about the "
              "first one; the others are highlighted.");
    page.wideEdit(u"Team Car(s)", anyText(variable(TeamCarList, [] { shell().setTeamCar(); })))
        .named("edtTeamCars");
    page.text(u"Our car", teamCarText);
}

void addColor(SetupPage &page, QStringView label, Color &color)
{
    page.color(label, variable(color, applyOptions));
}

void addFonts(SetupPage &page, const SetupHost::Parts &parts)
{
    page.group(u"Fonts");
    page.font(
        u"Results", [parts] { return parts.results.sgdSessionResults->font(); },
        [parts] { parts.results.mnuFont.click(); });
    page.font(
        u"Live Sections", [parts] { return parts.sections.sgdLiveSections->font(); },
        [parts] { parts.sections.mnuSetLiveSectionFont.click(); });
    const auto SetAnnouncementFont = [parts] {
        if (const std::optional<QFont> font = dialogs().font(parts.announcements.font()))
            parts.announcements.setFont(*font);
    };
    page.font(
        u"Announcements", [parts] { return parts.announcements.font(); }, SetAnnouncementFont);
    page.button(mainItem(u"mnuResetFonts"), u"One Font for All Windows");
}

void addColumns(SetupPage &page, ResultsGrid &results)
{
    TStringGrid &grid = *results.sgdSessionResults;
    const auto rows = [&grid] {
        BoundTable::Rows columns;
        for (const QString &title : grid.rowTexts(0))
            columns.push_back({QString::number(columns.size() + 1), title});
        return columns;
    };
    page.group(u"Columns");
    page.note(u"From left to right. Choose one to give it another field.");
    BoundTable &table = page.table({[] {
                                        return QStringList{u"Column"_qs, u"Field"_qs};
                                    },
                                    rows,
                                    {}});
    table.named("lstColumns");
    QObject::connect(
        &table, &QTableWidget::itemSelectionChanged, &page, [&page] { page.follow(); },
        Qt::QueuedConnection);
    const auto chosen = [&table] { return table.currentKey().toInt() - 1; };
    const auto hasChosen = [chosen] { return chosen() >= 0; };
    const Value<QString> field{
        [&grid, chosen] { return grid.rowTexts(0).value(chosen()); },
        [&results, chosen](const QString &code) { results.changeResultsField(chosen(), code); }};
    const auto codes = [] {
        QStringList names = ResultsGrid::fieldCodes();
        names.removeAll(QString());
        names.sort(Qt::CaseInsensitive);
        return names;
    };
    page.pick(u"Field", field, codes).named("cbxField").enabledIf(hasChosen);
    page.button(u"Insert Column", [&page, &results, &table, chosen] {
        const int column = results.InsertColumn(chosen());
        page.follow();
        table.selectRow(column);
    });
    page.button(u"Delete Column", [&results, chosen] { results.DeleteColumn(chosen()); })
        .enabledIf(hasChosen);
}

} // namespace

void buildGeneralPage(SetupPage &page, SetupHost &host)
{
    addServer(page, host);
    addTeam(page);
    page.group(u"Folders");
    page.note(u"For the files that are begun from now on.");
    page.wideEdit(u"Feed logs", folder(LogFolder)).named("edtLogPath");
    page.wideEdit(u"Databases", folder(DatabaseFolder)).named("edtDatabasePath");
}

void buildOptionsPage(SetupPage &page, SetupHost &host)
{
    const auto digits = [](qint32 &count) {
        return wholeNumber(variable(count, applyOptions), 0, 6);
    };
    page.group(u"Times and Units");
    page.check(mainItem(u"mnuShowMinutes"), u"Times with minutes (m:ss.nnn)");
    mainChecks(page,
               {u"mnuMetric", u"mnuDeltaPercentage", u"mnuSectionRankByPercent",
                u"mnuUseAlternateSectionNames", u"mnuUseSystemClock"});
    page.group(u"Decimals");
    page.edit(u"Results", digits(TimeDecimals));
    page.edit(u"Live Sections", digits(LiveSectionsDigits));
    page.edit(u"Pit Stops", digits(PitStopsDigits));
    page.edit(u"Reports", digits(ReportsDigits))
        .named("edtReportsDigits")
        .hint(u"Precision to display in Reports");
    page.group(u"Cars");
    mainChecks(page, {u"mnuExcludeOtherClasses", u"mnuHideInactive", u"mnuTowFilter"});

    page.column();
    page.group(u"Race Length");
    page.radios({&mainItem(u"mnuTimeDistanceRace"), &mainItem(u"mnuDistanceRace"),
                 &mainItem(u"mnuTimedRace")});
    page.group(u"Laps To Go");
    mainChecks(page, {u"mnuUseIndividualMaxLaps"});
    const Value<Milliseconds> average{
        [] { return durationOf(inSeconds(double(TeamCarRecord().CustomAverageLapTime))); },
        [&host](Milliseconds time) { host.setAverageLaptime(inSeconds(time)); }};
    page.edit(u"Our Average Laptime", duration(average)).named("edtAverageLaptime").enabledIf([] {
        return !TeamCarRecord().Number.isEmpty();
    });
    page.note(u"Seconds or m:ss.nnn. With 0 the car's last green laps count.");
    page.group(u"Session");
    const Value<QString> filter{[] { return SessionFilter; },
                                [&host](const QString &codes) { host.SetSessionCode(codes); }};
    page.edit(u"Session Filter", anyText(filter)).named("edtSessionCode");
    page.note(u"Only TimeGear data of this session code is processed. Empty: all.");
    mainChecks(page, {u"mnuResetFlagTimesonFirstFlag", u"mnuAutoSaveCSV"});
}

void buildColorsPage(SetupPage &page, SetupHost &host)
{
    const SetupHost::Parts parts = host.parts();
    page.group(u"Cars and Times");
    addColor(page, u"Team Car", TeamCarColor);
    addColor(page, u"Other Team Cars", HighlightColor);
    addColor(page, u"Team Car Must Pit", FlashColor);
    addColor(page, u"Session Best", ColorSessionBest);
    addColor(page, u"Personal Best", ColorPersonalBest);
    addColor(page, u"Lapped Car", ColorLappedCar);
    addColor(page, u"In the Pit", ColorInPits);
    page.group(u"Windows");
    page.color(u"Background",
               {[] { return shell().mainForm()->color(); },
                [](Color color) {
                    shell().mainForm()->setColor(color);
                    applyOptions();
                }});
    addColor(page, u"Titles", ColorTitle);
    addColor(page, u"Shaded Rows", ColorShaded);
    addColor(page, u"New Announcement", parts.AnnouncementColor);

    page.column();
    page.group(u"Look");
    mainChecks(page, {u"mnuDarkTheme", u"mnuCarColorRows", u"mnuGridborders", u"mnuShadeRows"});
    page.edit(u"Rows To Shade", wholeNumber(variable(RowsToShade, applyOptions), 1, 99));
    addFonts(page, parts);
}

void buildResultsPage(SetupPage &page, SetupHost &host)
{
    ResultsGrid &results = host.parts().results;
    addColumns(page, results);

    page.column();
    page.group(u"Results");
    page.checks({&results.mnuFullName, &results.mnuResultsShowAsSpeed, &results.mnuHeatMap,
                 &results.mnuFlipwithTrackMap});
    mainChecks(page, {u"mnuHideAnnouncements"});
    page.group(u"Best Splits");
    mainChecks(page,
               {u"mnuHideFastestSplits", u"mnuHideTeamCar", u"mnuHideDeltaRank", u"mnuHideLiveTeam",
                u"mnuvsOptimal", u"mnuvsP1Optimal"});
}
