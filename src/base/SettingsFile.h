#pragma once

#include <QString>
#include <QStringList>

#include <vector>

/// A settings file: "[section]" lines with "key=value" lines. Names match without regard to case
/// and keep their order; what the program does not know survives. Changes stay in memory until
/// update(), except in a direct file, which writes each of them at once.
class SettingsFile
{
public:
    enum Kind { InMemory, Direct };
    explicit SettingsFile(const QString &path, Kind kind = InMemory);

    const QString &path() const { return m_path; }
    QStringList sections() const;
    QStringList keys(const QString &section) const;
    bool hasSection(const QString &section) const;
    bool hasKey(const QString &section, const QString &key) const;

    /// A missing or unreadable value gives the default.
    QString text(const QString &section, const QString &key, const QString &missing = {}) const;
    int integer(const QString &section, const QString &key, int missing = 0) const;
    double number(const QString &section, const QString &key, double missing = 0) const;
    bool boolean(const QString &section, const QString &key, bool missing = false) const;

    void setText(const QString &section, const QString &key, const QString &value);
    void setInteger(const QString &section, const QString &key, int value);
    void setNumber(const QString &section, const QString &key, double value);
    void setBoolean(const QString &section, const QString &key, bool value);
    void deleteKey(const QString &section, const QString &key);
    void eraseSection(const QString &section);

    /// Writes the whole file in one step: it is either the old one or the new one.
    bool update();

private:
    struct Line
    {
        QString key; ///< empty for a line that is kept as it stands
        QString value;
    };
    struct Section
    {
        QString name;
        std::vector<Line> lines;
    };

    void read();
    const Section *find(const QString &section) const;
    const Line *find(const QString &section, const QString &key) const;
    void changed();

    QString m_path;
    Kind m_kind;
    std::vector<Section> m_sections;
};
