#pragma once
#include "rules/health_score.h"
#include "ui/shared/live_text.h"
#include "ui/shared/shop.h"

namespace ui {

/// The diagnosis: the checklist with the health score that follows from it, and what was found.
class DiagnoseTab : public ShopScreen {
public:
    explicit DiagnoseTab(QString jobId);

    /// Checks of one category. Those of a scan stand apart from those made by hand.
    struct Group {
        bool automated = false;
        QString category;
        QList<CheckResult> checks;

        bool isSame(const Group& other) const { return automated == other.automated && category == other.category; }
        int done() const;
        QColor color() const;
        QString icon() const;
    };
    /// The checklist in order. What a scan merely tells is device information and no check.
    static std::vector<Group> groupsOf(const QList<CheckResult>& checks);

protected:
    View build() override;

private:
    enum class Shown { all, todo, problems };

    View summary(const Job& job, const HealthReport& health, const std::vector<Group>& groups);
    View thisComputer();
    View groupChips(const std::vector<Group>& groups);
    View filters(const Job& job, const HealthReport& health);
    View cards(const std::vector<Group>& groups);
    View card(const Group& group, int width);
    View row(const CheckResult& check, int width);

    void show(Shown shown, std::optional<Group> group);
    void change(const QString& key, const std::function<void(CheckResult&)>& edit);
    Flow addCheck();
    Flow editCheck(CheckResult check);
    Flow copySpecs();
    Flow scan();
    Flow touchTest();
    Flow screenTest();
    /// A test of the display: its result goes to the first check of the job that suits, or to a new one.
    void record(const CheckResult& test, const std::vector<std::function<bool(const CheckResult&)>>& suits);
    void passRemaining();

    const QString m_jobId;
    LiveText m_findings;
    Shown m_shown = Shown::all;
    std::optional<Group> m_group;  ///< the only one shown
    bool m_scanning = false;
};

/// What is known of the device: from its record, the last scan, and checks that only inform.
QList<std::pair<QString, QString>> deviceInformation(const Job& job, const Device* device);

}  // namespace ui
