#pragma once
#include <QCoroTask>
#include <QDialog>

#include "reports/finished_document.h"

class QLabel;
class QPrinter;

/// Shows how a document comes out on paper, and prints it. Accepted: it was printed.
class PrintPreview : public QDialog {
public:
    PrintPreview(QPrinter& printer, const FinishedDocument& document);
    void reject() override;  ///< not while it prints

private:
    void choosePrinter();
    QCoro::Task<> print();
    void tellFailure();

    QPrinter& m_printer;
    const FinishedDocument m_document;
    QWidget* m_buttons;
    QLabel* m_note;
    bool m_isPrinting = false;
};
