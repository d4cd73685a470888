#include "ui/job/check_groups.h"

namespace ui {

bool isDone(const CheckResult& check) { return check.status != CheckStatus::notTested; }

std::vector<CheckGroup> checkGroupsOf(const QList<CheckResult>& checks) {
    std::vector<CheckGroup> groups;
    for (const CheckResult& check : checks) {
        if (check.automated && check.status == CheckStatus::info) continue;
        const CheckGroup wanted{check.automated, check.category, {}};
        auto group = std::find_if(groups.begin(), groups.end(), [&](const CheckGroup& other) { return other.isSame(wanted); });
        if (group == groups.end()) group = groups.insert(groups.end(), wanted);
        group->checks << check;
    }
    return groups;
}

int CheckGroup::done() const { return int(std::ranges::count_if(checks, isDone)); }

QColor CheckGroup::color() const {
    const auto has = [&](CheckStatus status) { return std::ranges::find(checks, status, &CheckResult::status) != checks.end(); };
    return has(CheckStatus::fail)        ? color::error
           : has(CheckStatus::warn)      ? color::warn
           : has(CheckStatus::notTested) ? color::dim
                                         : color::good;
}

QString CheckGroup::icon() const {
    static const QHash<QString, const char*> icons{{"power", "power_settings_new"},
                                                   {"display", "monitor"},
                                                   {"battery", "battery_charging_full"},
                                                   {"cameras", "photo_camera"},
                                                   {"camera", "photo_camera"},
                                                   {"imaging", "photo_camera"},
                                                   {"lens", "camera"},
                                                   {"audio", "volume_up"},
                                                   {"output", "volume_up"},
                                                   {"outputs", "volume_up"},
                                                   {"inputs", "input"},
                                                   {"inputs / outputs", "input"},
                                                   {"controls", "tune"},
                                                   {"connectivity", "wifi"},
                                                   {"link", "wifi"},
                                                   {"sensors", "sensors"},
                                                   {"biometrics", "fingerprint"},
                                                   {"storage", "storage"},
                                                   {"media", "storage"},
                                                   {"thermal", "thermostat"},
                                                   {"security", "shield"},
                                                   {"drive", "rotate_right"},
                                                   {"tonearm", "album"},
                                                   {"flight", "flight"},
                                                   {"brakes", "electric_scooter"},
                                                   {"wheels", "electric_scooter"},
                                                   {"frame", "electric_scooter"},
                                                   {"lights", "lightbulb"},
                                                   {"condition", "auto_awesome"},
                                                   {"custom", "add_task"}};
    return icons.value(category.toLower(), "checklist");
}

}  // namespace ui
