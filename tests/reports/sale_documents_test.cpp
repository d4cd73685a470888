#include "reports/sale_documents.h"

#include "pdf.h"
#include "sample_job.h"
#include "support/store_fixture.h"

namespace {

/// A shop that prints its counter's documents.
class SaleDocuments : public StoreTest {
protected:
    SaleDocuments() {
        const SampleJob sample;
        store->updateSettings([&](AppSettings& shop) {
            shop = sample.records.shop.settings;
            shop.logoFile.clear();
            shop.currency = "DKK";
            shop.currencySymbol = "kr";
            shop.taxRate = 25;
            shop.loyaltyEvery = shop.pointValue = 1;
            shop.reviewUrl = "https://review.example.com/nordlys";
        });
        Customer customer = *sample.records.customer;
        customer.id = "customer";
        customer.points = 12.7;
        store->upsertCustomer(customer);
    }
    void print(ReceiptFormat format) {
        store->updateSettings([&](AppSettings& shop) { shop.receiptFormat = format; });
    }
};

Sale soldForCash() {
    Sale sale{.number = "R-2026-0007", .at = DateTime::local(2026, 3, 5, 14, 2)};
    sale.lines = {{.description = "USB-C cable, braided, 2 m", .qty = 2, .unitPrice = 29.99},
                  {.description = "Cleaning", .qty = 0.25, .unitPrice = 160, .isPart = false}};
    sale.method = "Cash";
    sale.customerId = "customer";
    sale.seller = "Maja";
    sale.taxRate = 25;
    sale.tendered = 120;
    sale.rounding = 0.02;
    return sale;
}

}  // namespace

TEST_F(SaleDocuments, AReceiptFitsEveryPaper) {
    for (const ReceiptFormat format : valuesOf<ReceiptFormat>()) {
        print(format);
        const FinishedDocument receipt = saleReceipt(*store, soldForCash());
        keepPicture(pictureOf(receipt.pdf, 0, 150), "receipt-" + nameOf(format));
    }
}
