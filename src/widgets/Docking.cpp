/*
 * Keeps a registry of the places where forms dock and implements the two kinds, tabs and panels. A
 * place joins the registry when it is constructed and leaves it when it is destroyed; byName
 * searches it. To dock, Form calls addPage, moves into the widget that it gets and joins that
 * widget's layout. To leave, it moves out first and then calls removePage.
 */
#include "Docking.h"

#include "DockDrag.h"
#include "TextLiterals.h"

#include <QSplitter>
#include <QTabBar>
#include <QVBoxLayout>

namespace {

bool dockingLocked = true;

std::vector<DockSite *> &sites()
{
    static std::vector<DockSite *> sites;
    return sites;
}

/// A title is no place for shortcut letters.
QString tabTitle(QString title)
{
    return title.replace(u'&', u"&&"_qs);
}

void addBoxLayout(QWidget *widget)
{
    auto *layout = new QVBoxLayout(widget);
    layout->setContentsMargins(0, 0, 0, 0);
}

} // namespace

bool isDockingLocked()
{
    return dockingLocked;
}

void setDockingLocked(bool locked)
{
    dockingLocked = locked;
    for (Form *form : Form::all())
        form->updateStrip();
}

DockSite::DockSite(const QString &name, const QString &title) : m_name(name), m_title(title)
{
    sites().push_back(this);
}

DockSite::~DockSite()
{
    std::erase(sites(), this);
    for (Form *form : Form::all()) {
        if (form->m_dockSite != this)
            continue;
        // Not done by leaveSite, which would call removePage when the derived class is already
        // gone. The widget base is destroyed after this one, so the forms are out before it
        // deletes its children.
        form->m_dockSite = nullptr;
        form->moveInto(nullptr); // it belongs to whoever made it, not to the window around it
    }
}

const std::vector<DockSite *> &DockSite::all()
{
    return sites();
}

DockSite *DockSite::byName(const QString &name, const Form &form)
{
    // A place that refuses the form is passed over like an unknown name. The fallback is tested in
    // the same way, so the result can be null.
    for (const QString &wanted : {name, u"pgMaster"_qs}) {
        for (DockSite *site : sites()) {
            const bool isInForm = form.isAncestorOf(dynamic_cast<QWidget *>(site));
            if (site->name() == wanted && !isInForm && (!site->accepts || site->accepts(form)))
                return site;
        }
    }
    return nullptr;
}

TabSite::TabSite(const QString &name, const QString &title, QWidget *parent)
    : QTabWidget(parent), DockSite(name, title)
{
    setObjectName(name);
    setDocumentMode(true);
    new DockHandle(tabBar(), [this](QPoint position) { return formAt(tabBar()->tabAt(position)); });
}

Form *TabSite::formAt(int tab) const
{
    const QWidget *page = widget(tab);
    return page ? page->findChild<Form *>({}, Qt::FindDirectChildrenOnly) : nullptr;
}

bool TabSite::showsForm() const
{
    for (int tab = 0; tab < count(); ++tab) {
        if (formAt(tab) && isTabVisible(tab))
            return true;
    }
    return false;
}

/// The page is a widget of its own, so that a form that hides is told from a tab that isn't chosen.
QWidget *TabSite::addPage(Form &form)
{
    auto *page = new QWidget;
    addBoxLayout(page);
    addTab(page, tabTitle(form.windowTitle()));
    // With the page as context the connection ends when the page is deleted. The index is looked
    // up each time because it shifts when other tabs go.
    connect(&form, &QWidget::windowTitleChanged, page,
            [this, page](const QString &title) { setTabText(indexOf(page), tabTitle(title)); });
    setCurrentWidget(page);
    return page;
}

void TabSite::removePage(QWidget *page)
{
    // removeTab doesn't delete the page. The form must have moved out by now, or it would die with
    // its parent.
    removeTab(indexOf(page));
    delete page;
}

void TabSite::setPageVisible(QWidget *page, bool visible)
{
    setTabVisible(indexOf(page), visible);
}

PanelSite::PanelSite(const QString &name, const QString &title, QWidget *parent)
    : QWidget(parent), DockSite(name, title)
{
    setObjectName(name);
    addBoxLayout(this);
    hide();
}

void PanelSite::placeIn(QSplitter &splitter)
{
    splitter.addWidget(this);
    onDocked = [this, &splitter](Form &form) {
        QList<int> sizes = splitter.sizes();
        sizes[splitter.indexOf(this)] = form.WindowPosition().width();
        splitter.setSizes(sizes); // at the cost of those that stretch
    };
    // For a docked form this changes only the remembered place, so it floats with the new width
    // and its old height.
    connect(&splitter, &QSplitter::splitterMoved, this, [this] {
        for (Form *form : findChildren<Form *>(Qt::FindDirectChildrenOnly)) {
            if (form->isVisible())
                form->setWindowSize({width(), form->WindowPosition().height()});
        }
    });
}

QWidget *PanelSite::addPage(Form &)
{
    show();
    return this;
}

void PanelSite::removePage(QWidget *)
{
    // isHidden is the form's own state; isVisible would be false for forms in a hidden panel,
    // which then could never reappear.
    const QList<Form *> docked = findChildren<Form *>(Qt::FindDirectChildrenOnly);
    setVisible(std::any_of(docked.begin(), docked.end(), [](Form *f) { return !f->isHidden(); }));
}

void PanelSite::setPageVisible(QWidget *page, bool)
{
    removePage(page);
}
