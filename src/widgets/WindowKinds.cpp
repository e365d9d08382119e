#include "WindowKinds.h"

#include "Form.h"
#include "Guarded.h"

#include <QPointer>

std::vector<WindowKind> &windowKinds()
{
    static std::vector<WindowKind> kinds;
    return kinds;
}

Form *makeWindow(const WindowKind &kind)
{
    Form *form = kind.create();
    form->listensTo = kind.changes;
    guarded(form->name().toUtf8(), [form] { form->FormCreate(); });
    return form;
}

Form *windowFor(const QString &nameOrMenuItem)
{
    for (const WindowKind &kind : windowKinds()) {
        if (nameOrMenuItem != kind.name && nameOrMenuItem != kind.menuItem)
            continue;
        Form *existing = Form::byName(kind.name);
        return existing ? existing : makeWindow(kind);
    }
    return nullptr;
}

void announceChange(Changes changes, int car)
{
    const std::vector<Form *> &all = Form::all();
    const std::vector<QPointer<Form>> forms(all.begin(), all.end()); // windows may open and go
    for (const QPointer<Form> &form : forms) {
        if (form && form->isVisible() && form->listensTo & changes)
            guarded(form->name().toUtf8(), [&] { form->onChange(changes, car); });
    }
}
