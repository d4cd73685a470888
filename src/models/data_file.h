#pragma once
#include <QByteArray>

#include "models/appointment.h"
#include "models/cash_up.h"
#include "models/customer.h"
#include "models/device.h"
#include "models/invoice.h"
#include "models/job.h"
#include "models/manual.h"
#include "models/records.h"
#include "models/sale.h"
#include "models/settings.h"
#include "models/stock.h"
#include "models/time_entry.h"
#include "models/used_device.h"

/// All data of a shop, as the data file holds it. Copying it copies handles.
struct ShopData {
    std::optional<DateTime> savedAt;
    QString pcName;  ///< of the PC that wrote the file
    QString pcId;
    QString writeId;
    QByteArray link;  ///< what the shop network has to keep with the records, one JSON object; empty: nothing
    bool isOfLaterVersion = false;  ///< there was more in the file than this version knows

    AppSettings settings;
    Records<Customer> customers;
    Records<Device> devices;
    Records<Job> jobs;
    Records<PriceItem> items;
    Records<Sale> sales;
    Records<CashUp> cashUps;
    Records<Purchase> purchases;
    Records<CombinedInvoice> invoices;
    Records<ActivityEntry> activity;
    Records<ManualEntry> manuals;
    Records<PurchaseOrder> orders;
    Records<TimeEntry> timeEntries;
    Records<TodayNote> todayNotes;
    Records<GiftCard> giftCards;
    Records<UsedDevice> usedDevices;
    Records<Appointment> appointments;
    Records<SelfCheckIn> selfCheckIns;

    /// Calls visit(key, list) for the seventeen lists, in the order of the data file.
    template <class Self, class Visit>
    static void eachList(Self& data, Visit&& visit) {
        visit("customers", data.customers);
        visit("devices", data.devices);
        visit("jobs", data.jobs);
        visit("items", data.items);
        visit("sales", data.sales);
        visit("cashUps", data.cashUps);
        visit("purchases", data.purchases);
        visit("invoices", data.invoices);
        visit("activity", data.activity);
        visit("manuals", data.manuals);
        visit("orders", data.orders);
        visit("timeEntries", data.timeEntries);
        visit("todayNotes", data.todayNotes);
        visit("giftCards", data.giftCards);
        visit("usedDevices", data.usedDevices);
        visit("appointments", data.appointments);
        visit("selfCheckIns", data.selfCheckIns);
    }
    /// Calls visit(key, list of a, list of b) for each of them.
    template <class A, class B, class Visit>
    static void eachPair(A& a, B& b, Visit&& visit) {
        eachList(a, [&]<class ListA>(const char* key, ListA& listA) {
            eachList(b, [&]<class ListB>(const char*, ListB& listB) {  // no two lists hold the same kind of record
                if constexpr (std::is_same_v<std::remove_const_t<ListA>, std::remove_const_t<ListB>>) visit(key, listA, listB);
            });
        });
    }
};

/// Whether there is anything that somebody recorded; a log of nothing is nothing.
bool holdsRecords(const ShopData& data);

/// Of what the shop network keeps with the records, only how far they had come in the main computer's journal.
QByteArray placeInJournal(const QByteArray& link);

/// Reads a data file record by record. Whatever is missing or wrong inside takes its default;
/// a text that is no JSON object throws JsonError (util/json.h).
/// `isShop` tells whether there is a list of customers, which no data file lacks.
ShopData readShopData(QByteArrayView json, bool* isShop = nullptr);
/// Without secrets, passwords, keys, PINs and unlock codes are written empty.
void writeShopData(JsonWriter& out, const ShopData& data, bool secrets = true);
