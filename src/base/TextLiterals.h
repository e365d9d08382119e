#pragma once

#include <QString>

/// u"text"_qs without a using directive in every file.
using namespace Qt::Literals::StringLiterals;
