#include "ToldValues.h"

#include <QLocale>

namespace {

template <class Value>
void add(QString &values, QStringView name, const Value &value)
{
    if (value == Value())
        return;
    values += name;
    values += u'=';
    if constexpr (std::is_same_v<Value, QString>)
        values += value;
    else if constexpr (std::is_floating_point_v<Value>)
        values += QString::number(value, 'g', QLocale::FloatingPointShortest);
    else
        values += QString::number(value);
    values += u'\n';
}

template <class Value>
void take(Value &value, const QString &text)
{
    if constexpr (std::is_same_v<Value, QString>)
        value = text;
    else if constexpr (std::is_floating_point_v<Value>)
        value = Value(text.toDouble());
    else
        value = Value(text.toLongLong());
}

} // namespace

#define NO_VALUE(...)

QString toldValues(const TCompetitorInfo &car)
{
    QString values;
#define ADD_VALUE(Type, name) add(values, u"" #name, car.name);
    COMPETITOR_FIELDS(NO_VALUE, NO_VALUE, ADD_VALUE)
    return values;
}

QString toldValue(const QString &values, QStringView name)
{
    for (const QStringView line : values.tokenize(u'\n'))
        if (line.startsWith(name) && line.mid(name.size()).startsWith(u'='))
            return line.mid(name.size() + 1).toString();
    return {};
}

void takeToldValues(TCompetitorInfo &car, const QString &values)
{
#define TAKE_VALUE(Type, name) take(car.name, toldValue(values, u"" #name));
    COMPETITOR_FIELDS(NO_VALUE, NO_VALUE, TAKE_VALUE)
}
