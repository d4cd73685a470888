#pragma once
#include <array>

#include "reports/page/document.h"

/// Where sheets, receipts and labels were printed last on this PC: each kind of paper usually has a printer of its own.
class UsualPrinters {
public:
    UsualPrinters();
    /// Empty before the first print. It may have been removed since.
    QString of(const page::Paper& paper) const { return m_names[paper.flow]; }
    void remember(const page::Paper& paper, const QString& name);

private:
    QString m_file;
    std::array<QString, 3> m_names;
};
