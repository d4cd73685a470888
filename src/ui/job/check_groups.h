#pragma once
#include "models/job.h"
#include "ui/kit/kit.h"

namespace ui {

/// Checks of one category. Those of a scan stand apart from those made by hand.
struct CheckGroup {
    bool automated = false;
    QString category;
    QList<CheckResult> checks;

    bool isSame(const CheckGroup& other) const { return automated == other.automated && category == other.category; }
    int done() const;
    QColor color() const;
    QString icon() const;
};
/// The checklist in order. What a scan merely tells is device information and no check.
std::vector<CheckGroup> checkGroupsOf(const QList<CheckResult>& checks);

bool isDone(const CheckResult& check);

}  // namespace ui
