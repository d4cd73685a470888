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
    const auto answer = std::make_shared<QPromise<bool>>();
    answer->start();
    const auto end = [answer](bool found) {  // the first of the two counts
        answer->addResult(found);
        answer->finish();
    };
    QElapsedTimer clock;
    clock.start();
    QHostInfo::lookupHost("example.com", qApp, [end](const QHostInfo& host) { end(!host.addresses().isEmpty()); });
    QTimer::singleShot(std::chrono::seconds(6), qApp, [end] { end(false); });
    const bool online = co_await answer->future();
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
