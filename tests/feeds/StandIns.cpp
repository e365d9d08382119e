#include "RMonDecoder.h"

// Takes the place of routines that are still to come. Delete a line here with the change that
// brings the routine: as long as it stands here, the tests call it instead.

int TRMON::getLineCrossing(const QString &)
{
    return -1;
}
int TRMON::getTrackInfo(const QString &)
{
    return -1;
}
