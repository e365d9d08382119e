#include "ClockWindow.h"
#include "Dialogs.h"
#include "FormSettings.h"
#include "Guarded.h"
#include "Model.h"
#include "Numbers.h"
#include "Places.h"
#include "PrimaryMap.h"
#include "SettingsSection.h"
#include "Shell.h"
#include "StartUp.h"
#include "TargetClocks.h"
#include "TextLiterals.h"
#include "WindowFont.h"

#include <QTimer>

// The menu of a clock, and its settings

namespace {

const QString DefaultSection = u"Clock"_qs;
constexpr int FaintestAlpha = 10, Opaque = 255;

} // namespace

void TfrmCustomWindow::buildMenu()
{
    using enum MenuRow::Kind;
    const auto saving = [this](auto command) {
        return MenuHandler([this, command] {
            command();
            saveOwnSettings();
        });
    };
    ppmMenu.build({
        {ITEM(mnuType), u"Type"},
        {ITEM(mnuTitle), u"Title", saving([this] {
             const QString shown = windowTitle(); // it may go on changing behind the question
             const QString title = dialogs().inputBox(u"Title"_qs, u"Title"_qs, shown);
             if (title != shown)
                 m_clock.ownTitle = title == m_clock.caption ? QString() : title;
             refresh();
         })},
        {ITEM(mnuFont), u"Font", saving([this] { SetFont(); })},
        {ITEM(mnuColor), u"Color", saving([this] { SetColor(); })},
        {ITEM(mnuTransparency), u"Transparency", saving([this] { SetTransparency(); })},
        {ITEM(mnuHideBorders), u"Hide Borders\tEsc", Check, [this] { toggleBorders(); }},
        {ITEM(mnuSetDefault), u"Set Default Clock", [this] { SetDefaultClock(); }},
        {ITEM(mnuUnDock), u"UnDock", Hidden, [this] { placeOn(nullptr); }},
        {ITEM(mnuLinktoTrackMap), u"Link to TrackMap", Check, [this] { takeOffset(); }},
        {ITEM(mnuSetAverageLaptime), u"Set Average Laptime", Hidden,
         [] {
             if (MenuItem *item = shell().mainItem(u"mnuOverRideAverageLaptime"_qs))
                 item->click();
         }},
        {ITEM(mnuIncludeTypeLabel), u"Include Type Label", Check | Hidden},
        {ITEM(mnuLabelLocation),
         u"Label Location",
         {{ITEM(mnuLabelTopLeft), u"Top Left", Radio},
          {ITEM(mnuLabelTopRight), u"Top Right", Radio},
          {ITEM(mnuLabelBottomLeft), u"Bottom Left", Radio},
          {ITEM(mnuLabelBottomRight), u"Bottom Right", Radio},
          {ITEM(mnuLabelLeft), u"Left", Radio},
          {ITEM(mnuLabelRight), u"Right", Radio},
          {ITEM(mnuLabelAbove), u"Above", Radio},
          {ITEM(mnuLabelBelow), u"Below", Radio}},
         Hidden},
        {ITEM(mnuColorStages),
         u"Color Stages",
         {{ITEM(mnuSetNumberofStages), u"Set # of Stages",
           saving([this] { SetNumberofStages(m_clock); })}}},
        {ITEM(mnuExit), u"Exit", [this] { hide(); }},
    });
    for (const ClockType &type : clockTypes()) {
        MenuItem &item = mnuType.addCommand(QString::fromUtf16(type.caption),
                                            [this, &type] { SetClockType(type, true); });
        item.name = QString::fromUtf16(type.name);
        item.hint = QString::fromUtf16(type.hint);
        item.radioGroup = 1;
        item.setVisible(!type.is(ClockType::Hidden));
    }
    mnuType.items().front()->setChecked(true);
    menus = {&ppmMenu};
    setPopupMenu(*this, &ppmMenu);
}

/// The former type runs on while the user is asked, and when he cancels.
void TfrmCustomWindow::SetClockType(const ClockType &chosen, bool byUser)
{
    Clock clock = m_clock;
    // A readout that has nothing to tell would keep text and colours of another type.
    clock.text.clear();
    clock.background = clock.BaseColor;
    clock.textColor = clock.BaseTextColor;
    if (byUser) {
        clock.caption = QString::fromUtf16(chosen.caption);
        clock.ownTitle.clear();
    }
    if (chosen.choose)
        chosen.choose(clock, byUser);
    if (byUser && chosen.is(ClockType::NeedsDuration) && SessionRecord.TimeLimitSeconds == 0)
        SetDuration();
    m_clock = std::move(clock);
    mnuType.findByName(QString::fromUtf16(chosen.name))->setChecked(true);
    mnuSetAverageLaptime.setVisible(&chosen == clockType(u"mnuTeamLapsToGo"));
    refresh();
    if (byUser)
        saveOwnSettings();
}

/// The window takes the size that the font needs.
void TfrmCustomWindow::SetFont()
{
    const bool isLines = type().is(ClockType::Lines);
    QFont shown = font();
    if (!isLines)
        shown.setPointSize(std::max(1, m_fittedFont.pixelSize() * 72 / logicalDpiY()));
    const std::optional<QFont> chosen = dialogs().font(shown);
    if (!chosen)
        throw Cancelled();
    setFont(*chosen);
    EnsureBackgroundContrast();
    const QFontMetrics metrics(*chosen);
    const bool isWeather = &type() == clockType(u"mnuWeather") && !m_clock.text.isEmpty();
    if (isLines)
        resize(width(), metrics.height() * std::max(1, SessionRecord.ValuePairs.size()));
    else
        resize(metrics.size(0, isWeather ? m_clock.text : sampleText()) + QSize(10, 0));
    fitFont();
}

