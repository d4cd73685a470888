#include "store/named_media.h"

#include <QSet>

#include "store/media_name.h"

namespace {

template <class T>
QStringList mediaOf(const T& record) {
    QStringList names;
    record.eachText(FieldRule::Media, [&](const QString& name) {
        if (isSafeMediaName(name)) names << name;
    });
    return names;
}

template <class T>
bool nameMedia(const Records<T>&) {
    return std::ranges::any_of(T::fieldInfos(), [](const FieldInfo& field) { return field.rules & FieldRule::Media; });
}

void leaveOut(QStringList& names, const QStringList& others) {
    const QSet<QString> known(others.begin(), others.end());
    names.removeIf([&](const QString& name) { return known.contains(name); });
}

}  // namespace

QStringList mediaIn(const ShopData& data) {
    QStringList names = mediaOf(data.settings);
    ShopData::eachList(data, [&](const char*, const auto& list) {
        if (!nameMedia(list)) return;
        for (const auto& record : list) names << mediaOf(record);
    });
    names.removeDuplicates();
    return names;
}

void NamedMedia::follow(const ShopData& now, QStringList& unnamed) {
    QStringList before = mediaOf(m_known.settings), added = mediaOf(now.settings);
    m_known.settings = now.settings;
    ShopData::eachPair(m_known, now, [&](const char* key, auto& known, const auto& list) {
        if (!nameMedia(list)) return;
        std::vector<QStringList>& names = m_names[key];
        for (size_t gone = size_t(list.size()); gone < names.size(); ++gone) before << names[gone];
        names.resize(size_t(list.size()));
        known.follow(list, [&](int place) {
            QStringList& named = names[size_t(place)];
            before << named;
            named = mediaOf(list.at(place));
            added << named;
        });
    });

    leaveOut(unnamed, added);
    leaveOut(before, added);
    if (!before.isEmpty()) leaveOut(before, mediaIn(now));  // another record may share the file
    unnamed << before;
}
