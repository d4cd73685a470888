#pragma once
#include <QCoroTask>
#include <QUrl>

#include "reports/finished_document.h"

/// The ways in which the system takes a finished document. Tests put their own in place.
class DocumentOutlet {
public:
    virtual ~DocumentOutlet() = default;
    /// Shows a preview from which the user prints; true when they did.
    virtual QCoro::Task<bool> print(FinishedDocument document) = 0;
    /// Hands a saved file to the user's mail program as an attachment; false when none took it. The message may be begun
    /// by a mailto link.
    virtual QCoro::Task<bool> share(QString path, QUrl message) = 0;
    /// Shows a file in the file manager.
    virtual QCoro::Task<> reveal(QString path) = 0;

    static DocumentOutlet& current();
    static void replace(DocumentOutlet* outlet);  ///< nullptr brings the system's back
};
