#include <gtest/gtest.h>
#include <openssl/rand.h>
#include <QTemporaryDir>

#include "support/child_run.h"
#include "util/worker.h"

namespace {
bool openSslWorks() {
    uchar byte = 0;
    return RAND_bytes(&byte, 1) == 1;
}
}  // namespace

TEST(WorkerTest, DISABLED_aProgramEnds) {
    std::atexit([] { openSslWorks() ? void() : std::_Exit(1); });  // as late as a thread may be that just ended
    workers()->start(openSslWorks);
}

// It freed what its threads were about to free, too: one end in some 200 was a crash.
TEST(WorkerTest, openSslIsThereUntilTheProgramIsGone) {
    const QTemporaryDir folder;
    const auto child = startChild("WorkerTest.DISABLED_aProgramEnds", folder.path());
    ASSERT_TRUE(child->waitForFinished());
    EXPECT_EQ(child->exitCode(), 0);
}
