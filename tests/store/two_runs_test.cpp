#include <QRandomGenerator>
#include <QTest>
#include <cstdio>

#include "store/backup_archive.h"
#include "store/child_run.h"
#include "store/folders.h"
#include "support/store_fixture.h"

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
    QHash<QString, QString> numbers;  // job ids by their number
    QStringList saved, made, kept;

    /// Of a run that was killed, only what it had reported as saved must be there.
    void add(const QByteArray& output, bool killed) {
        for (const QByteArray& line : output.first(output.lastIndexOf('\n') + 1).split('\n')) {
            const QStringList words = QString::fromUtf8(line).split(' ');
            if (words[0] == "made") {
                EXPECT_FALSE(numbers.contains(words[2])) << qPrintable(words[2]) << " was given out twice";
                numbers[words[2]] = words[1];
                if (!killed) made << words[1];
            } else if (words[0] == "saved") {
                saved << words[1];
            } else if (words[0] == "kept") {
                kept << words[1];
            }
        }
    }
};

}  // namespace

TEST(StoreRuns, DISABLED_child) {
    const auto store = await(AppStore::openIn(qEnvironmentVariable(kChildFolder)));
    const QDeadlineTimer end(qEnvironmentVariable("STORE_RUN_MS", "1200").toInt());
    while (!end.hasExpired()) {
        tellKept(*store);
        if (store->changedElsewhere())
            await(store->reload(backupsFolder()));
        else if (store->readOnly() && random(3) == 0)
            await(store->takeOver());
        else if (store->readOnly())
            QTest::qWait(random(30));
        if (store->savingStopped()) continue;
        try {
            const Job job = store->createJob({}, {}, "made by a run");
            tell("made %s %s\n", qPrintable(job.id), qPrintable(job.number));
            if (random(2)) continue;
            if (await(store->flush())) tell("saved %s\n", qPrintable(job.id));
            if (random(4) == 0) QTest::qWait(random(50));
        } catch (const ShopError&) {
            // Somebody else has the data now.
        }
    }
    await(store->close());
    tellKept(*store);
}

TEST(StoreRuns, NeverLoseWhatWasSavedNorGiveOutANumberTwice) {
    for (int round = 0, rounds = qEnvironmentVariable("STORE_RUN_ROUNDS", "2").toInt(); round < rounds; ++round) {
        SCOPED_TRACE(round);
        const QTemporaryDir folder;
        Told told;
        std::vector<std::unique_ptr<QProcess>> runs;
        for (int i = 0; i < 3; ++i) runs.push_back(startChild("StoreRuns.DISABLED_child", folder.path()));
        QTest::qWait(300 + random(900));
        runs[0]->kill();
        for (size_t i = 0; i < runs.size(); ++i) {
            ASSERT_TRUE(runs[i]->waitForFinished());
            const QByteArray output = runs[i]->readAllStandardOutput();
            EXPECT_FALSE(output.contains("FAILED")) << output.constData();
            told.add(output, i == 0);
        }

        QSet<QString> there;
        const auto collect = [&](const ShopData& data) {
            for (const Job& job : data.jobs) there << job.id;
        };
        collect(await(AppStore::openIn(folder.path()))->data());
        for (const QString& file : told.kept) collect(readBackupData(file));
        for (const QString& id : told.saved + told.made) EXPECT_TRUE(there.contains(id)) << qPrintable(id);
        EXPECT_FALSE(told.saved.isEmpty());
        if (qEnvironmentVariableIsSet("STORE_RUN_STATS"))
            qInfo("%lld saved, %lld made, %lld copies", told.saved.size(), told.made.size(), told.kept.size());
    }
}
