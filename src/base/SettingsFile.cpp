/*
 * Parses a settings file into a list of sections with lists of lines, answers look-ups from it and
 * writes it back as text. Hash tables lead from case-folded names to the list elements; they hold
 * plain pointers, which works because a std::list never moves its elements. Names are cleaned in
 * the same way when read, looked up and stored. Each change runs between beginChange() and
 * endChange(), which in a direct file read it anew and save it, so pointers into the lists must be
 * fetched after beginChange().
 */
#include "SettingsFile.h"

#include "AnsiText.h"
#include "FileWriting.h"
#include "Guarded.h"
#include "Numbers.h"
#include "TextLiterals.h"

#include <QFile>
#include <QLocale>

#include <algorithm>
#include <functional>
#include <iterator>

namespace {

// The pair "\r\n" goes first so that it leaves one space, not two. Trimming matches what read()
// does to values, so a stored text compares equal after reading.
QString oneLine(QString text)
{
    text.replace(u"\r\n"_qs, u" "_qs);
    for (QChar &c : text) {
        if (c == u'\n' || c == u'\r')
            c = u' ';
    }
    return text.trimmed();
}

QString sectionName(const QString &text)
{
    return oneLine(text).replace(u']', u'_');
}

// An equals sign would end the key early, and a leading "[" or ";" could turn the line into a
// section or a comment: "a=b" becomes "a_b", ";x" becomes "_x". An empty key marks a line kept as
// it stands, hence the "_".
QString keyName(const QString &text)
{
    QString name = oneLine(text).replace(u'=', u'_');
    if (name.startsWith(u'[') || name.startsWith(u';'))
        name[0] = u'_';
    return name.isEmpty() ? u"_"_qs : name;
}

// Leaves the value alone on failure, which is how integer() keeps its default. "$FFFFFFFF" gives
// -1 and "-$10" gives -16; a decimal number that does not fit an int is refused.
bool readInteger(QStringView text, int &value)
{
    const bool negative = text.startsWith(u'-');
    const QStringView digits = negative ? text.mid(1) : text;
    const int prefix = digits.startsWith(u'$')          ? 1
        : digits.startsWith(u"0x", Qt::CaseInsensitive) ? 2
                                                        : 0;
    if (prefix > 0) {
        bool ok = false;
        const uint bits = digits.mid(prefix).toUInt(&ok, 16); // a colour may use all 32
        if (ok)
            value = int(negative ? 0 - bits : bits);
        return ok;
    }
    qint64 number = 0;
    if (!toInteger(text, number) || number != int(number))
        return false;
    value = int(number);
    return true;
}

} // namespace

SettingsFile::SettingsFile(const QString &path, Kind kind) : m_path(path), m_kind(kind)
{
    read();
}

void SettingsFile::read()
{
    m_sections.clear();
    m_byName.clear();
    m_changed = false;

    QFile file(m_path);
    const bool isOpen = !m_path.isEmpty() && file.open(QIODevice::ReadOnly);
    const QByteArray bytes = isOpen ? file.readAll() : QByteArray();
    // A file that does not exist yet counts as readable, so update() may create it.
    m_readable = file.error() == QFile::NoError || !file.exists();
    m_encoding = QStringConverter::encodingForData(bytes);
    QString text = fromUtf8OrAnsi(bytes);
    // Without a byte-order mark, bytes that the ANSI form of the text does not reproduce make
    // update() write UTF-8 from now on.
    if (!m_encoding && toAnsi(text) != bytes)
        m_encoding = QStringConverter::Utf8;
    text.replace(u"\r\n"_qs, u"\n"_qs).replace(u'\r', u'\n');
    // content() ends every line with a break; without this, each round of reading and writing
    // would add an empty line.
    if (text.endsWith(u'\n'))
        text.chop(1);

    // The nameless first section exists even for an empty file and is not in m_byName. sections(),
    // content() and eraseSection() rely on it.
    Section *section = &m_sections.emplace_back();
    if (text.isEmpty())
        return;
    for (const QString &line : text.split(u'\n')) {
        const QString trimmed = line.trimmed();
        const qsizetype equals = trimmed.indexOf(u'=');
        if (trimmed.startsWith(u'[') && trimmed.endsWith(u']')) {
            // A repeated header leads back to the section of that name, so its lines join the
            // earlier ones.
            section = &findOrAdd(trimmed.mid(1, trimmed.size() - 2));
        } else if (equals < 1 || trimmed.startsWith(u';')) {
            section->lines.push_back({QString(), line});
        } else {
            const QString key = keyName(trimmed.left(equals));
            Line *&known = section->byKey[key.toCaseFolded()];
            if (!known) // of two equal keys the first one counts
                known = &section->lines.emplace_back(Line{key, trimmed.mid(equals + 1).trimmed()});
        }
    }
}

std::list<SettingsFile::Line>::iterator SettingsFile::Section::behindLastKey()
{
    // The base of a reverse iterator is the place behind the element found. With "a=1", an empty
    // line and "; note" that is the empty line; without keys it is the beginning.
    return std::find_if(lines.rbegin(), lines.rend(),
                        [](const Line &line) { return !line.key.isEmpty(); })
        .base();
}

SettingsFile::Section *SettingsFile::find(const QString &section) const
{
    return m_byName.value(sectionName(section).toCaseFolded());
}

SettingsFile::Line *SettingsFile::find(const QString &section, const QString &key) const
{
    const Section *found = find(section);
    return found ? found->byKey.value(keyName(key).toCaseFolded()) : nullptr;
}

