#include "WindowKinds.h"

#include "Form.h"
#include "FormSettings.h"
#include "Guarded.h"
#include "SettingsFile.h"
#include "Shell.h"
#include "StartUp.h"
#include "TextLiterals.h"

#include <QFile>

namespace {

// That a settings file can ask for
constexpr int MostWindowsOfAKind = 100;
constexpr int MostWithoutSettings = 10;

QString sectionOf(const WindowKind &kind)
{
    return kind.section.isEmpty() ? kind.name : kind.section;
}

QString numberOf(const WindowKind &kind, int tag)
{
    return QString::number(kind.numbered->firstNumber + tag);
}

void setNumber(Form &form, const WindowKind &kind, int tag)
{
    form.Tag = tag;
    form.setObjectName(kind.name + numberOf(kind, tag));
    form.setSection(sectionOf(kind) + numberOf(kind, tag));
}

Form *makeWindow(const WindowKind &kind, int tag = 0)
{
    Form *form = kind.create();
    form->kindName = kind.name;
    form->listensTo = kind.changes;
    if (kind.numbered)
        setNumber(*form, kind, tag);
    else
        form->setSection(kind.section);
    guarded(form->name().toUtf8(), [form] { form->FormCreate(); });
    return form;
}

void load(Form &form, const SettingsFile &settings)
{
    guarded("LoadSettings", [&] { form.LoadSettings(settings); });
}

void loadAndShow(Form &form, const SettingsFile &settings, bool shows)
{
    load(form, settings);
    form.setVisible(shows);
}

/// Those that are saved get the first numbers. The others are returned.
std::vector<Form *> closeGaps(const WindowKind &kind, SettingsFile &settings)
{
    std::vector<Form *> forms = windowsOf(kind);
    const auto firstUnsaved = std::stable_partition(forms.begin(), forms.end(), [&](Form *form) {
        return kind.numbered->savesHidden || form->isOpen();
    });
    const int saved = int(firstUnsaved - forms.begin());
    for (int tag = 0; Form * form : forms) {
        if (form->Tag != tag) {
            setNumber(*form, kind, tag);
            settings.eraseSection(form->section()); // it was another window's
        }
        ++tag;
    }
    settings.setInteger(kind.numbered->countSection, kind.numbered->countKey, saved);
    return {firstUnsaved, forms.end()};
}

/// Every saving counts the numbered windows, also when there are none.
bool holdsWindows(const SettingsFile &settings)
{
    return std::ranges::any_of(windowKinds(), [&](const WindowKind &kind) {
        return kind.numbered
            && settings.hasKey(kind.numbered->countSection, kind.numbered->countKey);
    });
}

void loadNumbered(const WindowKind &kind, const SettingsFile &settings)
{
    if (!holdsWindows(settings))
        return;
    freeWindows(kind);
    const int count = settings.integer(kind.numbered->countSection, kind.numbered->countKey);
    for (int tag = 0; tag < std::min(count, MostWindowsOfAKind); ++tag) {
        const QString section = sectionOf(kind) + numberOf(kind, tag);
        if (settings.hasSection(section)
            || (!kind.numbered->needsSection && tag < MostWithoutSettings))
            loadAndShow(*makeWindow(kind, tag), settings,
                        settings.boolean(section, u"Visible"_qs, true));
    }
}

/// A window is wanted when the settings have it shown. Files that don't tell may have it docked.
void loadSingle(const WindowKind &kind, const SettingsFile &settings)
{
    const QString section = sectionOf(kind);
    const bool isDocked = settings.boolean(section, u"Docked"_qs);
    const bool isWanted = kind.isAlwaysShown
        || (kind.comesBack && settings.boolean(section, u"Visible"_qs, isDocked));
    if (!isWanted && !holdsWindows(settings))
        return;
    Form *form = isWanted ? windowFor(kind.name) : Form::byName(kind.name);
    // A new session brings its layout at any moment: that takes no tool out of the user's hands.
    if (form && (isWanted || kind.toggles || form->isHidden()))
        loadAndShow(*form, settings, isWanted);
}

} // namespace

std::vector<WindowKind> &windowKinds()
{
    static std::vector<WindowKind> kinds;
    return kinds;
}

const WindowKind *windowKind(const QString &nameOrMenuItem)
{
    for (const WindowKind &kind : windowKinds())
        if (nameOrMenuItem == kind.name || nameOrMenuItem == kind.menuItem)
            return &kind;
    return nullptr;
}

Form *windowFor(const QString &nameOrMenuItem)
{
    const WindowKind *kind = windowKind(nameOrMenuItem);
    if (!kind || kind->numbered)
        return nullptr;
    Form *existing = Form::byName(kind->name);
    return existing ? existing : makeWindow(*kind);
}

std::vector<Form *> windowsOf(const WindowKind &kind)
{
    std::vector<Form *> forms;
    std::ranges::copy_if(Form::all(), std::back_inserter(forms),
                         [&](const Form *form) { return form->kindName == kind.name; });
    std::ranges::stable_sort(forms, {}, &Form::Tag);
    return forms;
}

Form *openNumbered(const WindowKind &kind)
{
    const WindowKind::Numbered &numbered = *kind.numbered;
    const std::vector<Form *> forms = windowsOf(kind);
    const auto hidden = std::ranges::find_if(forms, &Form::isHidden);
    Form *form = numbered.reusesHidden && hidden != forms.end() ? *hidden : nullptr;
    if (!form) {
        form = makeWindow(kind, forms.empty() ? 0 : forms.back()->Tag + 1);
        load(*form,
             SettingsFile(numbered.followsLayout ? shell().layoutFile() : MainSettingsFile()));
    }
    if (const QString own = numbered.ownFile ? numbered.ownFile(form->Tag) : QString();
        QFile::exists(own))
        load(*form, SettingsFile(own));
    form->show();
    return form;
}

void freeWindows(const WindowKind &kind)
{
    qDeleteAll(windowsOf(kind));
}

void saveAllWindows(SettingsFile &settings)
{
    std::vector<Form *> forms = Form::all();
    for (const WindowKind &kind : windowKinds())
        if (kind.numbered)
            for (Form *unsaved : closeGaps(kind, settings))
                std::erase(forms, unsaved);
    saveForms(forms, settings);
}

void loadLayoutOf(const WindowKind &kind, const SettingsFile &settings)
{
    if (kind.numbered)
        loadNumbered(kind, settings);
    else if (!kind.menuItem.isEmpty() || kind.isInLayouts || kind.isAlwaysShown)
        loadSingle(kind, settings);
}
