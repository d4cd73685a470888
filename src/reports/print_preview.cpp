#include "reports/print_preview.h"

#include <QHBoxLayout>
#include <QPrintDialog>
#include <QPrintPreviewWidget>
#include <QPushButton>
#include <QScreen>
#include <QShortcut>
#include <QVBoxLayout>

#include "l10n/l10n.h"

PrintPreview::PrintPreview(QPrinter& printer, const QString& name, Paint paint)
    : m_printer(printer), m_pages(new QPrintPreviewWidget(&printer)) {
    setWindowTitle(name);
    resize(screen()->availableSize() * 0.8);
    connect(m_pages, &QPrintPreviewWidget::paintRequested, this, [paint](QPrinter* target) { paint(*target); });
    m_pages->setViewMode(QPrintPreviewWidget::AllPagesView);
    m_pages->fitInView();

    auto* buttons = new QHBoxLayout;
    const auto addButton = [&](const QString& text, auto action) {
        auto* button = new QPushButton(text);
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, action);
        buttons->addWidget(button);
        return button;
    };
    const auto addZoom = [&](const QString& sign, const QString& title, QKeySequence::StandardKey keys, auto zoom) {
        QPushButton* button = addButton(sign, zoom);
        button->setToolTip(title);
        button->setAccessibleName(title);
        connect(new QShortcut(keys, this), &QShortcut::activated, this, zoom);
    };
    addZoom("−", ::tr("Zoom out"), QKeySequence::ZoomOut, [this] { m_pages->zoomOut(); });
    addZoom("+", ::tr("Zoom in"), QKeySequence::ZoomIn, [this] { m_pages->zoomIn(); });
    buttons->addStretch();
    addButton(::tr("Close"), [this] { reject(); });
    QPushButton* print = addButton(::tr("Print"), [this] { choosePrinter(); });
    print->setDefault(true);
    print->setFocus();
    connect(new QShortcut(QKeySequence::Print, this), &QShortcut::activated, this, [this] { choosePrinter(); });

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(m_pages, 1);
    layout->addLayout(buttons);
}

void PrintPreview::choosePrinter() {
    auto* choice = new QPrintDialog(&m_printer, this);
    choice->setAttribute(Qt::WA_DeleteOnClose);
    connect(choice, qOverload<>(&QDialog::accepted), this, [this] {
        m_pages->print();
        accept();
    });
    choice->open();
}
