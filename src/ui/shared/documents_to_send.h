#pragma once
#include <QStringList>

#include "ui/shared/notifier.h"

namespace ui {

/// The numbers of invoices and receipts that a customer holds under a temporary number. The shop
/// network, which gave them their real ones, lists them here; whoever has sent one takes it out.
inline Notifier<QStringList>& documentsToSend() {
    static auto* numbers = new Notifier<QStringList>;  // outlives every widget that listens
    return *numbers;
}

}  // namespace ui
