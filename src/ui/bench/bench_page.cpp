#include "insights/today_jobs.h"
#include "ui/bench/bench.h"
#include "ui/pages.h"
#include "ui/shared/shop.h"
#include "ui/shared/tiles.h"
#include "util/joined.h"

namespace ui {
namespace {

constexpr int besideEachOther = 820, railWidth = 250;

/// The bench of one job: its meter and its camera, and what is known of its board.
class BenchWorkspace : public ShopScreen {
public:
    explicit BenchWorkspace(QString jobId) : m_bench(this, std::move(jobId)) {
        followWidth();
        connect(&benchNotifier(), &ChangeNotifier::changed, this, &Screen::rebuild);
        QTimer::singleShot(0, this, [this] {
            if (auto* keys = BenchKeysWidget::within(this)) keys->takeFocus();
        });
    }

protected:
    View build() override {
        const auto tool = [this](BenchTool tool) { return Panel{benchTool(&m_bench, tool, BenchPlace::job)}; };
        const View papers = when(!m_bench.deviceId.isEmpty(), [this] { return manualsPanel(m_bench.deviceId, m_bench.jobId); });
        const bool wide = width() >= besideEachOther * textScale();
        const auto half = [wide](View view) { return (wide ? std::move(view).expand() : std::move(view)).align(Qt::AlignTop); };
        const View tools =
            RowOrColumn{wide, {half(tool(BenchTool::meter)), half(Column{{tool(BenchTool::camera), papers}, 14})}, 14};
        return BenchKeys{tools, &m_bench, [this] { return photograph(this, &m_bench); }};
    }

private:
    Bench m_bench;
};

View workspace(const QString& jobId) { return part<BenchWorkspace>(jobId).key("bench of " + jobId); }

/// The user's jobs, and the bench of the one they chose.
class MyBenchPage : public ShopScreen {
public:
    MyBenchPage() : m_jobId(focusedJob().get()) { followWidth(); }

protected:
    View build() override {
        const Job* job = jobOnBench(store(), m_jobId);
        const TodayJobs all(store(), store().actor(), DateTime::now());
        const QList<BenchJob> mine = myQueue(all);
        const int space = pagePadding(this).left();
        const auto back = [this] { return OutlinedButton{tr("All jobs"), [this] { choose({}); }, "arrow_back"}; };
        const View header = PageHeader{
            .title = tr("Bench"),
            .subtitle = job ? job->number + " · " + all.deviceTitle(*job) : QString(),
            .actions =
                job ? Views{OutlinedButton{tr("Open job"), [this] { return openJob(this, m_jobId); }, "assignment"}, back()}
                    : Views(),
            .toolbar = true};
        if (!job) return Scroll{Column{{header, overview(mine)}, 14}.pad(space)};
        const bool hasRail = width() >= 1000 * textScale() && mine.size() > 1;
        const View bench = Scroll{Column{{header, workspace(m_jobId)}, 14}.pad(space)}.key("bench").expand();
        return Row{{when(hasRail, [&] { return Scroll{rail(mine)}.width(railWidth); }), bench}, 0, Cross::Fill};
    }
    void keyPressEvent(QKeyEvent* event) override {
        if (!benchTakesKey(this, *event)) ShopScreen::keyPressEvent(event);
    }

private:
    View overview(const QList<BenchJob>& mine) {
        if (mine.isEmpty())
            return EmptyState{"handyman", tr("Your bench is free."),
                              tr("Take a job on the Today page, or open the bench from a job's Repair tab.")};
        return Column{each(mine,
                           [this](const BenchJob& entry) {
                               return JobTile{
                                   .job = *entry.job, .namesCustomer = true, .onTap = [this, id = entry.job->id] { choose(id); }}
                                   .key(entry.job->id);
                           }),
                      8};
    }
    View rail(const QList<BenchJob>& mine) {
        return Column{each(mine,
                           [this](const BenchJob& entry) {
                               const QString id = entry.job->id;
                               return ListTile{.title = entry.device,
                                               .subtitle = joined({entry.job->number, entry.title.section('\n', 0, 0)}),
                                               .onClick = [this, id] { choose(id == m_jobId ? QString() : id); },
                                               .marked = id == m_jobId}
                                   .key(id);
                           }),
                      4}
            .pad(12, 16, 0, 16);
    }
    void choose(const QString& jobId) {
        m_jobId = jobId;
        focusedJob().set(jobId);
        rebuild();
    }

    QString m_jobId;
};

class BenchPage : public ShopScreen {
public:
    explicit BenchPage(QString jobId) : m_jobId(std::move(jobId)) {}

protected:
    View build() override {
        const Job* job = store().job(m_jobId);
        const Device* device = job ? store().device(job->deviceId) : nullptr;
        return PageFrame{.title = tr("Bench"),
                         .body = workspace(m_jobId),
                         .bodyWidth = 1400,
                         .subtitle = job ? job->number + (device ? " · " + device->title() : QString()) : QString()};
    }
    void keyPressEvent(QKeyEvent* event) override {
        if (!benchTakesKey(this, *event)) ShopScreen::keyPressEvent(event);
    }

private:
    const QString m_jobId;
};

}  // namespace

View benchPage() { return part<MyBenchPage>(); }
Task<> showBench(Caller from, QString jobId) { co_await pushPage<BenchPage>(from, jobId); }

}  // namespace ui
