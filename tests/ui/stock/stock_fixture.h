#pragma once
#include "reports/document_outlet.h"
#include "support/desk_fixture.h"
#include "ui/pages.h"

/// A shop with a service and parts of which some run low.
class StockTest : public DeskTest {
protected:
    StockTest() {
        setNow(DateTime::local(2026, 1, 10, 11));
        store->updateSettings([](AppSettings& s) {
            s.businessName = "Fix & Co";
            s.currency = "EUR";
            s.taxRate = 25;
        });
        store->addPriceItems(
            {{.id = "labour", .kind = ItemKind::service, .name = "Screen replacement", .price = 80},
             {.id = "battery",
              .name = "Battery P5",
              .sku = "BAT-5",
              .deviceType = DeviceType::phone,
              .price = 49.5,
              .cost = 12.345,
              .stock = 1,
              .minStock = 2,
              .supplier = "Partsline",
              .notes = "original",
              .barcode = "4006381333931",
              .location = "B3"},
             {.id = "cable", .name = "cable USB", .price = 9, .cost = 2, .stock = 12},
             {.id = "keys", .name = "Keyboard", .deviceType = DeviceType::laptop, .stock = 0, .minStock = 0}});
    }
    const PriceItem& item(const QString& id) { return *store->item(id); }
    void sell(const QString& itemId) { store->createSale({{.qty = 1, .unitPrice = 1, .itemId = itemId}}, "Cash"); }

    /// A page, or a part of one, in a window of its own.
    class Shell : public ui::Screen {
    public:
        explicit Shell(ui::View (*page)()) : m_page(page) {}
        ui::View build() override { return ui::Column{{m_page().expand()}}; }

    private:
        ui::View (*const m_page)();
    };
};

/// The user's mail program.
class MailProgram : public DocumentOutlet {
public:
    MailProgram() { replace(this); }
    ~MailProgram() override { replace(nullptr); }
    QCoro::Task<bool> print(FinishedDocument document) override {
        printed << document.fileName;
        co_return true;
    }
    QCoro::Task<bool> share(QString path, QUrl message) override {
        if (!message.isEmpty()) messages << message;
        files << QFileInfo(path).fileName();
        if (std::exchange(fails, false)) throw std::runtime_error("no mail");
        co_return takesFiles;
    }
    QCoro::Task<> reveal(QString) override { co_return; }

    QStringList printed, files;
    QList<QUrl> messages;
    bool takesFiles = true, fails = false;
};
