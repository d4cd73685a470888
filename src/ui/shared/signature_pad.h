#pragma once
#include <QPolygonF>

#include "ui/kit/kit.h"

namespace ui {

/// Lets a customer sign below a statement. The signature is a PNG with a transparent
/// background, twice the size of the pad; empty when nobody signed.
Task<QByteArray> captureSignature(Caller from, QString statement, QString title);

/// What a customer signed, and the terms accepted by it.
struct Acceptance {
    QByteArray signature;  ///< empty: nobody signed
    QStringList terms;
};
/// The same with terms, of which each can be left out before.
Task<Acceptance> captureAcceptance(Caller from, QString statement, QStringList terms, QString title);

/// What this picture holds of it, on white paper.
View signedPaper(Image signature);

/// What was written on a pad.
class Ink {
public:
    void press(QPointF at) { m_strokes.push_back({at}); }
    void move(QPointF at);
    void add(const QPolygonF& stroke) { m_strokes.push_back(stroke); }
    void clear() { m_strokes.clear(); }
    /// Dots alone are no signature.
    bool isEmpty() const;

    void paint(QPainter& painter) const;
    QByteArray png(QSizeF pad) const;

private:
    std::vector<QPolygonF> m_strokes;
};

}  // namespace ui
