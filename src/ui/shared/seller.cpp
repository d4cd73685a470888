#include "ui/shared/seller.h"

#include "l10n/sentence.h"
#include "ui/shared/common.h"
#include "ui/shared/shop.h"
#include "ui/shared/signature_pad.h"
#include "util/joined.h"

namespace ui {

View sellerOf(const UsedDevice& bought) {
    const Customer* customer = store().customer(bought.sellerId);
    const auto signature = [&] {
        return Column{{signedPaper({.file = store().mediaFile(bought.signature)}).height(90), dim(::tr("Seller signature"))}, 4};
    };
    return Column{{SectionTitle{::tr("Seller")}.pad(0, 6, 0, -8),
                   selectable(customer ? joined({customer->name, customer->phone, customer->address}) : QString()),
                   selectable(labelled(::tr("ID checked"), bought.idDocument)), when(!bought.signature.isEmpty(), signature)},
                  6};
}

}  // namespace ui
