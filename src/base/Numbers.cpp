#include "Numbers.h"

#include <QLocale>

namespace {
QChar chosenSeparator;
}

QChar decimalSeparator()
{
    return chosenSeparator.isNull() ? QLocale().decimalPoint().front() : chosenSeparator;
}

void setDecimalSeparator(QChar separator)
{
    chosenSeparator = separator;
}
