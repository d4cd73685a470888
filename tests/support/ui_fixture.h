#pragma once
#include "support/kit_driver.h"
#include "support/store_fixture.h"
#include "ui/shared/common.h"
#include "ui/shared/files.h"
#include "ui/shared/shop.h"

/// Screens of a shop whose store lies in a folder of its own.
class ScreenTest : public StoreTest {
protected:
    ScreenTest() {
        ui::setStore(store.get());
        ui::setFriendlyError([](const std::exception_ptr& error) { return ui::friendlyError(error); });
    }
    /// Who waited for a page that went with its window still needs the store.
    ~ScreenTest() override {
        drive::settle();
        ui::setStore(nullptr);
    }
};

/// Somebody who chooses these files whenever they are asked.
class Chooser : public ui::FileDialogs {
public:
    explicit Chooser(QStringList chosen = {}) : paths(std::move(chosen)) { replace(this); }
    ~Chooser() override { replace(nullptr); }
    ui::Task<QStringList> open(ui::Caller, ui::FileGroup, bool, QString) override {
        co_return QStringList(paths);  // a task moves from what it is given by name
    }
    ui::Task<QString> save(ui::Caller, ui::FileGroup, QString path) override { co_return paths.value(0, path); }
    ui::Task<QString> chooseFolder(ui::Caller) override { co_return paths.value(0); }
    QStringList paths;
};
