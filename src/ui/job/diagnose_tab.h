#pragma once
#include "rules/health_score.h"
#include "ui/job/check_groups.h"
#include "ui/shared/live_text.h"
#include "ui/shared/shop.h"

namespace ui {

/// The diagnosis: the checklist with the health score that follows from it, and what was found.
class DiagnoseTab : public ShopScreen {
public:
    explicit DiagnoseTab(QString jobId);

protected:
    View build() override;

private:
    enum class Shown { all, todo, problems };

    View summary(const Job& job, const HealthReport& health, const std::vector<CheckGroup>& groups);
    View groupChips(const std::vector<CheckGroup>& groups);
    View filters(const Job& job, const HealthReport& health);
    View cards(const std::vector<CheckGroup>& groups);
    View card(const CheckGroup& group, int width);
    View row(const CheckResult& check, int width);

    void show(Shown shown, std::optional<CheckGroup> group);
    void change(const QString& key, const std::function<void(CheckResult&)>& edit);
    Flow addCheck();
    Flow editCheck(CheckResult check);
    Flow copySpecs();
    Flow reloadChecklist(QString action);
    void passRemaining();

    const QString m_jobId;
    LiveText m_findings;
    Shown m_shown = Shown::all;
    std::optional<CheckGroup> m_group;  ///< the only one shown
    QSet<QString> m_listed;             ///< since these were chosen: what is answered stays where it is
};

/// What is known of the device: from its record, the last scan, and checks that only inform.
QList<std::pair<QString, QString>> deviceInformation(const Job& job, const Device* device);

/// The scan and the tests of the screen, for a customer's computer on which the program runs.
View thisComputer(const QString& jobId);

}  // namespace ui
