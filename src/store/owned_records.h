#pragma once
#include <algorithm>
#include <vector>

#include "models/records.h"

/// Finds what belongs to another record, such as the jobs of a device, without a walk through those of all the years.
template <class T>
class OwnedRecords {
public:
    explicit OwnedRecords(QString T::*owner) : m_owner(owner) {}

    /// In the order of the list. What changed since the last call is looked at anew.
    QList<const T*> of(const QString& ownerId, const Records<T>& records) {
        for (size_t gone = size_t(records.size()); gone < m_owners.size(); ++gone) m_places[m_owners[gone]].removeOne(int(gone));
        m_owners.resize(size_t(records.size()));
        m_known.follow(records, [&](int place) { put(place, records.at(place).*m_owner); });
        QList<const T*> found;
        for (const int place : m_places.value(ownerId)) found << &records.at(place);
        return found;
    }

private:
    void put(int place, const QString& owner) {
        m_places[m_owners[size_t(place)]].removeOne(place);
        QList<int>& places = m_places[owner];
        places.insert(std::ranges::lower_bound(places, place), place);
        m_owners[size_t(place)] = owner;
    }

    QString T::*const m_owner;
    Records<T> m_known;
    std::vector<QString> m_owners;  ///< by place
    QHash<QString, QList<int>> m_places;
};
