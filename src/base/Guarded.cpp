#include "Guarded.h"

#include "DebugLog.h"
#include "Host.h"
#include "TextLiterals.h"

void reportFailure(const char *step, const QString &reason)
{
    const QString name = QString::fromUtf8(step);
    DebugLog.write(u"*** Error in "_qs + name + (reason.isEmpty() ? reason : u": "_qs + reason));
    host().failed(name, reason);
}
