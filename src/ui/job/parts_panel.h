#pragma once
#include "ui/shared/live_text.h"
#include "ui/shared/shop.h"

namespace ui {

/// The job's billable lines with their totals, and how the job is taxed. Once the job is
/// invoiced or cancelled the lines only tell.
class PartsPanel : public ShopScreen {
public:
    explicit PartsPanel(QString jobId);

protected:
    View build() override;

private:
    View addButton();
    View lineRow(const Job& job, const LineItem& line);
    View settings(const Job& job);

    Flow offerScanned(QString code);
    Flow editLine(LineItem line);
    void removeLine(const LineItem& line);
    bool mayDiscount(const LineItem& line);

    const QString m_jobId;
    LiveText m_taxRate, m_warranty;
};

}  // namespace ui
