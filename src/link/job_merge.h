#pragma once
#include <boost/json/object.hpp>

#include "link/record_merge.h"
#include "models/job.h"

/// What of a job counts as a whole, whatever two PCs did to it apart: an invoice that was issued, and what the customer said to
/// the quote. Its fields say which of them belong to these (models/field_rules.h); the others are merged one by one.
///
/// Once one side has billed the job, all that the invoice stands on stays as billed. What the other side wanted stands in the
/// job's log, so that somebody can bill it.
class JobMerge {
public:
    struct Side {
        boost::json::object& json;
        const RecordVersion& version;
        const Job job = Job::fromJson(json);
    };

    /// Of two answers to the quote one counts: the other is taken back in its side's `json`. `before` may be nullptr: unknown.
    JobMerge(const boost::json::object* before, Side theirs, Side main);
    JobMerge(const JobMerge&) = delete;

    /// Once the fields were merged.
    void settle(boost::json::object& merged) const;

private:
    void chargeShippingOnce(boost::json::object& merged) const;
    void keepInvoice(boost::json::object& merged) const;
    void noteWishes(boost::json::object& merged) const;
    void keepPapers(boost::json::object& merged) const;
    void notePrice(boost::json::object& merged) const;
    void keepTakenBack(boost::json::object& merged) const;
    QStringList wishes() const;

    std::optional<Job> m_before;
    const Side m_theirs, m_main;
    const Side* const m_billed;  ///< whose invoice stands; nullptr: none
    const Side& m_other;         ///< the one that gives way, if any has to
};