void TfrmCustomWindow::EnsureBackgroundContrast()
{
    const bool isThemed =
        m_clock.BaseTextColor == WindowTextColor || m_clock.BaseColor == WindowColor;
    if (!isThemed)
        m_clock.BaseColor = ContrastingTextColor(m_clock.BaseTextColor, m_clock.BaseColor);
}

void TfrmCustomWindow::SetColor()
{
    const std::optional<Color> color = dialogs().color(m_clock.background);
    if (!color)
        throw Cancelled();
    m_clock.background = m_clock.BaseColor = *color;
    if (m_clock.BaseTextColor != WindowTextColor)
        m_clock.BaseTextColor = ContrastingTextColor(*color, m_clock.BaseTextColor);
    m_clock.textColor = m_clock.BaseTextColor;
}

void TfrmCustomWindow::SetTransparency()
{
    const QString answer =
        dialogs().inputBox(u"Transparency"_qs, u"Transparency (0-100%)"_qs,
                           QString::number(roundToInt(m_alpha * 100.0 / Opaque)));
    qint32 percent = 0;
    if (!toInteger(answer.trimmed(), percent))
        return dialogs().message(u"'%1' is not a valid integer value"_qs.arg(answer));
    m_alpha = std::clamp(roundToInt32(double(percent) * Opaque / 100), FaintestAlpha, Opaque);
    setWindowOpacity(double(m_alpha) / Opaque);
}

// Settings

void TfrmCustomWindow::saveOwnSettings()
{
    SettingsFile settings(OwnSettingsFile());
    SaveSettings(settings);
    settings.save();
}

void TfrmCustomWindow::SetDefaultClock()
{
    SettingsFile settings(OwnSettingsFile());
    keepLook(SettingsSection::saving(settings, DefaultSection));
    SaveMenuChecks(ppmMenu.root, settings, DefaultSection);
    settings.save();
}

void TfrmCustomWindow::keepLook(const SettingsSection &section)
{
    QString family = font().family();
    bool hidesBorders = mnuHideBorders.isChecked();
    if (!isFormerFont(section))
        section.keep(u"Font"_qs, family);
    section.keep(u"Color"_qs, m_clock.BaseColor);
    section.keep(u"FontColor"_qs, m_clock.BaseTextColor);
    section.keep(u"AlphaValue"_qs, m_alpha);
    section.keep(u"Title"_qs, m_clock.caption);
    section.keep(u"OwnTitle"_qs, m_clock.ownTitle);
    section.keep(u"HideBorder"_qs, hidesBorders);
    if (section.isSaving())
        return keepPlace(section, *this);

    mnuHideBorders.setChecked(hidesBorders || !isWindow());
    if (isWindow())
        setBorderStyle(hidesBorders ? BorderStyle::None : BorderStyle::SizeToolWindow);
    keepPlace(section, *this);
    QFont own = font();
    own.setFamily(family);
    setFont(own);
    m_alpha = std::max(m_alpha & Opaque, FaintestAlpha);
    setWindowOpacity(double(m_alpha) / Opaque);
}

void TfrmCustomWindow::keepStages(const SettingsSection &section)
{
    int count = section.isSaving() ? int(m_clock.Stages.size()) : 0;
    section.keep(u"Stages"_qs, count);
    m_clock.Stages.resize(size_t(std::clamp(count, 0, MostStages)));
    for (int index = 0; TStages & stage : m_clock.Stages) {
        const QString key = u"Stage_%1_"_qs.arg(index++);
        section.keep(key + u"Time"_qs, stage.Time);
        section.keep(key + u"Color"_qs, stage.color);
    }
}

void TfrmCustomWindow::LoadSettings(const SettingsFile &settings)
{
    const SettingsSection own = SettingsSection::loading(settings, section());
    if (settings.hasSection(section())) {
        placeOn(settings.boolean(section(), u"Docked"_qs) ? primaryMapImage() : nullptr);
        keepLook(own);
        LoadMenuChecks(ppmMenu.root, settings, section());
        EnsureBackgroundContrast();
        m_offset = {settings.integer(section(), u"RelativeX"_qs, x()),
                    settings.integer(section(), u"RelativeY"_qs, y())};
        m_mapOrigin.reset();
    } else {
        const SettingsFile program(MainSettingsFile());
        keepLook(SettingsSection::loading(program, DefaultSection));
        if (m_clock.BaseColor == m_clock.BaseTextColor) {
            m_clock.BaseColor = White;
            m_clock.BaseTextColor = Black;
        }
        LoadMenuChecks(mnuType, program, DefaultSection);
        if (hasPlace())
            stepAside(*this);
    }
    keepStages(own);
    if (!type().is(ClockType::Asks))
        return SetClockType(type(), false);
    // No question stops the other windows from loading.
    QTimer::singleShot(0, this,
                       [this] { guarded("Clock", [this] { SetClockType(type(), false); }); });
}

void TfrmCustomWindow::SaveSettings(SettingsFile &settings)
{
    const SettingsSection own = SettingsSection::saving(settings, section());
    settings.eraseSection(section());
    if (!type().is(ClockType::Fleeting)) {
        if (!mnuLinktoTrackMap.isChecked())
            takeOffset();
        settings.setBoolean(section(), u"Docked"_qs, !isWindow());
        settings.setInteger(section(), u"RelativeX"_qs, m_offset.x());
        settings.setInteger(section(), u"RelativeY"_qs, m_offset.y());
        keepLook(own);
        SaveMenuChecks(ppmMenu.root, settings, section());
    }
    if (!m_clock.Stages.empty())
        keepStages(own);
}
