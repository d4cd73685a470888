/*
 * Checks that what links one PC to others outlives storage and transport: the link state through
 * its file, an invite through its QR text, and the names of apart PCs through a message. Most
 * tests write a value, read it back and compare the whole of it. The rest hand in damaged or
 * refused input, or a folder that cannot be written, and state what must still hold.
 */
#include <gmock/gmock.h>
#include <QDir>
#include <QTemporaryDir>

#include "link/apart_pcs.h"
#include "link/join_invite.h"
#include "link/link_state.h"
#include "link/number_map.h"
#include "models/json_read.h"
#include "store/app_store.h"
#include "util/files.h"

namespace {

TEST(LinkState, IsReadAsItWasSaved) {
    const QTemporaryDir folder;
    LinkState state = LinkState::load(folder.path());
    EXPECT_EQ(state.role, LinkRole::solo);
    EXPECT_EQ(state.pcId.size(), 16);
    state.role = LinkRole::main;
    state.shopName = "Ærø \"Repair\"";
    // The explicit length of 6 keeps what follows the leading zero byte; without it the array
    // would end there and be empty.
    state.pcKey = QByteArray("\0\xff key", 6);
    state.keys = LinkKeys{QByteArray("a"), QByteArray("b")};
    state.pcs["x"] = {.id = "x", .name = "Laptop", .key = QByteArray("k"), .joinedAt = DateTime::utc(2026, 3, 2)};
    state.removedKeys["y"] = QByteArray("old");
    state.toSend = QStringList{"R-1"};
    state.mainAddresses = QStringList{"10.0.0.2", "10.0.0.3"};
    state.mainPort = 47800;
    state.tempCounter = 7;
    state.save(folder.path());
    EXPECT_EQ(LinkState::load(folder.path()), state);
}

TEST(LinkState, ADamagedFileIsCopiedAside) {
    const QTemporaryDir folder;
    const QByteArray damaged = R"({"role":"member","deviceKey":"not base64!"})";
    writeFile(folder.filePath("shop_link.json"), damaged);
    // The save matters as much as the load: it writes the same file anew, so the damaged bytes
    // must by then be in a copy.
    LinkState::load(folder.path()).save(folder.path());
    const QStringList copies = QDir(folder.path()).entryList({"shop_link.json.unreadable-*"});
    ASSERT_EQ(copies.size(), 1);
    QFile copy(folder.filePath(copies[0]));
    ASSERT_TRUE(copy.open(QFile::ReadOnly));
    EXPECT_EQ(copy.readAll(), damaged);
}

/// As of the series "T", whose numbers go on with the year.
TEST(LinkState, NoTemporaryNumberLooksLikeARealOne) {
    for (int pc = 0; pc < 2000; ++pc) {
        const QString number = temporaryNumber(QString::number(pc), 1000);
        EXPECT_TRUE(AppStore::isTempNumber(number)) << number.toStdString();
        EXPECT_EQ(withRealNumbers(number, "another", [](const QString&) { return QString("R-1"); }), "R-1");
    }
}

TEST(LinkState, PeopleSellAlsoWhereNothingCanBeNoted) {
    const QTemporaryDir folder;
    // Two states with the same id stand for two runs of one PC. Nothing can be created below
    // /dev/null, so neither can note its counter, and the numbers must differ all the same.
    LinkState state{.pcId = "a1"}, next{.pcId = "a1"};
    const QString first = state.nextTemporaryNumber("/dev/null/full"), second = state.nextTemporaryNumber("/dev/null/full");
    EXPECT_TRUE(AppStore::isTempNumber(first));
    EXPECT_NE(first, second);
    EXPECT_NE(next.nextTemporaryNumber("/dev/null/full"), first) << "nor once more by the next run";
    // The failed attempts have not moved the counter: the first number from a writable folder is
    // still number 1.
    EXPECT_EQ(state.nextTemporaryNumber(folder.path()), temporaryNumber("a1", 1));
}

TEST(JoinInvite, SurvivesItsQrCode) {
    const JoinInvite invite{"0a1b", "Kim & Søn + Co", {"10.0.0.2", "192.168.1.5"}, 47801, "123456", "ffee"};
    EXPECT_EQ(JoinInvite::fromQr(" " + invite.toQr() + "\n"), invite);
    EXPECT_TRUE(invite.toQr().startsWith("tinkerloft://join?s=0a1b&n=Kim+%26+S%C3%B8n+%2B+Co&a=10.0.0.2%2C192.168.1.5&p=47801"));
    EXPECT_TRUE(JoinInvite::fromQr("tinkerloft://join?s=1&n=&a=&p=1&c=2&f=")->isTyped());
    // Each of these breaks one thing: no text, another scheme, capitals in the scheme, no f, a
    // port that is no number, a broken percent escape, and a byte that is not UTF-8.
    for (const char* bad : {"", "https://example.org", "TINKERLOFT://join?s=1&n=&a=&p=1&c=2&f=",
                            "tinkerloft://join?s=1&n=&a=&p=1&c=2", "tinkerloft://join?s=1&n=&a=&p=x&c=2&f=",
                            "tinkerloft://join?s=%zz&n=&a=&p=1&c=2&f=", "tinkerloft://join?s=%ff&n=&a=&p=1&c=2&f="})
        EXPECT_FALSE(JoinInvite::fromQr(bad)) << bad;
}

TEST(ApartPcs, areToldToEarlierVersionsAndByThem) {
    const QList<ApartPc> pcs{{"Bench", {}}, {"Office", DateTime::local(2026, 3, 2, 18)}};
    const auto told = readMessage(writeMessage([&](JsonWriter& json) { writeApart(json, "names", pcs); }));
    EXPECT_EQ(apartIn(*told, "names"), pcs);
    EXPECT_EQ(models::texts(told->find("names")), QStringList("Bench")) << "all that they ask for";
    EXPECT_EQ(apartIn(*readMessage(R"({"names": ["Bench"]})"), "names"), pcs.first(1));
}

}  // namespace
