/*
 * Translates between indexes, pixels and scroll bar steps along one direction of a grid. Pixel
 * lookups share find(), which walks from the fixed ones to first() and onward through
 * nextInView(), so that hidden and scrolled-off ones take up no room. Sums and counts walk only as
 * far as firstPlain() and multiply or add the rest. The scrolling methods change nothing but
 * m_first.
 */
#include "GridAxis.h"

#include <cstdlib>
#include <limits>

int GridAxis::size(int index) const
{
    // A negative index becomes a huge size_t and so gets the default, as does one behind the end
    // of the list.
    const int own = size_t(index) < m_sizes.size() ? m_sizes[size_t(index)] : -1;
    return own < 0 ? m_defaultSize : own;
}

void GridAxis::setSize(int index, int pixels)
{
    if (index < 0)
        return;
    if (size_t(index) >= m_sizes.size())
        m_sizes.resize(size_t(index) + 1, -1);
    m_sizes[size_t(index)] = std::max(pixels, 0);
}

bool GridAxis::setDefaultSize(int pixels)
{
    if (pixels == m_defaultSize && m_sizes.empty())
        return false;
    m_defaultSize = std::max(pixels, 0);
    m_sizes.clear();
    return true;
}

void GridAxis::move(int from, int to)
{
    m_sizes.resize(std::max(m_sizes.size(), size_t(count)), -1);
    moveElement(m_sizes, from, to);
}

int GridAxis::firstPlain(int from, int end) const
{
    // With a default of 0 the rest is hidden and has no lines either, so all must be walked.
    // Otherwise 5 stored sizes and an end of 1000 give 5.
    return m_defaultSize > 0 ? std::min(std::max(int(m_sizes.size()), from), end) : end;
}

int GridAxis::extent() const
{
    const int plain = firstPlain(0, count);
    int extent = (count - plain) * (m_defaultSize + lineWidth);
    for (int index = 0; index < plain; ++index) {
        if (const int own = size(index))
            extent += own + lineWidth;
    }
    return extent;
}

void GridAxis::setFixed(int number)
{
    // Not scrolled yet: 0 lets first() follow the new number, also when that is smaller.
    if (m_first <= fixed)
        m_first = 0;
    fixed = std::max(number, 0);
}

int GridAxis::lastFirst(int room) const
{
    return std::max(fixed, firstToShow(count - 1, room));
}

void GridAxis::scrollTo(int index, int room)
{
    m_first = std::clamp(index, fixed, lastFirst(room));
}

void GridAxis::reveal(int index, int room)
{
    // The lower bound brings its end into view, the upper one its start. What is in view already
    // doesn't scroll.
    if (index >= fixed)
        m_first = std::clamp(first(), firstToShow(index, room), index);
}

int GridAxis::firstToShow(int index, int room) const
{
    // Walks back from index until the room is used up. With room 100, sizes of 20 and none fixed,
    // index 9 leaves 80, 59, 38, 17 and then -4, which gives 6.
    room += lineWidth; // the last line may be cut off
    for (int i = 0; i < fixed; ++i)
        room -= size(i) ? size(i) + lineWidth : 0;
    for (int i = index; i >= fixed; --i) {
        room -= size(i) ? size(i) + lineWidth : 0;
        // One that is larger than the room is still shown, from its start.
        if (room < 0)
            return std::min(i + 1, index);
    }
    return fixed;
}

int GridAxis::fullyVisible(int room) const
{
    int number = 0;
    find(room, [&](const Span &span) {
        number += span.index >= fixed && span.end() <= room;
        return false;
    });
    return number;
}

int GridAxis::shownBefore(int index) const
{
    const int plain = firstPlain(fixed, index);
    int number = index - plain;
    for (int i = fixed; i < plain; ++i)
        number += size(i) > 0;
    return number;
}

int GridAxis::nthShown(int number) const
{
    // The reverse of shownBefore(). With 1 fixed, index 2 hidden and 3 sizes stored, number 1
    // passes index 1, skips 2 and ends at 3.
    int index = fixed;
    for (const int plain = firstPlain(fixed, count - 1); index < plain; ++index) {
        if (size(index) > 0 && number-- == 0)
            return index;
    }
    return std::max(index, std::min(index + number, count - 1));
}

std::vector<GridAxis::Span> GridAxis::spans(int from, int to) const
{
    std::vector<Span> spans;
    find(to + 1, [&](const Span &span) {
        if (span.end() + lineWidth > from)
            spans.push_back(span);
        return false;
    });
    return spans;
}

GridAxis::Span GridAxis::span(int index, int room) const
{
    return find(room, [index](const Span &span) { return span.index == index; });
}

int GridAxis::at(int position) const
{
    return find(std::numeric_limits<int>::max(),
                [this, position](const Span &span) { return position < span.end() + lineWidth; })
        .index;
}

int GridAxis::borderAt(int position) const
{
    constexpr int Reach = 3;
    return find(position + Reach,
                [position](const Span &span) { return std::abs(position - span.end()) <= Reach; })
        .index;
}

/// The first one in view that passes the test.
template <class Test>
GridAxis::Span GridAxis::find(int room, Test test) const
{
    for (Span span{nextInView(-1)}; span.index < count && span.start < room;
         span = {nextInView(span.index), span.end() + lineWidth}) {
        span.size = size(span.index);
        if (test(span))
            return span;
    }
    return {};
}

int GridAxis::nextInView(int index) const
{
    // Reaching the end of the fixed ones jumps to first(), also at once when none is fixed.
    do {
        if (++index == fixed)
            index = first();
    } while (index < count && size(index) == 0);
    return index;
}
