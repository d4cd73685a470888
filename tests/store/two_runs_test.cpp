#include <QRandomGenerator>
#include <QTest>
#include <array>
#include <csignal>
#include <cstdio>

#include "store/backup_archive.h"
#include "support/child_run.h"
#include "support/store_fixture.h"
#include "util/files.h"

// Several runs of the program work on one folder, take the data from each other at any moment,
// and some are killed. Nothing that counts as saved may be lost, and no number be given out twice.

namespace {

int random(int below) { return int(QRandomGenerator::global()->bounded(below)); }

template <class... Args>
void tell(const char* format, Args... args) {
    std::printf(format, args...);
    std::fflush(stdout);
}
void tellKept(AppStore& store) {
    for (const QString& file : store.takeKept()) tell("kept %s\n", qUtf8Printable(file));
}

/// What the runs told.
struct Told {
    QSet<QString> numbers, there;
    QStringList saved, made;

    /// Of a run that was killed, only what it had reported as saved must be there.
    void add(const QByteArray& output, bool killed) {
        EXPECT_FALSE(output.contains("FAILED")) << output.constData();
        for (const QByteArray& line : output.first(output.lastIndexOf('\n') + 1).split('\n')) {
            const QStringList words = QString::fromUtf8(line).split(' ');
            if (words[0] == "number" || words[0] == "made") {
                EXPECT_FALSE(numbers.contains(words[1])) << qPrintable(words[1]) << " was given out twice";
                numbers << words[1];
            }
            if (words[0] == "made" && !killed) made << words[2];
            if (words[0] == "saved") saved << words[1];
            if (words[0] == "kept") {
                collect(readBackupData(words[1]));
                QFile::remove(words[1]);
            }
        }
    }
    void collect(const ShopData& data) {
        for (const Job& job : data.jobs) there << job.id;
    }
};

/// For a moment; now and then for longer than others wait for one that is just writing.
void freeze([[maybe_unused]] const QProcess& run) {
#ifndef _WIN32
    const auto id = pid_t(run.processId());
    if (id == 0) return;  // it has ended
    ::kill(id, SIGSTOP);
    QTest::qWait(random(50) ? random(300) : 6000);
    ::kill(id, SIGCONT);
#endif
}

}  // namespace

TEST(StoreRuns, DISABLED_child) {
    const auto store = await(AppStore::openIn(qEnvironmentVariable(kChildFolder)));
    for (const QDeadlineTimer end(1000 + random(2000)); !end.hasExpired();) {
        tellKept(*store);
        try {
            if (store->changedElsewhere())
                await(store->reload());
            else if (store->readOnly() && random(3) == 0)
                await(store->takeOver());
            else if (store->readOnly())
                QTest::qWait(random(30));
            if (store->savingStopped()) continue;
            // On paper, but not saved with it.
            for (int i = random(60); i > 0; --i) tell("number %s\n", qPrintable(store->issueNumber(NumberKind::receipt)));
            if (random(4)) continue;
            const Job job = store->createJob({}, {}, "made by a run");
            tell("made %s %s\n", qPrintable(job.number), qPrintable(job.id));
            if (random(2)) continue;
            if (await(store->flush())) tell("saved %s\n", qPrintable(job.id));
            if (random(4) == 0) QTest::qWait(random(50));
        } catch (const ShopError&) {
            // Somebody else has the data now.
        } catch (const FileError&) {
            // Somebody is writing, and frozen.
        }
    }
    await(store->close());
    tellKept(*store);
}

TEST(StoreRuns, NeverLoseWhatWasSavedNorGiveOutANumberTwice) {
    const QTemporaryDir folder;
    Told told;
    std::array<std::unique_ptr<QProcess>, 3> runs;
    const auto end = [&](std::unique_ptr<QProcess>& run, bool kill) {
        if (kill) run->kill();
        ASSERT_TRUE(run->state() == QProcess::NotRunning || run->waitForFinished());
        told.add(run->readAllStandardOutput(), kill);
    };
    const QDeadlineTimer time(qEnvironmentVariable("STORE_RUNS_MS", "4000").toInt()), patience(60'000);
    // On a busy machine the first ones may all end before they have saved anything.
    while (!time.hasExpired() || (told.saved.isEmpty() && !patience.hasExpired())) {
        for (auto& run : runs) {
            if (run && run->state() == QProcess::NotRunning) end(run, false);
            if (!run || run->state() == QProcess::NotRunning) run = startChild("StoreRuns.DISABLED_child", folder.path());
        }
        QTest::qWait(random(300));
        auto& run = runs[size_t(random(3))];
        const int act = random(4);
        if (act == 0) end(run, true);
        if (act == 1) freeze(*run);
        if (act == 2) QFile::remove(folder.filePath("tinkerloft.lock"));
    }
    for (auto& run : runs) end(run, false);

    told.collect(await(AppStore::openIn(folder.path()))->data());
    for (const QString& id : told.saved + told.made) EXPECT_TRUE(told.there.contains(id)) << qPrintable(id);
    EXPECT_FALSE(told.saved.isEmpty());
    if (qEnvironmentVariableIsSet("STORE_RUN_STATS"))
        qInfo("%lld numbers, %lld saved, %lld made", told.numbers.size(), told.saved.size(), told.made.size());
}
