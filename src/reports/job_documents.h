#pragma once
#include "models/customer.h"
#include "models/device.h"
#include "models/document_language.h"
#include "models/job.h"
#include "reports/finished_document.h"
#include "reports/pdf_kit.h"

struct Sale;  // models/sale.h

/// A repair job with all that its documents show. They are made of nothing else.
struct JobRecords {
    Job job;
    std::optional<Customer> customer;
    std::optional<Device> device;
    DocumentShop shop;

    static JobRecords of(const AppStore& store, const Job& job);
    static JobRecords of(const AppStore& store, const Sale& sale);  ///< its customer, under a job that says nothing
    /// As they were when a paper was signed, sent or issued: it goes on saying so. What it prints needs an
    /// Fmt::Scope with these settings.
    JobRecords asOf(DateTime at) const;

    /// The same for an invoice, and for its credit notes: a correction of the customer's or the shop's name counts for them.
    JobRecords asBilled(const QString& invoice, DateTime at) const;
    /// The same for a sale's receipt, on which a name that was put right that day is right.
    JobRecords onReceipt(DateTime at) const;

    const Customer* customerOrNull() const { return customer ? &*customer : nullptr; }
    const Device* deviceOrNull() const { return device ? &*device : nullptr; }

private:
    void nameShop(const DocumentShop& today, DateTime at);  ///< as it was called then, and nothing else of it
};

page::Document buildIntakeReceipt(const JobRecords& records);
page::Document buildRepairInformationForm(const JobRecords& records);
page::Document buildLabel(const JobRecords& records);
page::Document buildQuote(const JobRecords& records);
page::Document buildInvoice(const JobRecords& records);
page::Document buildJobReport(const JobRecords& records);

/// One of the documents that a job offers, in the order of their cards.
class JobDoc {
public:
    enum Kind { intake, repairForm, label, quote, invoice, report };
    JobDoc(Kind kind) : m_kind(kind) {}
    operator Kind() const { return m_kind; }

    // English source texts, for tr.
    QString title() const;
    QString description() const;

    QString fileName(const Job& job) const;
    page::Paper format(const AppSettings& settings) const;  ///< the paper to ask the printer for
    /// In the customer's language.
    page::Document build(const JobRecords& records) const;
    /// The same with all that printing, sharing and saving ask for. The invoice of a job that is billed with
    /// others is the one for all of them.
    FinishedDocument finish(const AppStore& store, const Job& job) const;

private:
    Kind m_kind;
};
