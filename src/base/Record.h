#pragma once

#include "DynArray.h"
#include "PooledText.h"

#include <array>

/// A run of bytes that a stream carries as zeros and that no code reads: it takes no memory.
template <int Count>
struct Bytes
{
};

/// A type that a stream carries as so many zero bytes, whatever it holds; 0 for all others.
template <class T>
inline constexpr int ZeroBytes = 0;
template <int Count>
inline constexpr int ZeroBytes<Bytes<Count>> = Count;

/// A text where former versions of the program had 4 reserved bytes.
struct LaterText : PooledText
{
    using PooledText::operator=;
};

/// A record is declared by its field list alone: a macro that names every field once, in the order
/// in which a stream carries them. FIELD(type, name) is a member with initial value zero;
/// RESERVED(type) has its place in the stream only.
#define DECLARE_RECORD(Record, FIELDS)                                                             \
    struct Record                                                                                  \
    {                                                                                              \
        RECORD_BODY(FIELDS)                                                                        \
    };

/// The same for a record so large that its copying is compiled once, by DEFINE_LARGE_RECORD, and
/// not in every source that copies it.
#define DECLARE_LARGE_RECORD(Record, FIELDS)                                                       \
    struct Record                                                                                  \
    {                                                                                              \
        Record();                                                                                  \
        Record(const Record &other);                                                               \
        Record(Record &&other) noexcept;                                                           \
        Record &operator=(const Record &other);                                                    \
        Record &operator=(Record &&other) noexcept;                                                \
        ~Record();                                                                                 \
        RECORD_BODY(FIELDS)                                                                        \
    };
#define DEFINE_LARGE_RECORD(Record)                                                                \
    Record::Record() = default;                                                                    \
    Record::Record(const Record &other) = default;                                                 \
    Record::Record(Record &&other) noexcept = default;                                             \
    Record &Record::operator=(const Record &other) = default;                                      \
    Record &Record::operator=(Record &&other) noexcept = default;                                  \
    Record::~Record() = default;

#define RECORD_BODY(FIELDS)                                                                        \
    FIELDS(RECORD_MEMBER, RECORD_NO_MEMBER)                                                        \
                                                                                                   \
    /** Calls field(member) for every member and reserved(T{}) for every reserved place. */        \
    template <class Self, class Field, class Reserved>                                             \
    static void visit(Self &self, Field &&field, [[maybe_unused]] Reserved &&reserved)             \
    {                                                                                              \
        FIELDS(RECORD_VISIT, RECORD_VISIT_RESERVED)                                                \
    }
#define RECORD_MEMBER(Type, name) Type name{};
#define RECORD_NO_MEMBER(Type)
#define RECORD_VISIT(Type, name) field(self.name);
#define RECORD_VISIT_RESERVED(Type) reserved(Type{});

/// A type that DECLARE_RECORD made.
template <class T>
concept Record = requires(T &record)
{
    T::visit(
        record, [](auto &) {}, [](auto) {});
};
