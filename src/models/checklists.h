#pragma once
#include "models/job_parts.h"

/// The untested checks that new jobs of a device type begin with, or once did. Closed jobs name it, so none ever changes:
/// what takes its place gets a name of its own and stands behind it.
struct StandardList {
    QString name;
    DeviceType type;
    QList<CheckResult> checks;
};
const QList<StandardList>& standardLists();

/// The latest list of this type. Jobs share its memory until somebody answers.
/// Its texts are English source texts, translated where they are shown.
const QList<CheckResult>& checklistFor(DeviceType type);

/// The list with the answers that `checks` has for it. What a scan found stands before it, all else behind.
QList<CheckResult> onChecklist(QList<CheckResult> checks, QList<CheckResult> list);

/// How many answers are lost on the way to this list.
int answersNotOn(const QList<CheckResult>& list, const QList<CheckResult>& checks);

/// The checks of a closed job in a tenth of the room: one line stands for all that passed and for what nobody tested. Earlier
/// versions show that line and keep it, and their health score is the same.
QList<CheckResult> shortChecks(const QList<CheckResult>& checks, const QList<StandardList>& lists = standardLists());
/// Every single one again, as it was.
QList<CheckResult> wholeChecks(const QList<CheckResult>& checks, const QList<StandardList>& lists = standardLists());
