#include <gtest/gtest.h>
#include <windows.h>

#include <qtestsupport_core.h>
#include <QDir>
#include <QPainter>
#include <QPainterPath>
#include <QProcess>
#include <QThread>

#include "store/app_store.h"
#include "store/demo_data.h"
#include "support/await.h"
#include "ui/pages.h"
#include "util/files.h"

using namespace std::chrono_literals;
using ui::Destination;

namespace {

const QString shop = qEnvironmentVariable("APPDATA") + "/Tinkerloft", dataFile = shop + "/tinkerloft_data.json";

/// The very program that the shops get, while somebody uses it.
class Running {
public:
    /// Begins on this page, where its user was the last time.
    explicit Running(Destination page) {
        writeFile(shop + "/ui_prefs.json", QString(R"({"page":%1})").arg(int(page)).toUtf8());
        m_program.setProcessChannelMode(QProcess::ForwardedChannels);
        m_program.start(QCoreApplication::applicationDirPath() + "/../tinkerloft.exe");
    }
    ~Running() { kill(); }

    /// Until it shows its window and answers; false when it has ended.
    bool isReady() {
        while (!m_window || !IsWindowVisible(m_window)) {
            if (endsWithin(100ms)) return false;
            m_window = FindWindowW(nullptr, L"Tinkerloft");
        }
        return goesOn(1);
    }
    /// Whether it does so after these seconds, and still answers.
    bool goesOn(int seconds) {
        return !endsWithin(std::chrono::seconds(seconds)) && SendMessageTimeoutW(m_window, WM_NULL, 0, 0, 0, 20000, nullptr);
    }
    /// As a click on the cross does. It lets go of its data.
    bool closes() {
        PostMessageW(m_window, WM_CLOSE, 0, 0);
        return endsWithin(30s) && m_program.exitStatus() == QProcess::NormalExit && m_program.exitCode() == 0 &&
               !QFile::exists(shop + "/tinkerloft.lock");
    }
    /// When the session ends the system asks, and ends the program without another word.
    void endsWithSession() {
        SendMessageTimeoutW(m_window, WM_QUERYENDSESSION, 0, ENDSESSION_LOGOFF, 0, 20000, nullptr);
        kill();
    }

private:
    /// By Qt's events: after a waitForFinished() Wine now and then still calls what is gone by then, and ends the tests.
    bool endsWithin(std::chrono::milliseconds time) {
        return QTest::qWaitFor([this] { return m_program.state() == QProcess::NotRunning; }, int(time.count()));
    }
    void kill() {
        m_program.kill();
        endsWithin(30s);
    }
    QProcess m_program;
    HWND m_window = nullptr;
};

QByteArray contentOf(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

/// The shop lies where the program looks for it, so a computer that has one runs no such test.
class ShopProgram : public testing::Test {
protected:
    ShopProgram() {
        if (QFile::exists(dataFile)) qFatal("This computer has a shop of its own in %s", qPrintable(shop));
        QDir().mkpath(shop);
    }
    ~ShopProgram() override { QDir(shop).removeRecursively(); }

    static void makeShop(const QString& language = "en") {
        const auto store = await(AppStore::openIn(shop));
        store->updateSettings([&](AppSettings& settings) {
            settings.setupDone = true;
            settings.language = language;
        });
        loadDemoData(*store);
        await(store->close());
    }
};

TEST_F(ShopProgram, startsOnANewComputer) {
    Running program(Destination::today);
    EXPECT_TRUE(program.isReady());
    EXPECT_TRUE(program.closes());
}

TEST_F(ShopProgram, remembersItsWindowWhenThePcIsSwitchedOff) {
    Running program(Destination::today);
    ASSERT_TRUE(program.isReady());
    program.endsWithSession();
    EXPECT_TRUE(contentOf(shop + "/ui_prefs.json").contains("window"));
    EXPECT_FALSE(QFile::exists(shop + "/tinkerloft.lock"));
}

TEST_F(ShopProgram, endsOnNoPageByItself) {
    makeShop();
    for (int page = int(Destination::today); page <= int(Destination::schematics); ++page) {
        Running program{Destination(page)};
        EXPECT_TRUE(program.isReady()) << "page " << page;
        EXPECT_TRUE(program.closes()) << "page " << page;
    }
}

TEST_F(ShopProgram, goesOnWhenItsBackgroundWorkFails) {
    makeShop("de");  // the texts that come with the program are new then, and saved
    const QByteArray before = contentOf(dataFile);
    QFile scanned(dataFile);  // by a virus scanner
    ASSERT_TRUE(scanned.open(QIODevice::ReadOnly));
    Running program(Destination::today);
    ASSERT_TRUE(program.isReady());
    EXPECT_TRUE(program.goesOn(4));
    EXPECT_EQ(contentOf(dataFile), before) << "nothing had failed";
    scanned.close();
    for (int tries = 0; contentOf(dataFile) == before && tries < 100; ++tries) QThread::msleep(100);
    EXPECT_NE(contentOf(dataFile), before) << "what could not be saved is lost";
    EXPECT_TRUE(program.closes());
}

/// The painter leaves what is too much for its memory with a jump of our own making (runner/jump.cpp).
TEST(Painting, aDrawingOfManyEdgesComesToAnEnd) {
    QImage image(400, 400, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::white);
    const QImage blank = image;
    QPainterPath zigzag;
    for (int i = 0; i < 100; ++i) zigzag.lineTo(i * 7919 % 400, i * 104'729 % 400);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillPath(zigzag, Qt::black);
    EXPECT_NE(image, blank);
}

}  // namespace