SettingsFile::Section &SettingsFile::findOrAdd(const QString &section)
{
    const QString name = sectionName(section);
    // A reference to the table's own entry, null for a new name, so that assigning to it below
    // also registers the section.
    Section *&found = m_byName[name.toCaseFolded()];
    if (!found) {
        found = &m_sections.emplace_back();
        found->name = name;
    }
    return *found;
}

QStringList SettingsFile::sections() const
{
    QStringList names;
    for (auto section = std::next(m_sections.begin()); section != m_sections.end(); ++section)
        names.append(section->name);
    return names;
}

QStringList SettingsFile::keys(const QString &section) const
{
    QStringList names;
    if (const Section *found = find(section)) {
        for (const Line &line : found->lines) {
            if (!line.key.isEmpty())
                names.append(line.key);
        }
    }
    return names;
}

bool SettingsFile::hasSection(const QString &section) const
{
    return find(section) != nullptr;
}

bool SettingsFile::hasKey(const QString &section, const QString &key) const
{
    return find(section, key) != nullptr;
}

QString SettingsFile::text(const QString &section, const QString &key, const QString &missing) const
{
    const Line *line = find(section, key);
    return line ? line->value : missing;
}

int SettingsFile::integer(const QString &section, const QString &key, int missing) const
{
    int value = missing;
    readInteger(text(section, key), value);
    return value;
}

double SettingsFile::number(const QString &section, const QString &key, double missing) const
{
    double value = missing;
    const QString stored = text(section, key);
    if (!feedNumber(stored, value))
        userNumber(stored, value);
    return value;
}

bool SettingsFile::boolean(const QString &section, const QString &key, bool missing) const
{
    // Whatever integer other than 0 is stored counts as true.
    return integer(section, key, missing) != 0;
}

void SettingsFile::setText(const QString &section, const QString &key, const QString &value)
{
    beginChange();
    const QString stored = oneLine(value);
    if (Line *line = find(section, key)) {
        // An equal value ends the change here, so a direct file is not written again.
        if (line->value == stored)
            return;
        line->value = stored;
        return endChange();
    }

    std::list<Line> &above = m_sections.back().lines;
    // Sets a new section apart with an empty line, unless the last section has no lines or already
    // ends with an empty one.
    if (!find(section) && !above.empty() && !above.back().isBlank())
        above.emplace_back();

    Section &home = findOrAdd(section);
    const QString name = keyName(key);
    // The new key goes right behind the last one, before a trailing comment, and the table gets
    // the address of the inserted line.
    home.byKey[name.toCaseFolded()] = &*home.lines.insert(home.behindLastKey(), {name, stored});
    endChange();
}

void SettingsFile::setInteger(const QString &section, const QString &key, int value)
{
    setText(section, key, QString::number(value));
}

void SettingsFile::setNumber(const QString &section, const QString &key, double value)
{
    // Takes as few digits as read back to the same number, without an exponent: 0.1 is stored as
    // "0.1".
    setText(section, key, QString::number(value, 'f', QLocale::FloatingPointShortest));
}

void SettingsFile::setBoolean(const QString &section, const QString &key, bool value)
{
    setInteger(section, key, value);
}

void SettingsFile::deleteKey(const QString &section, const QString &key)
{
    beginChange();
    const Line *line = find(section, key);
    if (!line)
        return;
    Section *home = find(section);
    // The table entry must go before the line it points to is destroyed.
    home->byKey.remove(keyName(key).toCaseFolded());
    home->lines.remove_if([line](const Line &other) { return &other == line; });
    endChange();
}

void SettingsFile::eraseSection(const QString &section)
{
    beginChange();
    // take() also removes the name from the table, so no pointer to the erased section remains
    // there.
    const Section *known = m_byName.take(sectionName(section).toCaseFolded());
    if (!known)
        return;
    const auto erased = std::find_if(m_sections.begin(), m_sections.end(),
                                     [known](const Section &other) { return &other == known; });
    // The comment at its end belongs to the next section.
    const auto comment =
        std::find_if_not(erased->behindLastKey(), erased->lines.end(), std::mem_fn(&Line::isBlank));
    // The first section cannot be found by name, so there is one above. Empty lines directly
    // behind the last key go with the section; from the first other line on, the rest moves up.
    std::list<Line> &above = std::prev(erased)->lines;
    above.splice(above.end(), erased->lines, comment, erased->lines.end());
    m_sections.erase(erased);
    endChange();
}

void SettingsFile::beginChange()
{
    if (m_kind == Direct)
        read(); // others may have written meanwhile
}

void SettingsFile::endChange()
{
    m_changed = true;
    if (m_kind == Direct)
        save();
}

void SettingsFile::save()
{
    if (!update())
        reportFailure("Save settings", u"Could not write "_qs + m_path);
}

bool SettingsFile::update()
{
    if (!m_changed)
        return true;
    if (!m_readable)
        return false; // what could not be read would be lost

    const QString text = content();
    QByteArray bytes = toAnsi(text);
    // A text that does not survive the way through ANSI and back switches the file to UTF-8, and
    // later writes stay with it.
    if (!m_encoding && fromUtf8OrAnsi(bytes) != text)
        m_encoding = QStringConverter::Utf8;
    if (m_encoding)
        bytes = QStringEncoder(*m_encoding, QStringConverter::Flag::WriteBom)(text);

    // After a failed write the change stays pending, so the next update() tries again.
    m_changed = !writeFile(m_path, bytes);
    return !m_changed;
}

QString SettingsFile::content() const
{
    QString text;
    for (const Section &section : m_sections) {
        // Lines of the first section stand at the top without a header.
        if (&section != &m_sections.front())
            text += u'[' + section.name + u"]\r\n"_qs;
        for (const Line &line : section.lines)
            text += (line.key.isEmpty() ? line.value : line.key + u'=' + line.value) + u"\r\n"_qs;
    }
    return text;
}
