#pragma once

#include "Durations.h"

#include <QString>

#include <functional>
#include <optional>

class MenuItem;

/// The two ways between a control and the option that it shows, which lives elsewhere.

using Action = std::function<void()>;
using Condition = std::function<bool()>;
using Text = std::function<QString()>;

template <class Type>
struct Value
{
    std::function<Type()> get;
    std::function<void(Type)> set;
};

/// A value as the user types it.
struct TypedValue
{
    Text get;
    std::function<bool(const QString &)> set; ///< false: it can't be that, and nothing has changed
};

/// A variable, and what has to follow a change of it.
template <class Type>
Value<Type> variable(Type &value, Action changed = {})
{
    return {[&value] { return value; },
            [&value, changed](Type given) {
                value = given;
                if (changed)
                    changed();
            }};
}

/// Its check mark, which a click changes.
Value<bool> checkOf(MenuItem &item);

TypedValue anyText(Value<QString> value);
TypedValue wholeNumber(Value<int> value, int least, int most);
/// Shown with these decimals, and as nothing while it is 0.
TypedValue positiveNumber(Value<double> value, int decimals);
/// Typed as seconds or as a clock; shown as a clock from a minute on.
TypedValue duration(Value<Milliseconds> value);
/// Typed and shown as hours, minutes and seconds: "8" are hours.
TypedValue hours(Value<Milliseconds> value);
/// One that is there or can be made.
TypedValue folder(QString &path);
