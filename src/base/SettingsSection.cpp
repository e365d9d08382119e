#include "SettingsSection.h"

#include <utility>

namespace {

template <class Value>
bool replace(Value &value, const Value &stored)
{
    return std::exchange(value, stored) != stored;
}

} // namespace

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

bool SettingsSection::keep(const QString &key, int &value) const
{
    if (!m_target)
        return replace(value, m_source->integer(m_name, key, value));
    m_target->setInteger(m_name, key, value);
    return false;
}

bool SettingsSection::keep(const QString &key, double &value) const
{
    if (!m_target)
        return replace(value, m_source->number(m_name, key, value));
    m_target->setNumber(m_name, key, value);
    return false;
}

bool SettingsSection::keep(const QString &key, bool &value) const
{
    if (!m_target)
        return replace(value, m_source->boolean(m_name, key, value));
    m_target->setBoolean(m_name, key, value);
    return false;
}

bool SettingsSection::keep(const QString &key, QString &value) const
{
    if (!m_target)
        return replace(value, m_source->text(m_name, key, value));
    m_target->setText(m_name, key, value);
    return false;
}
