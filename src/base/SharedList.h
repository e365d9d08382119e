#pragma once

#include <QList>

#include <algorithm>
#include <stdexcept>
#include <vector>

/// A long list whose copies share its elements, also with another thread: a change copies only the
/// block that it is in.
template <class T>
class SharedList
{
public:
    int size() const { return m_size; }

    const T &operator[](int index) const
    {
        check(index);
        return m_blocks[size_t(index / BlockSize)][index % BlockSize];
    }
    void set(int index, T value)
    {
        check(index);
        m_blocks[size_t(index / BlockSize)][index % BlockSize] = std::move(value);
    }
    void resize(int size, const T &added = {})
    {
        m_blocks.resize(size_t((size + BlockSize - 1) / BlockSize));
        for (int from = std::min(m_size, size) / BlockSize * BlockSize; from < size;
             from += BlockSize) {
            QList<T> &block = m_blocks[size_t(from / BlockSize)];
            if (from > 0) // one that grows step by step ends with half of its room empty
                block.reserve(BlockSize);
            resizeBlock(block, std::min(size - from, BlockSize), added);
        }
        m_size = size;
    }

private:
    static constexpr int BlockSize = 1024;

    static void resizeBlock(QList<T> &block, int size, const T &added)
    {
        if (block.size() > size)
            block.resize(size);
        while (block.size() < size)
            block.append(added);
    }
    void check(int index) const
    {
        if (index < 0 || index >= m_size)
            throw std::out_of_range("no element " + std::to_string(index));
    }

    std::vector<QList<T>> m_blocks;
    int m_size = 0;
};
