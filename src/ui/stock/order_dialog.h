#pragma once
#include "models/stock.h"
#include "ui/kit/kit.h"

namespace ui {

QColor orderColor(OrderStatus status);

/// Drafts an order, sends it to the supplier and books what arrives. A new one is stored once it is saved there.
Task<> showOrderDialog(Caller from, PurchaseOrder order);

/// Asks what arrived of an order and books it; true when something was booked.
Task<bool> receiveDelivery(Caller from, QString orderId);

}  // namespace ui
