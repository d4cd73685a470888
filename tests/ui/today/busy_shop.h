#pragma once
#include "support/ui_fixture.h"
#include "ui/pages.h"
#include "ui/shared/ui_prefs.h"

/// The Today page of a shop on a Wednesday afternoon.
class TodayTest : public ScreenTest {
protected:
    TodayTest() {
        ui::uiPrefs().load(folder.path());
        setNow(DateTime::local(2026, 3, 18, 15, 20));
        store->updateSettings([](AppSettings& settings) {
            settings.businessName = "Corner Repairs";
            settings.technicians = {"Mia Holm", "Ben"};
            settings.defaultTechnician = "Mia Holm";
        });
        Customer anna{.id = "anna", .name = "Anna Berg", .phone = "+45 20 30 40 50"}, bo{.id = "bo", .name = "Bo Lund"};
        store->addCustomers({anna, bo});
        store->upsertDevice({.id = "phone", .customerId = "anna", .type = DeviceType::phone, .brand = "Acme", .model = "One"});
        store->upsertDevice({.id = "laptop", .customerId = "bo", .type = DeviceType::laptop, .brand = "Zen", .model = "Book 14"});
    }
    ~TodayTest() override {
        if (page) ui::Navigator::of(page.get()).closeAll();
        drive::settle();
        page.reset();
        ui::jobFilterRequest().take();
        ui::shellGoTo().take();
    }

    /// A job of Anna's phone, or of Bo's laptop.
    QString add(JobStatus status, const std::function<void(Job&)>& edit = {}, bool laptop = false, double price = 0) {
        const QString id = store->createJob(laptop ? "bo" : "anna", laptop ? "laptop" : "phone", "Broken screen").id;
        if (price > 0) store->addLine(id, {.description = "Screen", .qty = 1, .unitPrice = price});
        store->setStatus(id, status);
        if (edit) store->editJob(id, edit);
        return id;
    }
    void show(QSize size = {1280, 800}) {
        page = std::make_unique<Window>();
        drive::show(*page, size);
    }
    void lock(const QString& person) {
        for (const char* name : {"Mia Holm", "Ben"}) await(store->setPin(name, "1234"));
        store->updateSettings([](AppSettings& settings) {
            settings.staffLock = true;
            settings.staff["Mia Holm"].owner = true;
            settings.staff["Ben"].owner = false;
            settings.staff["Ben"].permissions = {};
        });
        if (!person.isEmpty()) ASSERT_TRUE(await(store->signIn(person, "1234")));
        drive::settle();
    }
    bool shows(const QString& text) { return drive::shows(*page, text); }
    int topOf(const QWidget* widget) const { return widget->mapTo(page.get(), QPoint()).y(); }
    /// Of several controls with the same name.
    QWidget* highest(const QString& name) const {
        return std::ranges::min(drive::findAll(*page, name), {}, [this](const QWidget* each) { return topOf(each); });
    }
    void click(const QString& name) { drive::click(*page, name); }

    class Window : public ui::Screen {
        ui::View build() override { return ui::todayPage(); }
    };
    std::unique_ptr<Window> page;
};
