#pragma once
#include <gtest/gtest.h>
#include <QTemporaryDir>
#include <memory>

#include "link/crypto.h"
#include "link/shop_link.h"
#include "link/shop_records.h"
#include "support/await.h"

/// Runs the event loop until something holds; false when it doesn't within so many seconds.
inline bool becomes(const std::function<bool()>& holds, int seconds = 10) {
    const QDeadlineTimer patience(std::chrono::seconds{seconds});
    while (!holds() && !patience.hasExpired()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 20);
    return holds();
}

/// A desktop that does what it is asked, and remembers it.
struct Desktop : PlatformRuntimeHooks {
    bool showTray(const QString& label) override { return tray = label, hasTray; }
    void hideTray() override { tray.clear(); }
    void setLaunchAtStartup(bool on) override { startsWithComputer = on; }
    bool hasTray = true, startsWithComputer = false;
    QString tray;
};

/// A PC with the program on it, as real as one process allows: its own folder, and sockets to the others.
struct LinkedPc {
    explicit LinkedPc(const QString& path = {}) : path(path.isEmpty() ? folder.path() : path) { start(); }
    ~LinkedPc() { stop(); }
    void start() {
        store = await(AppStore::openIn(path));
        link = ShopLink::start(*store, desktop);
    }
    void stop() {
        if (!store) return;
        await(link->close());
        await(store->close());
        link.reset();
        store.reset();
    }
    AppStore* operator->() const { return store.get(); }
    bool is(MemberConnection connection) const { return link->view().connection == connection; }
    /// The text of every record. Their order in the lists may differ between PCs.
    QByteArray records() const {
        QByteArrayList records;
        for (const RecordEdit& record : editsBetween({}, store->data()))
            records << record.key.collection.toUtf8() + '/' + record.key.id.toUtf8() + ' ' + record.now;
        std::ranges::sort(records);
        return records.join('\n');
    }

    QTemporaryDir folder;
    const QString path;
    Desktop desktop;
    std::unique_ptr<AppStore> store;
    std::unique_ptr<ShopLink> link;
};

/// The invite as a PC in the same process can use it.
inline JoinInvite inviteOf(LinkedPc& main) {
    JoinInvite invite = await(main.link->addPc());
    invite.addresses = {"127.0.0.1"};
    return invite;
}

/// Lets a PC into the shop; returns the digits that each screen showed.
inline std::pair<QString, QString> pair(LinkedPc& main, LinkedPc& member, const QString& name = "Counter", int port = 0) {
    QString there, here;
    JoinInvite invite = inviteOf(main);
    if (port) invite.port = port;
    const auto joining = member.link->join(invite, name, {[&](const QString& digits) { there = digits; }});
    EXPECT_TRUE(becomes([&] { return bool(main.link->view().pending); }));
    if (const JoinRequestPtr request = main.link->view().pending) {
        here = request->digits;
        EXPECT_TRUE(becomes([&] { return !there.isEmpty(); }));
        main.link->answerJoin(request, true);
    }
    EXPECT_TRUE(becomes([&] { return member.is(MemberConnection::connected); }));
    return {here, there};
}
