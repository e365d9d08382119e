#pragma once

#include <QString>

#include <array>

inline constexpr auto PowersOfTen = [] {
    std::array<qint64, 19> powers{1};
    for (size_t i = 1; i < powers.size(); ++i)
        powers[i] = powers[i - 1] * 10;
    return powers;
}();

/// Builds a short text of numbers from its end to its front, as their digits come; it holds 64
/// characters.
class NumberWriter
{
public:
    void put(QChar character) { m_buffer[--m_start] = character.unicode(); }
    /// At least `width` digits: 0 in no digits is nothing.
    void digits(qint64 number, int width = 1)
    {
        for (; number > 0 || width > 0; number /= 10, --width)
            put(QChar(char16_t(u'0' + number % 10)));
    }
    QString text() const
    {
        return QStringView(m_buffer.data() + m_start, m_buffer.data() + Size).toString();
    }

private:
    static constexpr size_t Size = 64;
    std::array<char16_t, Size> m_buffer;
    size_t m_start = Size;
};
