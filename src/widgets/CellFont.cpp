#include "CellFont.h"

#include <QGlyphRun>
#include <QPainter>
#include <QVarLengthArray>

#include <cmath>
#include <numeric>

CellFont::CellFont(const QFont &font)
    : m_font(font), m_metrics(font), m_rawFont(QRawFont::fromFont(font))
{
    const QFontMetricsF metrics(font);
    for (char16_t code = u' '; code < m_glyphs.size(); ++code) {
        const QChar letter(code);
        Glyph &glyph = m_glyphs[code];
        int found = 1;
        if (letter.isPrint() && m_rawFont.glyphIndexesForChars(&letter, 1, &glyph.index, &found))
            glyph.width = metrics.horizontalAdvance(letter);
    }
}

bool CellFont::isSimple(const QString &text) const
{
    return std::ranges::all_of(text, [this](QChar letter) {
        return letter.unicode() < m_glyphs.size() && m_glyphs[letter.unicode()].index;
    });
}

int CellFont::width(const QString &text) const
{
    if (!isSimple(text))
        return m_metrics.horizontalAdvance(text);
    return int(std::ceil(
        std::accumulate(text.begin(), text.end(), qreal(0), [this](qreal width, QChar letter) {
            return width + m_glyphs[letter.unicode()].width;
        })));
}

QString CellFont::elided(const QString &text, int room) const
{
    return m_metrics.elidedText(text, Qt::ElideRight, room);
}

void CellFont::draw(QPainter &painter, QPoint corner, const QString &text) const
{
    QPointF position = corner + QPoint(0, m_metrics.ascent());
    if (!isSimple(text)) {
        painter.setFont(m_font);
        painter.drawText(position, text);
        return;
    }
    QVarLengthArray<quint32, 32> indexes(text.size());
    QVarLengthArray<QPointF, 32> positions(text.size());
    for (qsizetype i = 0; i < text.size(); ++i) {
        const Glyph &glyph = m_glyphs[text[i].unicode()];
        indexes[i] = glyph.index;
        positions[i] = position;
        position.rx() += glyph.width;
    }
    QGlyphRun run;
    run.setRawFont(m_rawFont);
    run.setRawData(indexes.constData(), positions.constData(), int(text.size()));
    painter.drawGlyphRun({}, run);
}
