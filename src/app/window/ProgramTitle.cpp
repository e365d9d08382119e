#include "ProgramTitle.h"

#include "StartUp.h"

QString ProgramVersion()
{
    static const QString version = ProgramCopy::running().version;
    return version;
}
