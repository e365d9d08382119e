#pragma once

/// What a column holds, in the database and in a window's work table.
enum class ColumnType { AutoIncrement, Text, Int32, Int64, Float, Boolean, DateTime };
