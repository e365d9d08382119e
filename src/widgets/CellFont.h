#pragma once

#include <QFont>
#include <QFontMetrics>
#include <QRawFont>
#include <QString>

#include <array>

class QPainter;

/// Measures and draws the short texts of cells. The glyphs of Latin letters are looked up once
/// instead of laying out every text; a text with others goes the usual way.
class CellFont
{
public:
    explicit CellFont(const QFont &font);

    int height() const { return m_metrics.height(); }
    int width(const QString &text) const;
    QString elided(const QString &text, int room) const;
    /// In the painter's pen, from the top left corner of the text on.
    void draw(QPainter &painter, QPoint corner, const QString &text) const;

private:
    bool isSimple(const QString &text) const;

    struct Glyph
    {
        quint32 index = 0; ///< 0 when the font lacks it
        qreal width = 0;
    };
    QFont m_font;
    QFontMetrics m_metrics;
    QRawFont m_rawFont;
    std::array<Glyph, 0x180> m_glyphs;
};
