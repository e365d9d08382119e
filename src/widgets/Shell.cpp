#include "Shell.h"

static Shell *current = nullptr;

Shell &shell()
{
    static Shell none;
    return current ? *current : none;
}

void setShell(Shell *shell)
{
    current = shell;
}
