#pragma once
#include "models/customer.h"
#include "models/record_search.h"
#include "util/numbers.h"

/// Finds customers by some of their texts, and by at least three digits of their phone number.
class CustomerSearch {
public:
    explicit CustomerSearch(RecordSearch<Customer>::Texts texts) : m_texts(std::move(texts)) {}

    /// Takes over what changed in the shop's list; false when nothing did.
    bool follow(const Records<Customer>& customers) {
        m_phones.follow(customers);
        return m_texts.follow(customers);
    }
    const Records<Customer>& records() const { return m_texts.records(); }
    void lookFor(const QString& query) {
        m_texts.lookFor(query);
        const QString digits = digitsOf(query);
        m_isPhone = digits.size() >= 3;
        if (m_isPhone) m_phones.lookFor(digits);
    }
    bool matches(int i) const { return m_texts.matches(i) || (m_isPhone && m_phones.matches(i)); }

private:
    RecordSearch<Customer> m_texts;
    RecordSearch<Customer> m_phones{[](const Customer& customer) { return QStringList{digitsOf(customer.phone)}; }};
    bool m_isPhone = false;
};
