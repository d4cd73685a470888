#pragma once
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
    LinkedPc() { start(); }
    ~LinkedPc() { stop(); }
    void start() {
        store = await(AppStore::openIn(folder.path()));
        runtime = std::make_unique<MainRuntime>(desktop);
        link = await(ShopLink::start(*store, *runtime));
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
    QByteArray records() const {
        JsonWriter json;
        writeSnapshot(json, store->data());
        return json.take();
    }

    QTemporaryDir folder;
    Desktop desktop;
    std::unique_ptr<AppStore> store;
    std::unique_ptr<MainRuntime> runtime;
    std::unique_ptr<ShopLink> link;
};

/// The invite as a PC in the same process can use it.
inline JoinInvite inviteOf(LinkedPc& main) {
    JoinInvite invite = await(main.link->addDevice());
    invite.addresses = {"127.0.0.1"};
    return invite;
}

/// Lets a PC into the shop; returns the digits that each screen showed.
inline std::pair<QString, QString> pair(LinkedPc& main, LinkedPc& member, const QString& name = "Counter") {
    QString there, here;
    const auto joining = member.link->join(inviteOf(main), name, [&](const QString& digits) { there = digits; });
    EXPECT_TRUE(becomes([&] { return bool(main.link->view().pending); }));
    if (const JoinRequestPtr request = main.link->view().pending) {
        here = request->digits;
        EXPECT_TRUE(becomes([&] { return !there.isEmpty(); }));
        main.link->answerJoin(request, true);
    }
    EXPECT_TRUE(becomes([&] { return member.is(MemberConnection::connected); }));
    return {here, there};
}
