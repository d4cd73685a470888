#pragma once
#include <QStringList>

struct AppSettings;
struct CreditNote;
struct Customer;
struct Job;

// Electronic invoices as Danish authorities take them, in the OIOUBL 2.02 format. A customer may be nullptr.

/// Whether the shop sends this customer such documents: Danish shops do to businesses.
bool takesOioubl(const Customer* customer, const AppSettings& settings);

/// What keeps the document from being accepted, in words for the shop; empty: it can be sent.
QStringList oioublProblems(const Job& job, const Customer* customer, const AppSettings& settings);
QStringList oioublProblems(const CreditNote& note, const Customer* customer, const AppSettings& settings);

// The XML text, to be saved as UTF-8. Only for what has no problems.
QString buildOioublInvoice(const Job& job, const Customer* customer, const AppSettings& settings);
QString buildOioublCreditNote(const CreditNote& note, const Customer* customer, const AppSettings& settings);
