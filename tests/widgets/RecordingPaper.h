/*
 * Stands in for a PDF writer and keeps a list of what is painted instead of producing a document.
 * Its paint engine remembers the rectangles as they are drawn and, for each text, looks up the one
 * that it stands in. The result is one vector of texts per page, in the order of drawing, which
 * tests read after printing.
 */
#pragma once

#include <QBuffer>
#include <QPaintEngine>
#include <QPainter>
#include <QPdfWriter>

#include <vector>

/// Paper that notes what is printed on it: texts, and the boxes that they stand in.
class RecordingPaper : public QPdfWriter
{
public:
    struct Text
    {
        QString text;
        QRectF box;
        QColor fill;
        double pointSize;
    };
    using Page = std::vector<Text>;

    RecordingPaper() : QPdfWriter(&m_buffer), m_engine(pages) {}
    // Filled by the engine through a reference: the start of painting adds the first page, and
    // each newPage() one more.
    std::vector<Page> pages;

    bool newPage() override
    {
        pages.emplace_back();
        return true;
    }

protected:
    // The method is const but has to return a changeable engine, hence the mutable member.
    QPaintEngine *paintEngine() const override { return &m_engine; }

private:
    class Engine : public QPaintEngine
    {
    public:
        explicit Engine(std::vector<Page> &pages) : QPaintEngine(AllFeatures), m_pages(pages) {}
        bool begin(QPaintDevice *) override
        {
            m_pages.emplace_back();
            return true;
        }
        bool end() override { return true; }
        void updateState(const QPaintEngineState &) override {}
        void drawPixmap(const QRectF &, const QPixmap &, const QRectF &) override {}
        void drawRects(const QRectF *rects, int count) override
        {
            // Keeps only the last rectangle of a call, with the brush that the painter has at this
            // moment.
            m_boxes.push_back({rects[count - 1], painter()->brush().color()});
        }
        void drawTextItem(const QPointF &place, const QTextItem &item) override
        {
            // Searches from the newest box backwards, so a cell drawn on top of a larger
            // background is found before that background. A text outside all boxes gets an empty
            // box and an invalid colour.
            const auto box = std::find_if(m_boxes.rbegin(), m_boxes.rend(), [&](const Box &box) {
                return box.place.contains(place);
            });
            const auto [around, fill] = box == m_boxes.rend() ? Box() : *box;
            m_pages.back().push_back({item.text(), around, fill, item.font().pointSizeF()});
        }
        Type type() const override { return User; }

    private:
        struct Box
        {
            QRectF place;
            QColor fill;
        };
        std::vector<Page> &m_pages;
        std::vector<Box> m_boxes; ///< drawn so far
    };

    QBuffer m_buffer;
    mutable Engine m_engine;
};
