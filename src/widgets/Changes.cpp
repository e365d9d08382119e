#include "Changes.h"

#include "Form.h"
#include "RefreshTurns.h"

void announceInTurn(Changes changes, int car)
{
    // Windows may open and go meanwhile, and this runs for every crossing: no iterator, no copy.
    const std::vector<Form *> &forms = Form::all();
    for (size_t i = 0; i < forms.size(); ++i)
        if (forms[i]->listensTo & changes)
            forms[i]->hear(changes, car);
}

void announceChange(Changes changes, int car)
{
    announceInTurn(changes, car);
    refreshMarkedWindows();
}
