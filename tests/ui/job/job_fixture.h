#pragma once
#include "support/sample_records.h"
#include "support/ui_fixture.h"
#include "ui/job/job_page.h"
#include "ui/shared/common.h"

/// The page of a job on Anna's phone.
class JobPageTest : public ScreenTest {
protected:
    JobPageTest() {
        store->updateSettings([](AppSettings& s) {
            s.technicians = {"Mia", "Jonas"};
            s.defaultTechnician = "Mia";
        });
        addAnna(*store);
        store->upsertDevice({.id = "phone",
                             .customerId = "anna",
                             .type = DeviceType::phone,
                             .brand = "Acme",
                             .model = "One",
                             .serial = "F2LXK81"});
        id = store->createJob("anna", "phone", "Cracked screen\nafter a fall").id;
    }
    ~JobPageTest() override {
        if (page) ui::Navigator::of(page.get()).closeAll();
        drive::settle();
        page.reset();
        drive::settle();
    }

    /// The shop is locked from now on. Mia owns it; Jonas, who is there, has no rights.
    void signInJonas() {
        for (const char* person : {"Mia", "Jonas"}) await(store->setPin(person, "1234"));
        store->updateSettings([](AppSettings& s) {
            s.staffLock = true;
            s.staff["Mia"].owner = true;
            s.staff["Jonas"].owner = false;
        });
        ASSERT_TRUE(await(store->signIn("Jonas", "1234")));
    }
    const Job& job() { return *store->job(id); }
    void edit(const std::function<void(Job&)>& change) {
        store->editJob(id, change);
        drive::settle();
    }
    void open(ui::JobTab tab = ui::JobTab::overview, QSize size = {1280, 1000}) {
        page = std::make_unique<ui::JobPage>(id, tab);
        drive::show(*page, size);
    }
    void click(const QString& name) { drive::click(*page, name); }
    /// One of several controls with the same name, counted from the top.
    QWidget* nth(const QString& name, int place) {
        QList<QWidget*> all = drive::findAll(*page, name);
        std::ranges::stable_sort(all, {}, [&](QWidget* widget) { return widget->mapTo(page.get(), QPoint()).y(); });
        return all.value(place);
    }
    void clickNth(const QString& name, int place) {
        QTest::mouseClick(nth(name, place), Qt::LeftButton);
        drive::settle();
    }
    void type(const QString& field, const QString& text) { drive::type(*page, field, text); }
    void choose(const QString& control, const QString& option) { drive::choose(*page, control, option); }
    bool shows(const QString& text) { return drive::shows(*page, text); }
    bool isOn(const QString& name) { return drive::isOn(*page, name); }

    QString id;
    std::unique_ptr<ui::JobPage> page;
};
