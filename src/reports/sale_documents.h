#pragma once
#include "reports/finished_document.h"

class AppStore;
struct CashUp;
struct CombinedInvoice;
struct CreditNote;
struct GiftCard;
struct Job;
struct PriceItem;
struct PurchaseOrder;
struct Sale;

// The documents of the counter, of purchases and of customers with several jobs.

FinishedDocument saleReceipt(const AppStore& store, const Sale& sale);
FinishedDocument dayReport(const AppStore& store, const CashUp& cashUp);
FinishedDocument giftCardPaper(const AppStore& store, const GiftCard& card);
/// Of a job or of a sale: the other is null.
FinishedDocument creditNotePaper(const AppStore& store, const CreditNote& note, const Job* job, const Sale* sale);
FinishedDocument priceTags(const AppStore& store, const QList<PriceItem>& items);
FinishedDocument purchaseOrderPaper(const AppStore& store, const PurchaseOrder& order);
FinishedDocument combinedInvoicePaper(const AppStore& store, const CombinedInvoice& invoice);
