#pragma once
#include <QString>

#include "models/enums.h"
#include "models/ordered_map.h"

class AppStore;
struct AppSettings;
struct Appointment;
struct Job;

/// The built-in text of this kind of message, in the active language.
QString defaultTemplate(MessageKind kind);
/// The shop's own text of this kind, else the built-in one.
QString messageTemplate(MessageKind kind, const AppSettings& settings);

/// The names that a template may hold in braces and what they stand for, in the order in which they are explained.
OrderedMap<QString> messagePlaceholders();

/// The finished text of a template for a job.
QString fillMessage(const QString& text, const Job& job, const AppStore& store);

/// Whether a message of this kind is true of the job as it stands now.
bool suits(MessageKind kind, const Job& job, const AppStore& store);
/// The finished message of this kind, in the customer's language. The built-in text asks nobody to the counter for a parcel,
/// nor calls it good news when a repair was refused.
QString readyMadeMessage(MessageKind kind, const Job& job, const AppStore& store);
/// What the customer reads above it in an e-mail.
QString messageSubject(MessageKind kind, const Job& job, const AppStore& store);

struct Reminder {
    QString subject, text;
};
/// Of a booked visit, in the customer's language.
Reminder appointmentReminder(const Appointment& appointment, const AppStore& store);
