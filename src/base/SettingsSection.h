#pragma once

#include "Durations.h"
#include "SettingsFile.h"

/// A section of a settings file on its way out or in. Whoever keeps something there names each key
/// once: keep() writes the value, or puts the stored one in its place.
class SettingsSection
{
public:
    static SettingsSection saving(SettingsFile &file, const QString &name);
    static SettingsSection loading(const SettingsFile &file, const QString &name);
    SettingsSection other(const QString &name) const; ///< of the same file, in the same direction

    const QString &name() const { return m_name; }
    bool isSaving() const { return m_target; }

    /// True when a stored value took the place of a different one. A value that is missing or
    /// unreadable changes nothing.
    bool keep(const QString &key, int &value) const;
    bool keep(const QString &key, double &value) const;
    bool keep(const QString &key, bool &value) const;
    bool keep(const QString &key, QString &value) const;
    bool keep(const QString &key, Milliseconds &value) const;

private:
    SettingsSection(const SettingsFile &source, SettingsFile *target, const QString &name);
    template <class Value, class Read, class Write>
    bool exchange(const QString &key, Value &value, Read read, Write write) const;

    const SettingsFile *m_source;
    SettingsFile *m_target; ///< null while loading
    QString m_name;
};
