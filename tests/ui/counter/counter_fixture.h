#pragma once
#include "models/format.h"
#include "support/check_in_fixture.h"
#include "support/desk_fixture.h"
#include "support/sample_records.h"
#include "ui/pages.h"

/// A Danish shop with half kroner as its smallest coin, whose prices include the tax.
class CounterTest : public DeskTest {
protected:
    CounterTest() {
        store->updateSettings([](AppSettings& s) {
            s.businessName = "Fixit";
            useKroner(s);
            s.documentLanguage = "en";
            s.cashRounding = 0.5;
            s.cashFloat = 500;
        });
        addAnna(*store);
        store->upsertItem(
            {.id = "cable", .name = "USB-C cable", .sku = "USB-1", .price = 99.95, .stock = 10, .barcode = "5701234567899"});
        store->upsertItem({.id = "glass", .name = "Screen glass", .sku = "GL-7", .price = 149, .stock = 1});
        store->upsertItem({.id = "cleaning", .kind = ItemKind::service, .name = "Cleaning", .price = 200});
    }
    /// A repair of Anna's phone, at a price with tax.
    QString addJob(double price) { return addRepair(*store, JobStatus::ready, price, {}); }
    Sale addSale(const QList<LineItem>& lines, const QString& method = "Card", const QString& customerId = {}) {
        return store->createSale(lines, method, customerId);
    }
    const Sale& sale(const QString& id) const { return *store->sales().find(id); }
    const Job& job(const QString& id) const { return *store->job(id); }
    int stock(const char* id) const { return store->item(id)->stock; }
    bool isEnabled(const QString& name) { return drive::find(desk, name) && drive::find(desk, name)->isEnabled(); }

    Printer printer;
};

/// Stands in for the shell: the counter, or the used devices of the purchases page.
class CounterWindow : public ui::Screen {
public:
    void show(bool usedDevices) {
        m_usedDevices = usedDevices;
        rebuild();
        drive::settle();
    }

protected:
    /// Tab goes in reading order, as in the program's own window.
    bool focusNextPrevChild(bool next) override {
        if (QWidget* stop = ui::nextTabStop(this, focusWidget(), next)) stop->setFocus(Qt::TabFocusReason);
        return true;
    }
    ui::View build() override { return m_usedDevices ? ui::Scroll{ui::usedDevicesView()} : ui::counterPage(); }

private:
    bool m_usedDevices = false;
};

class CounterPageTest : public CounterTest {
protected:
    ~CounterPageTest() override {
        ui::Navigator::of(&window).closeAll();
        drive::settle();
    }
    void open(QSize size = {1280, 900}) { drive::show(window, size); }
    void click(const QString& name) { drive::click(window, name); }
    void type(const QString& field, const QString& text) { drive::type(window, field, text); }
    bool shows(const QString& text) { return drive::shows(window, text); }
    bool isEnabled(const QString& name) { return drive::find(window, name) && drive::find(window, name)->isEnabled(); }
    void scan(const QString& code) { drive::scan(window, code); }

    CounterWindow window;
};
