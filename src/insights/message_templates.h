#pragma once
#include <QString>
#include <optional>

#include "models/enums.h"
#include "models/ordered_map.h"

class AppStore;
struct AppSettings;
struct Appointment;
struct Job;

/// The built-in text of this kind of message, in the active language. Of an SMS that the shop's account sends no reply
/// reaches the shop.
QString defaultTemplate(MessageKind kind, bool takesReplies = true);
/// The shop's own text of this kind, else the built-in one.
QString messageTemplate(MessageKind kind, const AppSettings& settings);

/// The names that a template may hold in braces and what they stand for, in the order in which they are explained.
OrderedMap<QString> messagePlaceholders();

/// What a template has in braces and what stands for nothing, as it was typed: customers would read it.
QStringList unknownPlaceholders(const QString& text);

/// The finished text of a template for a job.
QString fillMessage(const QString& text, const Job& job, const AppStore& store);

/// Whether a message of this kind is true of the job as it stands now.
bool suits(MessageKind kind, const Job& job, const AppStore& store);
/// What the customer still has to hear from somebody, if it is still true.
std::optional<MessageKind> untold(const Job& job, const AppStore& store);
QString untoldText(MessageKind kind);
/// The finished message of this kind, in the customer's language. It asks nobody to the counter for a parcel, nor calls it good
/// news when nothing was repaired; there a built-in text takes the place of the shop's own, which can't know.
QString readyMadeMessage(MessageKind kind, const Job& job, const AppStore& store);
/// What the customer reads above it in an e-mail.
QString messageSubject(MessageKind kind, const Job& job, const AppStore& store);

struct Reminder {
    QString subject, text;
};
/// Of a booked visit, in the customer's language.
Reminder appointmentReminder(const Appointment& appointment, const AppStore& store);
