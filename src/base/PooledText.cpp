#include "PooledText.h"

#include <unordered_set>

const QString PooledText::s_empty;

namespace {

struct TextHash
{
    size_t operator()(const QString &text) const { return qHash(text); }
};

} // namespace

const QString *PooledText::pooled(const QString &text)
{
    // A node-based set: the address of an element never changes.
    static std::unordered_set<QString, TextHash> pool;
    if (text.isEmpty())
        return nullptr;
    const auto found = pool.find(text);
    if (found != pool.end())
        return &*found;
    // Not the caller's buffer, which may be far larger than the text.
    return &*pool.emplace(text.constData(), text.size()).first;
}
