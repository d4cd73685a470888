#pragma once
#include "ui/kit/kit.h"

/// What the parts of the counter use of each other. Other areas reach it through ui/pages.h.
namespace ui {

Task<> shareSaleReceipt(QWidget* from, QString saleId);

}  // namespace ui
