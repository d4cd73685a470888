#include "util/files.h"

#include <QTemporaryDir>
#include <thread>

namespace {

QByteArray contentOf(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : "(none)";
}

TEST(Files, AreReplacedWholeAndLeaveNothingBehind) {
    QTemporaryDir folder;
    const QString deep = folder.path() + QString("/a folder in a folder").repeated(15);  // Windows has its own form for these
    ASSERT_TRUE(QDir().mkpath(deep));
    for (const QString& place : {folder.path(), deep}) {
        const QString path = place + "/værksted.json";
        writeFile(path, "old");
        writeFile(path, "new", {.ownerOnly = true});
        EXPECT_EQ(contentOf(path), "new");
        EXPECT_EQ(QDir(place).entryList(QDir::Files), QStringList("værksted.json"));
#ifndef _WIN32
        EXPECT_EQ(QFile::permissions(path) & (QFile::ReadGroup | QFile::ReadOther), QFile::Permissions());
#endif
    }
}

TEST(Files, FailureKeepsTheOldFileAndSaysWhy) {
    QTemporaryDir folder;
    const QString path = folder.filePath("data");
    ASSERT_TRUE(QDir().mkdir(path));
    writeFile(path + "/inside", "kept");
    try {
        writeFile(path, "a folder cannot be replaced");
        FAIL();
    } catch (const FileError& error) {
        EXPECT_TRUE(error.message().startsWith(QDir::toNativeSeparators(path) + ": ")) << error.what();
    }
    EXPECT_EQ(contentOf(path + "/inside"), "kept");
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList()) << "the temporary file is gone";
    EXPECT_THROW(writeFile(folder.filePath("missing/x"), ""), FileError);
}

TEST(Files, AreReplacedOnceAnotherProgramLetsGoOfThem) {
    QTemporaryDir folder;
    const QString path = folder.filePath("receipt.pdf");
    writeFile(path, "old");
    QFile reader(path);
    ASSERT_TRUE(reader.open(QIODevice::ReadOnly));
#ifdef _WIN32
    try {
        writeFile(path, "refused");
        ADD_FAILURE() << "replaced";
    } catch (const FileError& error) {
        EXPECT_TRUE(error.isInUse()) << error.what();
    }
    EXPECT_EQ(contentOf(path), "old");
#endif
    std::thread scanner([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        reader.close();
    });
    EXPECT_NO_THROW(writeFile(path, "new"));
    scanner.join();
    EXPECT_EQ(contentOf(path), "new");
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("receipt.pdf"));
}

#ifdef __linux__
TEST(Files, AFullDiskIsTold) {
    QFile disk("/dev/full");
    ASSERT_TRUE(disk.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
    try {
        writeAll(disk, "a signature");
        FAIL();
    } catch (const FileError& error) {
        EXPECT_TRUE(error.isDiskFull()) << error.what();
    }
}
#endif

TEST(Files, NamesAreSafeOnEverySystem) {
    const std::pair<const char*, const char*> cases[] = {
        {"Invoice 2026-0001.pdf", "Invoice 2026-0001.pdf"},
        {"a/b\\c:d*e?f\"g<h>i|j\n", "a_b_c_d_e_f_g_h_i_j_"},
        {"..", "_"},
        {"", "_"},
        {" Åse. . ", "Åse"},
        {"con", "_con"},
        {"NUL.txt", "_NUL.txt"},
        {"Com1.tar.gz", "_Com1.tar.gz"},
        {"console", "console"},
    };
    for (const auto& [name, safe] : cases) EXPECT_EQ(safeFileName(name), safe);
}

}  // namespace
