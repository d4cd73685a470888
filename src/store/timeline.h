#pragma once
#include <limits>
#include <tuple>
#include <vector>

#include "models/job.h"
#include "models/records.h"
#include "models/sale.h"

/// From the first to the last moment at which a record counts for any figure, in microseconds.
struct Span {
    qint64 first, last;
};
constexpr Span noTime{std::numeric_limits<qint64>::max(), std::numeric_limits<qint64>::min()};
Span timesOf(const Job& job);
Span timesOf(const Sale& sale);
/// The same; but all times, while the job is open, money is owed for it by either side, or its customer has yet to hear
/// something.
Span spanOf(const Job& job, const AppSettings& settings);
Span spanOf(const Sale& sale, const AppSettings& settings);

/// What a job without terms of its own owes goes by these.
using JobTerms = std::tuple<double, bool, int>;
JobTerms jobTermsOf(const AppSettings& settings);

/// Finds the records of a period without a look into those of all the years: that would take longer than a frame.
template <class T>
class Timeline {
public:
    /// In the order of the list. What changed since the last call is looked at anew.
    QList<const T*> in(const Records<T>& records, DateTime from, DateTime to, const AppSettings& settings) {
        follow(records, settings);
        QList<const T*> found;
        for (size_t i = 0; i < m_spans.size(); ++i)
            if (m_spans[i].first < to.micros() && m_spans[i].last >= from.micros()) found << &records.at(int(i));
        return found;
    }
    /// Reads them now rather than with the next call.
    void follow(const Records<T>& records, const AppSettings& settings) {
        m_spans.resize(size_t(records.size()));
        m_known.follow(records, [&](int i) { m_spans[size_t(i)] = spanOf(records.at(i), settings); });
    }
    void forget() { m_known.clear(); }

private:
    Records<T> m_known;
    std::vector<Span> m_spans;
};
