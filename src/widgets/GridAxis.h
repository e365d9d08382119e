#pragma once

#include <algorithm>
#include <vector>

/// Takes an element out of a list and puts it back at another place.
template <class List>
void moveElement(List &list, int from, int to)
{
    const auto begin = list.begin();
    if (from < to)
        std::rotate(begin + from, begin + from + 1, begin + to + 1);
    else
        std::rotate(begin + to, begin + from, begin + from + 1);
}

/// The columns or the rows of a grid: how large they are and which of them are in view. Those are
/// the fixed ones and, behind them, the ones from first() on. One of size 0 is hidden.
class GridAxis
{
public:
    explicit GridAxis(int defaultSize) : m_defaultSize(defaultSize) {}

    int count = 0;
    int fixed = 0;
    int lineWidth = 1; ///< behind each of them

    int size(int index) const;
    void setSize(int index, int pixels);
    int defaultSize() const { return m_defaultSize; }
    bool setDefaultSize(int pixels); ///< resets them all; false when nothing changes
    void move(int from, int to);
    int extent() const; ///< of all of them with their lines
    void setFixed(int number); ///< a view that wasn't scrolled begins behind them

    int first() const { return std::max(m_first, fixed); }
    int lastFirst(int room) const; ///< where the last full page begins
    void scrollTo(int index, int room); ///< no further than lastFirst()
    void reveal(int index, int room); ///< scrolls until it is in view
    int fullyVisible(int room) const; ///< without the fixed ones
    // Scroll bars count what is not hidden.
    int shownBefore(int index) const;
    int nthShown(int number) const;

    struct Span
    {
        int index = -1;
        int start = 0;
        int size = 0;
        int end() const { return start + size; }
    };
    std::vector<Span> spans(int from, int to) const; ///< those in view that touch these pixels
    Span span(int index, int room) const; ///< of size 0 when out of view
    int at(int position) const; ///< -1 behind the last
    int borderAt(int position) const; ///< the one whose end can be dragged there, or -1

private:
    template <class Test>
    Span find(int room, Test test) const;
    /// Those from here on have the default size: tens of thousands of rows are counted, not walked.
    int firstPlain(int from, int end) const;
    int nextInView(int index) const;
    int firstToShow(int index, int room) const; ///< with this one at the end of the view

    std::vector<int> m_sizes; ///< -1 is the default; may be shorter or longer than count
    int m_defaultSize;
    int m_first = 0;
};
