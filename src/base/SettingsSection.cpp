/*
 * Lets one list of keep() calls serve both saving and loading: whether there is a target file
 * decides the direction. The overloads pass the matching getter and setter of SettingsFile to
 * exchange(), which does the work. Only pointers to the files are held, so the files must outlive
 * the section.
 */
#include "SettingsSection.h"

#include <utility>

SettingsSection::SettingsSection(const SettingsFile &source, SettingsFile *target,
                                 const QString &name)
    : m_source(&source), m_target(target), m_name(name)
{
}

SettingsSection SettingsSection::saving(SettingsFile &file, const QString &name)
{
    return {file, &file, name};
}

SettingsSection SettingsSection::loading(const SettingsFile &file, const QString &name)
{
    return {file, nullptr, name};
}

SettingsSection SettingsSection::other(const QString &name) const
{
    return {*m_source, m_target, name};
}

// While loading, the current value serves as the default, so a missing key leaves it alone. A
// value of 5 with 7 stored becomes 7 and gives true; saving gives false.
template <class Value, class Read, class Write>
bool SettingsSection::exchange(const QString &key, Value &value, Read read, Write write) const
{
    if (m_target) {
        (m_target->*write)(m_name, key, value);
        return false;
    }
    const Value former = std::exchange(value, (m_source->*read)(m_name, key, value));
    return value != former;
}

bool SettingsSection::keep(const QString &key, int &value) const
{
    return exchange(key, value, &SettingsFile::integer, &SettingsFile::setInteger);
}

bool SettingsSection::keep(const QString &key, double &value) const
{
    return exchange(key, value, &SettingsFile::number, &SettingsFile::setNumber);
}

bool SettingsSection::keep(const QString &key, bool &value) const
{
    return exchange(key, value, &SettingsFile::boolean, &SettingsFile::setBoolean);
}

bool SettingsSection::keep(const QString &key, QString &value) const
{
    return exchange(key, value, &SettingsFile::text, &SettingsFile::setText);
}

bool SettingsSection::keep(const QString &key, Milliseconds &value) const
{
    // Stored as a plain count, 1500 for 1500 ms. While saving, the count comes back unchanged.
    auto count = int(value.count());
    const bool isOther = keep(key, count);
    value = Milliseconds(count);
    return isOther;
}
