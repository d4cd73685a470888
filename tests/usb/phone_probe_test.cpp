#include "usb/phone_probe.h"

#include <gtest/gtest.h>
#include <zip.h>
#include <QElapsedTimer>
#include <QTimer>

#include "support/await.h"
#include "support/stand_in_tools.h"
#include "usb/device_tools.h"

namespace {

TEST(PhoneProbe, longAnswersAreCutWhereTheyStopTelling) {
    const ProbeCommand three{.maxLines = 3}, sensors{.cutPattern = "^\\s*Active sensors"};
    EXPECT_EQ(cutAnswer("a\nb\r\nc\n", three), "a\nb\r\nc\n");
    EXPECT_EQ(cutAnswer("a\r\nb\nc\nd\ne", three), "a\nb\nc\n[cut here: 2 more lines not saved]\n");
    EXPECT_EQ(cutAnswer("Active sensors\nx\n Active sensors\ny\n", sensors),
              "Active sensors\nx\n[cut here: 2 more lines not saved]\n");
}

#ifndef Q_OS_WIN

const UsbDevice phone{"Android", "R58N000AAAA", "SM A525F", "ready", {}};

/// What the phones of a whole town would call themselves, in the forms of the tools. Each with the line in which it stands.
QList<std::pair<QString, QString>> madeUpIdentifiers() {
    QList<std::pair<QString, QString>> all;
    const auto add = [&](const QString& line, const QString& identifier) { all << std::pair(line.arg(identifier), identifier); };
    for (int i = 0; i < 400; ++i) {
        const QString four = QString::number(1000 + i), hex = QString::number(0xa000 + i, 16);
        add("[ro.serialno.%1]: [x]\n[ril.serialnumber]: [%1]", "R58N0" + four + "AB");
        add("I/Radio: imei is %1, ready", "35693803564" + four);
        add("slot 1 has %1", "35 693803 56" + four + " 1");
        add("wlan0: scan of %1 done", "02:1f:3a:" + hex.left(2) + ':' + hex.right(2) + ":7e");
        add("I/Sync: %1 signed in", "anna" + four + "@example.com");
        add("dial %1", "+45 20 30 " + four.left(2) + ' ' + four.right(2));
        add("route to %1 up", QString("10.20.%1.%2").arg(i / 200 + 1).arg(i % 200 + 20));
        add("{\"ssid\": \"%1\", \"rssi\": -40}", "Cafe " + four);
        add("joined network %1 on channel 6", "Nord" + four);
        add("device 00008110-000a1111%1 found", "2222" + hex);
        add("session 6f9619ff-8b86-d011-b42d-00c04fc9%1", hex);
        add("fe80::1ff:fe23:4567:%1 added", hex);
        add("accountName=%1, type=x", "bo" + four);
    }
    return all;
}

/// Name and content of each file, in order.
QList<std::pair<QString, QString>> contentsOf(const QString& archive) {
    QList<std::pair<QString, QString>> files;
    zip_t* zip = zip_open(archive.toUtf8(), ZIP_RDONLY, nullptr);
    for (zip_int64_t i = 0; zip && i < zip_get_num_entries(zip, 0); ++i) {
        zip_stat_t about;
        zip_stat_index(zip, zip_uint64_t(i), 0, &about);
        QByteArray text(qsizetype(about.size), 0);
        zip_file_t* file = zip_fopen_index(zip, zip_uint64_t(i), 0);
        zip_fread(file, text.data(), about.size);
        zip_fclose(file);
        files << std::pair(QString(about.name), QString::fromUtf8(text));
    }
    if (zip) zip_discard(zip);
    return files;
}

TEST(PhoneProbe, theArchiveNamesNobody) {
    StandInTools tools;
    const auto identifiers = madeUpIdentifiers();
    QString log = "model R58N000AAAA\n";
    for (const auto& [line, identifier] : identifiers) log += line + '\n';
    tools.write("log", log.toUtf8());
    tools.tool("adb", {{"*getprop", "echo '[ro.serialno]: [R58N000AAAA]'; echo '[ro.build.display.id]: [A52.8.0.0.130]'"},
                       {"*logcat*", "cat log"},
                       {"*battery", "echo level: 80"},
                       {"*tradeinmode*", "echo 'error: device r58n000aaaa has none' >&2; exit 20"}});
    QStringList steps;
    const auto onStep = [&](int index, std::optional<ProbeOutcome> outcome) {
        steps << QString::number(index) + (outcome ? QString::number(int(*outcome)) : QString());
    };
    const ProbeResult result = await(runProbe(phone, std::make_shared<ProbeCancel>(), onStep));
    EXPECT_EQ(steps.mid(0, 2), QStringList({"0", "00"}));
    EXPECT_EQ(steps.last(), "92");

    const QString path = result.writeZip(tools.folder.filePath("new/folder"));
    EXPECT_TRUE(path.endsWith(result.fileName()));
    const auto files = contentsOf(path);
    ASSERT_EQ(files.size(), 11);
    EXPECT_EQ(files[0].first, "getprop.txt");
    EXPECT_TRUE(files[0].second.contains("A52.8.0.0.130")) << "support needs to know the build";
    EXPECT_EQ(files[9].second,
              "# adb -s XXXXXXXXXXX shell cmd tradeinmode getstatus\n# failed, exit code 20\n\n[stderr]\n"
              "error: device XXXXXXXXXXX has none\n\n");
    EXPECT_TRUE(files[10].second.contains("getprop.txt: ok\n"));
    EXPECT_GT(files[8].second.size(), log.size());
    QStringList readable;
    for (const auto& [name, text] : files)
        for (const auto& [line, identifier] : identifiers)
            if (text.contains(identifier, Qt::CaseInsensitive)) readable << line;
    EXPECT_TRUE(readable.isEmpty()) << readable.size() << ", such as " << readable.value(0).toStdString();
}

TEST(PhoneProbe, isStoppedInTheMiddleOfAnAnswer) {
    StandInTools tools;
    tools.tool("adb", {{"*", "sleep 60"}});
    const auto cancel = std::make_shared<ProbeCancel>();
    QElapsedTimer clock;
    clock.start();
    const auto stopSoon = [&](int, std::optional<ProbeOutcome>) { QTimer::singleShot(100, [cancel] { cancel->cancel(); }); };
    EXPECT_THROW(await(runProbe(phone, cancel, stopSoon)), ProbeCancelledException);
    EXPECT_LT(clock.elapsed(), 30000);
}

TEST(PhoneProbe, goesOnWithoutTheTool) {
    const StandInTools nothing;
    const ProbeResult result = await(runProbe(phone, std::make_shared<ProbeCancel>(), [](int, std::optional<ProbeOutcome>) {}));
    EXPECT_EQ(result.files.last().second.count("tool not found"), 10);
}

TEST(DeviceTools, oneThatHangsIsStoppedWithAllThatItStarted) {
    StandInTools tools;
    tools.tool("adb", {{"*", "sleep 60 & echo $! > child; wait"}});
    EXPECT_EQ(await(DeviceTools::run("adb", {"devices"}, std::chrono::milliseconds(1500))).code, -1);
    QFile child(tools.folder.filePath("child"));
    ASSERT_TRUE(child.open(QIODevice::ReadOnly));
    const QString pid = child.readAll().trimmed();
    const auto lives = [&] {
        QFile status("/proc/" + pid + "/status");
        return status.open(QIODevice::ReadOnly) && !status.readAll().contains("State:\tZ");
    };
    for (int i = 0; i < 100 && lives(); ++i) QThread::msleep(50);
    EXPECT_FALSE(lives());
}

TEST(DeviceTools, oneThatPrintsWithoutEndFillsNoMemory) {
    StandInTools tools;
    tools.tool("adb", {{"*", "head -c 50000000 /dev/zero | tr '\\0' x; echo error >&2"}});
    const ToolResult result = await(DeviceTools::run("adb", {}));
    EXPECT_EQ(result.code, 0);
    EXPECT_EQ(result.out.size(), 8 * 1024 * 1024);
    EXPECT_EQ(result.err, "error\n");
}

TEST(DeviceTools, onlyInstalledToolsAreRun) {
    StandInTools tools;
    tools.tool("adb", {{"*", "true"}});
    const QString before = QDir::currentPath();
    QDir::setCurrent(tools.folder.path());
    qputenv("PATH", ":.");
    EXPECT_EQ(DeviceTools::resolve("adb"), "");
    QDir::setCurrent(before);
    EXPECT_THROW(await(DeviceTools::run("adb", {})), ToolMissingException);
    tools.write("idevice_id", "#!/nowhere/sh\n");
    qputenv("PATH", tools.folder.path().toLocal8Bit());
    EXPECT_THROW(await(DeviceTools::run("idevice_id", {})), ToolBrokenException) << "it is there, but doesn't start";
}

#endif

}  // namespace
