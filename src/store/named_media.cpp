#include "store/named_media.h"

#include <QSet>

#include "store/media_name.h"

namespace {

QStringList mediaOf(const Job& job) { return job.mediaFiles(); }
QStringList mediaOf(const Purchase& purchase) { return {purchase.photo}; }
QStringList mediaOf(const ManualEntry& manual) { return {manual.file}; }
QStringList mediaOf(const UsedDevice& device) { return {device.signature}; }

void leaveOut(QStringList& names, const QStringList& others) {
    const QSet<QString> known(others.begin(), others.end());
    names.removeIf([&](const QString& name) { return known.contains(name); });
}

}  // namespace

QStringList mediaIn(const ShopData& data) {
    QStringList names{data.settings.logoFile};
    const auto add = [&](const auto& records) {
        for (const auto& record : records) names << mediaOf(record);
    };
    add(data.jobs);
    add(data.purchases);
    add(data.manuals);
    add(data.usedDevices);
    names.removeDuplicates();
    names.removeIf([](const QString& name) { return !isSafeMediaName(name); });
    return names;
}

template <class T>
void NamedMedia::follow(Known<T>& known, const Records<T>& now, Changes& changes) {
    const size_t count = size_t(now.size());
    for (size_t gone = count; gone < known.names.size(); ++gone) changes.before << known.names[gone];
    known.names.resize(count);
    known.records.follow(now, [&](int place) {
        QStringList& names = known.names[size_t(place)];
        changes.before << names;
        names = mediaOf(now.at(place));
        changes.now << names;
    });
}

void NamedMedia::follow(const ShopData& now, QStringList& unnamed) {
    Changes changes{{std::exchange(m_logo, now.settings.logoFile)}, {now.settings.logoFile}};
    follow(m_jobs, now.jobs, changes);
    follow(m_purchases, now.purchases, changes);
    follow(m_manuals, now.manuals, changes);
    follow(m_usedDevices, now.usedDevices, changes);

    leaveOut(unnamed, changes.now);
    leaveOut(changes.before, changes.now);
    changes.before.removeIf([](const QString& name) { return !isSafeMediaName(name); });
    if (!changes.before.isEmpty()) leaveOut(changes.before, mediaIn(now));  // another record may share the file
    unnamed << changes.before;
}
