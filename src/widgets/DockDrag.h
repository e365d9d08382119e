#pragma once

#include <QObject>
#include <QPoint>
#include <QPointer>

#include <functional>
#include <memory>

class Form;
class Menu;
class MenuItem;
class QRubberBand;
class QWidget;

/// Lets the user drag forms by a tab bar or a strip, since title bars belong to the desktop, and
/// opens the same moves as a menu.
class DockHandle : public QObject
{
public:
    /// formAt tells which form a place on the handle stands for.
    DockHandle(QWidget *handle, std::function<Form *(QPoint)> formAt);
    ~DockHandle() override;

protected:
    bool eventFilter(QObject *handle, QEvent *event) override;

private:
    void dragTo(QPoint position);
    void drop(QPoint position);
    void endDrag();

    QWidget *m_handle;
    std::unique_ptr<Menu> m_menu;
    std::function<Form *(QPoint)> m_formAt;
    QPointer<Form> m_form; ///< under the pressed mouse button
    QPoint m_start;
    bool m_dragging = false;
    QPointer<QRubberBand> m_mark; ///< over the place that would take the form
};

/// The strip at the top of a form that has no tab.
QWidget *makeDockStrip(Form &form);

/// Fills a submenu with every place that the form can go to.
void fillDockMenu(MenuItem &submenu, Form &form);
