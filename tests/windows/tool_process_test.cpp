#include "util/tool_process.h"

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>
#include <QThread>

#include "support/await.h"

namespace {

TEST(DISABLED_Hanging, Tool) { QThread::sleep(60); }

TEST(ToolProcess, ThatHangsIsStoppedWithAllThatItStarted) {
    const QTemporaryDir folder;
    const QString held = folder.filePath("held.txt");  // open for as long as the tool that the shell starts
    ToolProcess shell;
    shell.setNativeArguments(QString(R"(/c ""%1" --gtest_also_run_disabled_tests --gtest_filter=*Hanging* > "%2"")")
                                 .arg(QDir::toNativeSeparators(QCoreApplication::applicationFilePath()),
                                      QDir::toNativeSeparators(held)));
    ASSERT_TRUE(await(shell.start(systemProgram("System32\\cmd.exe"), {})));
    EXPECT_FALSE(await(shell.end(std::chrono::seconds(2))));
    EXPECT_TRUE(QFile::exists(held));
    for (int tries = 0; !QFile::remove(held) && tries < 40; ++tries) QThread::msleep(50);
    EXPECT_FALSE(QFile::exists(held));
}

}  // namespace
