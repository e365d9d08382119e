#pragma once

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <cstdlib>
#include <initializer_list>
#include <memory>
#include <new>
#include <stdexcept>
#include <string>
#include <type_traits>
#include <utility>

#include <QtGlobal>

/// An array that names share: assigning it shares the elements, and a write through one name is
/// seen through all of them. Changing the length gives the changed name its own copy. New elements
/// are zero, an empty array takes no memory, and an index outside throws std::out_of_range.
///
/// Who has a const array can't change its elements through a copy of it: that has to be a clone().
/// Only the copy of a whole record shares the arrays inside.
template <class T>
class DynArray
{
public:
    DynArray() = default;
    explicit DynArray(int size) { resize(size); }
    DynArray(std::initializer_list<T> values)
    {
        reserve(int(values.size()));
        for (const T &value : values)
            append(value);
    }
    DynArray(DynArray &other) : DynArray(std::as_const(other)) {}
    explicit DynArray(const DynArray &other) : m_block(other.m_block) ///< for records
    {
        if (m_block)
            m_block->sharers.fetch_add(1, std::memory_order_relaxed);
    }
    DynArray(DynArray &&other) noexcept : m_block(std::exchange(other.m_block, nullptr)) {}
    DynArray &operator=(const DynArray &other) noexcept { return *this = DynArray(other); }
    DynArray &operator=(DynArray &&other) noexcept
    {
        std::swap(m_block, other.m_block);
        return *this;
    }
    ~DynArray() { release(m_block); }

    int size() const { return m_block ? m_block->size : 0; }
    int capacity() const { return m_block ? m_block->capacity : 0; }
    bool isEmpty() const { return size() == 0; }
    bool has(qint64 index) const { return index >= 0 && index < size(); }
    bool sharesWith(const DynArray &other) const { return m_block == other.m_block; }

    /// A number left with the elements, to know them again: it is lost when the length changes.
    int stamp() const { return m_block ? m_block->stamp : 0; }
    void setStamp(int stamp)
    {
        if (m_block)
            m_block->stamp = stamp;
    }

    T &operator[](qint64 index) { return begin()[checked(index)]; }
    const T &operator[](qint64 index) const { return begin()[checked(index)]; }
    T &first() { return (*this)[0]; }
    const T &first() const { return (*this)[0]; }
    T &last() { return (*this)[size() - 1]; }
    const T &last() const { return (*this)[size() - 1]; }

    T *begin() { return m_block ? elements(m_block) : nullptr; }
    T *end() { return begin() + size(); }
    const T *begin() const { return m_block ? elements(m_block) : nullptr; }
    const T *end() const { return begin() + size(); }

    /// An independent copy of the elements (arrays inside them stay shared).
    DynArray clone() const
    {
        DynArray copy(*this);
        copy.resize(size());
        return copy;
    }

    /// Sets the length; afterwards this name alone holds the elements.
    void resize(int size)
    {
        if (size < 0)
            throw std::length_error("array length " + std::to_string(size));
        if (size == 0)
            return clear();
        const int old = this->size();
        own(std::min(size, old), size, size > old ? old + old / 2 : size);
        if (size > old)
            std::uninitialized_value_construct(elements(m_block) + old, elements(m_block) + size);
        m_block->size = size;
    }
    /// As resize, but never shortens.
    void growTo(int size)
    {
        if (size > this->size())
            resize(size);
    }
    void reserve(int capacity)
    {
        if (capacity > size())
            own(size(), capacity, capacity);
    }
    void clear() { release(std::exchange(m_block, nullptr)); }

    T &append(T value = T{})
    {
        resize(size() + 1);
        return last() = std::move(value);
    }
    void insert(int index, T value)
    {
        if (index < 0 || index > size())
            checked(index);
        append(std::move(value));
        std::rotate(begin() + index, end() - 1, end());
    }
    void remove(int index, int count = 1)
    {
        if (count <= 0)
            return;
        checked(index);
        checked(qint64(index) + count - 1);
        resize(size()); // leaves the elements of other names alone
        for (int moved = index; moved < size() - count; ++moved)
            begin()[moved] = std::move(begin()[moved + count]);
        resize(size() - count);
    }

private:
    struct alignas(std::max_align_t) Block
    {
        std::atomic<int> sharers{1};
        int size = 0;
        int capacity = 0;
        int stamp = 0;
    };
    static T *elements(Block *block) { return reinterpret_cast<T *>(block + 1); }

    /// A former block moves into the new one with its bytes. When it is large, only its pages move.
    static Block *allocate(int capacity, Block *former = nullptr)
    {
        static_assert(alignof(T) <= alignof(Block));
        void *memory = std::realloc(static_cast<void *>(former),
                                    sizeof(Block) + sizeof(T) * std::size_t(capacity));
        if (!memory)
            throw std::bad_alloc();
        Block *block = former ? static_cast<Block *>(memory) : new (memory) Block;
        block->capacity = capacity;
        return block;
    }
    static void release(Block *block)
    {
        if (!block || block->sharers.fetch_sub(1, std::memory_order_acq_rel) != 1)
            return;
        std::destroy_n(elements(block), block->size);
        block->~Block();
        std::free(block);
    }
    qint64 checked(qint64 index) const
    {
        if (!has(index)) [[unlikely]]
            throwOutside(index);
        return index;
    }
    /// Apart, so that the check itself stays small enough to be inlined.
    [[noreturn, gnu::cold, gnu::noinline]] void throwOutside(qint64 index) const
    {
        throw std::out_of_range("index " + std::to_string(index) + " of " + std::to_string(size()));
    }
    /// Makes this name the only holder of its first `kept` elements, with room for `needed`; a new
    /// block gets room for `wanted`.
    void own(int kept, int needed, int wanted)
    {
        const bool alone = m_block && m_block->sharers.load(std::memory_order_acquire) == 1;
        if (alone && (m_block->capacity >= needed || std::is_trivially_copyable_v<T>)) {
            std::destroy(elements(m_block) + kept, elements(m_block) + m_block->size);
            if (m_block->capacity < needed)
                m_block = allocate(std::max(needed, wanted), m_block);
            m_block->size = kept;
            m_block->stamp = 0;
            return;
        }
        Block *block = allocate(std::max(needed, wanted));
        try {
            if (alone)
                std::uninitialized_move_n(elements(m_block), kept, elements(block));
            else if (m_block)
                std::uninitialized_copy_n(elements(m_block), kept, elements(block));
        } catch (...) {
            release(block);
            throw;
        }
        block->size = kept;
        release(std::exchange(m_block, block));
    }

    Block *m_block = nullptr;
};
