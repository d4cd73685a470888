#pragma once
#include <vector>

#include "reports/page/block.h"

/// The measured forms of the blocks that hold others: how they paint and where they break.
namespace page {

/// Heights and widths are sums of doubles: what misses by less than this fits.
constexpr double kTolerance = 0.01;

class SpaceLaid : public Laid {
public:
    using Laid::Laid;
    void paint(QPainter&, QPointF) const override {}
    Split split(double room, bool must) const override { return {must ? std::make_shared<SpaceLaid>(room) : nullptr, nullptr}; }
    bool isSpace() const override { return true; }
    LaidPtr atHead() const override { return nullptr; }
};

class RuleLaid : public Laid {
public:
    RuleLaid(double width, double thickness, QColor color) : Laid(thickness), m_width(width), m_color(color) {}
    void paint(QPainter& painter, QPointF at) const override;

private:
    double m_width;
    QColor m_color;
};

class ColumnLaid : public Laid {
public:
    struct Part {
        LaidPtr laid;
        bool leadsNext = false;
    };
    ColumnLaid(std::vector<Part> parts, double gap);
    void paint(QPainter& painter, QPointF at) const override;
    Split split(double room, bool must) const override;
    LaidPtr atHead() const override { return tail(0); }

private:
    size_t withoutLeaders(size_t end) const;
    LaidPtr head(size_t end, const LaidPtr& brokenTop = nullptr) const;
    LaidPtr tail(size_t begin, const LaidPtr& brokenRest = nullptr) const;

    std::vector<Part> m_parts;
    double m_gap;
};

class RowLaid : public Laid {
public:
    struct Cell {
        double x;
        LaidPtr laid;
    };
    RowLaid(std::vector<Cell> cells, Level level, bool even = false);
    void paint(QPainter& painter, QPointF at) const override;
    Split split(double room, bool must) const override;

private:
    std::vector<Cell> m_cells;
    Level m_level;
    bool m_even;  ///< boxes are all as high as the highest
};

class BoxLaid : public Laid {
public:
    BoxLaid(const BoxStyle& style, double width, LaidPtr content, double least = 0);
    void paint(QPainter& painter, QPointF at) const override;
    Split split(double room, bool must) const override;
    LaidPtr raised(double height) const override { return std::make_shared<BoxLaid>(m_style, m_width, m_content, height); }

private:
    BoxStyle m_style;
    double m_width;
    LaidPtr m_content;
};

/// Is broken only at the head of a page, that is, when one page cannot hold it.
class TogetherLaid : public Laid {
public:
    explicit TogetherLaid(LaidPtr content) : Laid(content->height()), m_content(std::move(content)) {}
    void paint(QPainter& painter, QPointF at) const override { m_content->paint(painter, at); }
    Split split(double room, bool must) const override { return must ? m_content->split(room, true) : Split{}; }
    LaidPtr atHead() const override {
        const LaidPtr content = m_content->atHead();
        return content ? std::make_shared<TogetherLaid>(content) : nullptr;
    }

private:
    LaidPtr m_content;
};

/// Repeats its head on every page that the body goes on to.
class HeadedLaid : public Laid {
public:
    HeadedLaid(LaidPtr head, LaidPtr body)
        : Laid(head->height() + body->height()), m_head(std::move(head)), m_body(std::move(body)) {}
    void paint(QPainter& painter, QPointF at) const override;
    Split split(double room, bool must) const override;

private:
    LaidPtr m_head, m_body;
};

}  // namespace page
