#include "PrimaryMap.h"

const MapLook &primaryMapLook()
{
    static const MapLook initial;
    return initial;
}

QWidget *primaryMapImage()
{
    return nullptr;
}
