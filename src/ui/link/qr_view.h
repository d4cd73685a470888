#pragma once
#include "ui/kit/kit.h"

namespace ui {

class QrWidget : public QWidget {
public:
    void show(const QString& data, int size);
    QSize sizeHint() const override { return {m_size, m_size}; }

protected:
    void paintEvent(QPaintEvent*) override;

private:
    QString m_data;
    int m_size = 220;
    QImage m_code;  // a pixel for each module; none when the text is too long
};

/// A text as a QR code, to be scanned from the screen. Name it for those who cannot see it.
struct QrView {
    QString data;
    int size = 220;
    UI_ELEMENT(QrWidget)
};

}  // namespace ui
