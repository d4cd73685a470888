#include "store/named_media.h"

#include <QDirIterator>
#include <QSet>

#include "store/media_name.h"

namespace {

template <class T>
QStringList mediaOf(const T& record) {
    QStringList names;
    record.eachText(FieldRule::Media, [&](const QString& name) {
        if (!name.isEmpty()) names << name;
    });
    return names;
}

template <class T>
bool nameMedia(const Records<T>&) {
    return std::ranges::any_of(T::fieldInfos(), [](const FieldInfo& field) { return field.rules & FieldRule::Media; });
}

}  // namespace

QStringList mediaIn(const ShopData& data) {
    QStringList names = mediaOf(data.settings);
    ShopData::eachList(data, [&](const char*, const auto& list) {
        if (!nameMedia(list)) return;
        for (const auto& record : list) names << mediaOf(record);
    });
    names.removeIf(std::not_fn(isSafeMediaName));
    names.removeDuplicates();
    return names;
}

QStringList missingMedia(const ShopData& data, const QString& mediaDir) {
    QSet<QString> there;
    for (QDirIterator files(mediaDir, QDir::Files); files.hasNext();) there << QFileInfo(files.next()).fileName();
    QStringList missing = mediaIn(data);
    missing.removeIf([&](const QString& name) { return there.contains(name); });
    return missing;
}

bool NamedMedia::contains(const QString& name) const { return m_uses.contains(name) && isSafeMediaName(name); }

void NamedMedia::follow(const ShopData& now, QStringList& unnamed) {
    QStringList gone;
    const auto add = [&](const auto& record) {
        for (const QString& name : mediaOf(record)) ++m_uses[name];
    };
    const auto drop = [&](const auto& record) {
        for (const QString& name : mediaOf(record)) {
            const auto uses = m_uses.find(name);
            if (--*uses > 0) continue;
            m_uses.erase(uses);
            gone << name;
        }
    };
    add(now.settings);
    drop(m_known.settings);
    m_known.settings = now.settings;
    ShopData::eachPair(m_known, now, [&](const char*, auto& known, const auto& list) {
        if (!nameMedia(list)) return;
        known.compare(list, drop, add);
        known = list;
    });

    unnamed.removeIf([this](const QString& name) { return contains(name); });
    gone.removeIf([this](const QString& name) { return m_uses.contains(name) || !isSafeMediaName(name); });
    gone.removeDuplicates();
    unnamed << gone;
}

void NamedMedia::become(NamedMedia next, QStringList& unnamed) {
    for (const QString& name : m_uses.keys())
        if (!next.contains(name) && contains(name)) unnamed << name;
    *this = std::move(next);
}
