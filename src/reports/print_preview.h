#pragma once
#include <QDialog>
#include <functional>

class QPrinter;
class QPrintPreviewWidget;

/// Shows how a document comes out on paper, and prints it. Accepted: it was printed.
class PrintPreview : public QDialog {
public:
    /// Paints the pages on the printer, or on what stands for it on the screen.
    using Paint = std::function<void(QPrinter&)>;
    PrintPreview(QPrinter& printer, const QString& name, Paint paint);

private:
    void choosePrinter();

    QPrinter& m_printer;
    QPrintPreviewWidget* m_pages;
};
