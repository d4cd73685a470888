#include "diagnostics/diagnostics_engine.h"

#include <QCoroFuture>
#include <QElapsedTimer>
#include <QHostInfo>
#include <QTimer>

#include "diagnostics/pc_checks.h"
#include "diagnostics/pc_facts.h"
#include "diagnostics/scan_sentences.h"
#include "util/joined.h"

namespace {

/// Whether names on the internet are found, and how quickly.
QCoro::Task<CheckResult> networkCheck() {
    struct Lookup {
        QPromise<bool> found;
        bool isDone = false;
        void end(bool answer) {
            if (std::exchange(isDone, true)) return;
            found.addResult(answer);
            found.finish();
        }
    };
    const auto lookup = std::make_shared<Lookup>();
    lookup->found.start();
    QElapsedTimer clock;
    clock.start();
    QHostInfo::lookupHost("example.com", qApp, [lookup](const QHostInfo& host) { lookup->end(!host.addresses().isEmpty()); });
    QTimer::singleShot(std::chrono::seconds(6), qApp, [lookup] { lookup->end(false); });
    const bool online = co_await lookup->found.future();
    co_return automatedCheck("network", TL_TEXT("Network"), TL_TEXT("Internet and DNS"),
                             online ? CheckStatus::pass : CheckStatus::warn,
                             online ? joined({said("Online"), said("DNS resolved in {n} ms", {{"n", clock.elapsed()}})})
                                    : said("No internet connection or DNS failure"));
}

}  // namespace

QString DiagnosticsEngine::platform() {
#ifdef Q_OS_WIN
    return "Windows";
#else
    return "Linux";
#endif
}

DeviceOs DiagnosticsEngine::hostOs() { return platform() == "Windows" ? DeviceOs::windows : DeviceOs::linux_; }

QCoro::Task<ScanResult> DiagnosticsEngine::scanThisDevice() {
    const boost::json::object facts = co_await readPcFacts();
    QList<CheckResult> checks = pcChecks(facts);
    checks << co_await networkCheck();
    co_return ScanResult{platform(), pcProfile(facts), checks, DateTime::now()};
}
