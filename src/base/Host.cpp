#include "Host.h"

Host &host()
{
    static Host functions;
    return functions;
}
