#pragma once

#include <QHash>
#include <QString>
#include <QStringConverter>
#include <QStringList>

#include <list>
#include <optional>

/// A settings file: "[section]" lines with "key=value" lines. Names match without regard to case
/// and keep their order; what the program does not know survives. Changes stay in memory until
/// update(), except in a direct file, which writes each of them at once.
///
/// Any text may be a name or a value: what would end a line or a name early is replaced, in
/// look-ups too.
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
    void save(); ///< update(); a failure is reported

private:
    Q_DISABLE_COPY(SettingsFile)

    struct Line
    {
        QString key; ///< empty for a line that is kept as it stands
        QString value;

        bool isBlank() const { return key.isEmpty() && value.isEmpty(); }
    };
    struct Section
    {
        QString name;
        std::list<Line> lines;
        QHash<QString, Line *> byKey;

        /// What follows the last key often is a comment on the next section.
        std::list<Line>::iterator behindLastKey();
    };

    void read();
    Section *find(const QString &section) const;
    Line *find(const QString &section, const QString &key) const;
    Section &findOrAdd(const QString &section);
    void beginChange();
    void endChange();
    QString content() const;

    QString m_path;
    Kind m_kind;
    std::optional<QStringConverter::Encoding> m_encoding; ///< as the byte-order mark says
    std::list<Section> m_sections; ///< the first one holds what stands above all sections
    QHash<QString, Section *> m_byName;
    bool m_readable = true;
    bool m_changed = false;
};
