#include "l10n/l10n.h"
#include "models/format.h"
#include "store/app_store.h"

const TimeEntry* AppStore::openTimeEntry(const QString& person) const {
    for (const TimeEntry& entry : timeEntries())
        if (entry.person == person && !entry.end) return &entry;
    return nullptr;
}

TimeEntry AppStore::clockIn(const QString& person) {
    if (const TimeEntry* open = openTimeEntry(person)) return *open;
    const TimeEntry entry = m_data.timeEntries.append({.person = person});
    log(tr("{person} clocked in", {{"person", person}}));
    changed();
    return entry;
}

std::optional<TimeEntry> AppStore::clockOut(const QString& person) {
    const TimeEntry* open = openTimeEntry(person);
    if (!open) return {};
    TimeEntry entry = *open;
    entry.end = DateTime::now();
    m_data.timeEntries.put(entry);
    log(tr("{person} clocked out ({hours})", {{"person", person}, {"hours", fmtHours(entry.duration())}}));
    changed();
    return entry;
}

void AppStore::saveTimeEntry(TimeEntry entry) {
    requireOwner();
    entry.edited = true;
    log(tr("Hours for {person} changed", {{"person", entry.person}}));
    m_data.timeEntries.put(std::move(entry));
    changed();
}

void AppStore::deleteTimeEntry(QString id) {
    const TimeEntry* entry = m_data.timeEntries.find(id);
    if (!entry) return;
    require(Permission::delete_);
    log(tr("Hours for {person} deleted", {{"person", entry->person}}));
    m_data.timeEntries.remove(id);
    changed();
}

OrderedMap<DateTime::Duration> AppStore::hoursByPerson(DateTime from, DateTime to) const {
    OrderedMap<DateTime::Duration> hours;
    for (const TimeEntry& entry : timeEntries()) {
        const DateTime start = std::max(entry.start, from);
        const DateTime end = std::min(entry.end.value_or(DateTime::now()), to);
        if (start < end) hours[entry.person] += end - start;
    }
    return hours;
}
