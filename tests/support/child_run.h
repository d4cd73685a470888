#pragma once
#include <QCoreApplication>
#include <QProcess>

/// A further run of the program: this test program again, with one of its disabled tests. Its folder is in this variable.
constexpr auto kChildFolder = "STORE_CHILD_FOLDER";

inline std::unique_ptr<QProcess> startChild(const QString& test, const QString& folder) {
    auto child = std::make_unique<QProcess>();
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert(kChildFolder, folder);
    environment.insert("HOME", folder);
    environment.insert("TEST_HOME", "given");
    environment.insert("TMPDIR", folder);  // what a killed one leaves goes with the test
    child->setProcessEnvironment(environment);
    child->start(QCoreApplication::applicationFilePath(),
                 {"--gtest_also_run_disabled_tests", "--gtest_filter=" + test, "--gtest_brief=1"});
    return child;
}
