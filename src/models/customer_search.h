#pragma once
#include "models/customer.h"
#include "models/format.h"
#include "models/phone_number.h"
#include "models/record_search.h"
#include "models/settings.h"
#include "util/numbers.h"

/// Finds customers by some of their texts, and by at least three digits of their phone number.
class CustomerSearch {
public:
    explicit CustomerSearch(RecordSearch<Customer>::Texts texts) : m_texts(std::move(texts)) {}

    /// Takes over what changed in the shop's list.
    void follow(const Records<Customer>& customers) {
        m_phones.follow(customers);
        m_texts.follow(customers);
    }
    const Records<Customer>& records() const { return m_texts.records(); }
    void lookFor(const QString& typed) {
        m_texts.lookFor(typed);
        QString number;
        m_isDigits.clear();
        for (const QString& word : searchWords(typed)) {
            m_isDigits.push_back(std::ranges::none_of(word, [](QChar c) { return c.isLetter(); }));
            if (m_isDigits.back()) number += word;
        }
        constexpr int telling = 5;  // "030" alone stays what it is
        const QString digits = digitsOf(number), national = nationalDigits(number, Fmt::settings().countryCode);
        m_isPhone = digits.size() >= 3;
        if (m_isPhone) m_phones.lookFor(national.size() < telling ? digits : national);
    }
    bool matches(int i, int word, Spelling spelling = Spelling::Any) const {
        return m_texts.matches(i, word, spelling) || (m_isPhone && m_isDigits[size_t(word)] && m_phones.matches(i));
    }
    bool matches(int i, Spelling spelling = Spelling::Any) const {
        return allWords(m_texts.words(), [&](int word) { return matches(i, word, spelling); });
    }

private:
    RecordSearch<Customer> m_texts;
    RecordSearch<Customer> m_phones{[](const Customer& customer) {
        // "+44 (0)20 …" is said, and looked for, with the zero or without it.
        return QStringList{digitsOf(customer.phone), internationalDigits(customer.phone, {})};
    }};
    std::vector<bool> m_isDigits;  ///< by word: the groups of a phone number are looked for as one
    bool m_isPhone = false;
};
