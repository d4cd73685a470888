#include "diagnostics/diagnostics_engine.h"
#include "ui/job/diagnose_tab.h"
#include "ui/job/job_actions.h"
#include "ui/shared/common.h"

namespace ui {
namespace {

const QString display = "Display";

/// How the display looked in its colours. Enter led through these: one too many must not say that all was well.
class DisplayVerdict : public ScreenWith<CheckStatus> {
public:
    DisplayVerdict() { focusIn("cancel"); }

protected:
    View build() override {
        const auto choice = [this](std::pair<CheckStatus, QColor> status) {
            return ListTile{.title = label(status.first),
                            .leading = Icon{"circle", 14, status.second},
                            .onClick = [this, status] { finish(status.first); }};
        };
        const std::pair<CheckStatus, QColor> statuses[] = {
            {CheckStatus::pass, color::good}, {CheckStatus::warn, color::warn}, {CheckStatus::fail, color::error}};
        return DialogFrame{tr("Display result"),
                           Column{each(statuses, choice), 0},
                           {TextButton{tr("Cancel"), [this] { close(); }}.key("cancel")},
                           340};
    }
};

class ThisComputer : public Screen {
public:
    explicit ThisComputer(QString jobId) : m_jobId(std::move(jobId)) {}

protected:
    View build() override;

private:
    Task<> scan();
    Flow touchTest();
    Flow screenTest();
    /// A test of the display: its result goes to the first check of the job that suits, or to a new one. It is stored in
    /// English, like what a scan found.
    void record(const CheckResult& test, const std::vector<std::function<bool(const CheckResult&)>>& suits);

    const QString m_jobId;
    bool m_scanning = false;
};

View ThisComputer::build() {
    const QString scanLabel = tr("Scan this {platform} device", {{"platform", DiagnosticsEngine::platform()}});
    const View scan =
        m_scanning ? OutlinedButton{tr("Scanning…"), {}} : OutlinedButton{scanLabel, [this] { return this->scan(); }, "radar"};
    return Column{{Row{{when(m_scanning, [] { return ProgressRing{.size = 18}; }), View(scan).expand().fill()}, 10},
                   ResponsiveGrid{{OutlinedButton{tr("Screen test"), [this] { screenTest(); }}.fill(),
                                   OutlinedButton{tr("Touch test"), [this] { touchTest(); }}.fill()},
                                  int(120 * textScale()),
                                  8}},
                  8};
}

Task<> ThisComputer::scan() {
    const Alive here(this);
    const Caller page(this);
    const QString jobId = m_jobId;  // it counts, and is told, also when the tab is left
    const Job* job = store().job(m_jobId);
    const Device* device = job ? store().device(job->deviceId) : nullptr;
    const QString platform = DiagnosticsEngine::platform();
    QStringList message{device
                            ? tr("A live scan reads the machine Tinkerloft is running on right now. Only continue if that is the "
                                 "customer's {device}.",
                                 {{"device", device->title()}})
                            : tr("A live scan reads the machine Tinkerloft is running on right now. Only continue if that is the "
                                 "customer's device.")};
    if (device && device->os != DeviceOs::none && device->os != DiagnosticsEngine::hostOs())
        message << tr("Note: this device is registered as {os}, but the app is running on {platform}.",
                      {{"os", label(device->os)}, {"platform", platform}});
    message << tr("The scan is read-only and changes nothing.");
    const Question question{.title = tr("Scan this {platform} device?", {{"platform", platform}}),
                            .message = message.join("\n\n"),
                            .confirmLabel = tr("Run scan")};
    if (!co_await confirm(this, question) || !here || m_scanning) co_return;
    store().requireWritable();
    m_scanning = true;
    rebuild();
    QString outcome;
    try {
        const ScanResult result = co_await DiagnosticsEngine::scanThisDevice();
        store().applyScan(jobId, result);
        const Job* scanned = store().job(jobId);
        if (!scanned) throw ShopError(tr("This job was deleted."));
        const auto score = HealthScore::evaluate(scanned->checks).score;
        outcome = trn(double(result.checks.size()), "Scan complete: {n} check · health {score}",
                      "Scan complete: {n} checks · health {score}", {{"score", score ? QString::number(*score) : tr("n/a")}});
    } catch (...) {
        outcome = tr("Scan failed: {error}", {{"error", friendlyError(std::current_exception())}});
    }
    snack(page, outcome);
    if (!here) co_return;
    m_scanning = false;
    rebuild();
}

void ThisComputer::record(const CheckResult& test, const std::vector<std::function<bool(const CheckResult&)>>& suits) {
    store().editJob(m_jobId, [&](Job& job) {
        for (const auto& suitsTest : suits)
            for (CheckResult& check : job.checks)
                if (!check.automated && suitsTest(check)) {
                    check.status = test.status;
                    check.detail = test.detail;
                    return;
                }
        job.checks << test;
        job.checks.last().key = "c." + newId();
    });
}

Flow ThisComputer::touchTest() {
    const auto passed = co_await showTouchTest(this);
    if (!passed) co_return;
    record({.category = display,
            .label = TL_TEXT("Touchscreen grid test"),
            .status = *passed ? CheckStatus::pass : CheckStatus::fail,
            .detail = *passed ? TL_TEXT("Touch grid test completed, every zone responded") : TL_TEXT("Touch grid test failed"),
            .weight = 3},
           {[](const CheckResult& check) { return check.label.contains("touch", Qt::CaseInsensitive); }});
}

Flow ThisComputer::screenTest() {
    co_await showColorTest(this);
    const auto verdict = co_await showDialog<DisplayVerdict>(this);
    if (!verdict) co_return;
    constexpr const char* results[] = {TL_TEXT("Colour test (white/black/RGB/grey) pass"),
                                       TL_TEXT("Colour test (white/black/RGB/grey) attention"),
                                       TL_TEXT("Colour test (white/black/RGB/grey) fail")};
    record({.category = display,
            .label = TL_TEXT("Display colour test"),
            .status = *verdict,
            .detail = results[int(*verdict)],
            .weight = 3},
           {[](const CheckResult& check) {
                return check.category == display && check.label.startsWith("display", Qt::CaseInsensitive);
            },
            [](const CheckResult& check) { return check.category == display; }});
}

}  // namespace

View thisComputer(const QString& jobId) { return part<ThisComputer>(jobId); }

}  // namespace ui
