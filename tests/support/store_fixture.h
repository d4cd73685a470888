#pragma once
#include <gtest/gtest.h>
#include <QTemporaryDir>

#include "store/app_store.h"
#include "support/await.h"

using std::chrono::days;

/// An open store in a folder of its own, which goes with the test.
class StoreTest : public testing::Test {
protected:
    StoreTest() : store(open()) {}
    ~StoreTest() override { setClock(nullptr); }

    /// A further run of the program on the same folder.
    std::unique_ptr<AppStore> open() { return await(AppStore::openIn(folder.path())); }
    /// Ends this run and starts the next one.
    void restart() {
        await(store->close());
        store.reset();
        store = open();
    }
    /// Stops the clock at a moment.
    void setNow(DateTime moment) {
        s_now = moment;
        setClock([] { return s_now; });
    }
    void passTime(DateTime::Duration time) { setNow(DateTime::now() + time); }
    static Payment paying(double amount, const QString& method) { return {.amount = amount, .method = method}; }
    QString path(const QString& name) const { return folder.filePath(name); }

    QTemporaryDir folder;
    std::unique_ptr<AppStore> store;

private:
    static inline DateTime s_now;
};
