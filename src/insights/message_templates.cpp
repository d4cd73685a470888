#include "insights/message_templates.h"

#include <QRegularExpression>

#include "l10n/l10n.h"
#include "l10n/sentence.h"
#include "models/format.h"
#include "rules/payment_details.h"
#include "store/app_store.h"

namespace {

const char* englishTemplate(MessageKind kind) {
    switch (kind) {
        case MessageKind::received:
            return TL_TEXT(
                "Hi {first_name}, we have received your {device} (job {job}). We will be in touch as soon as we have looked at "
                "it.\n{business}");
        case MessageKind::quote:
            return TL_TEXT(
                "Hi {first_name}, your {device} needs: {repair}. The price is {total}. Reply YES to approve, or call us on "
                "{business_phone}. Job {job}.\n{business}");
        case MessageKind::ready:
            return TL_TEXT(
                "Hi {first_name}, good news: your {device} is ready for collection. Amount to pay: {balance}. Please bring job "
                "number {job}.\n{business}");
        case MessageKind::reminder:
            return TL_TEXT(
                "Hi {first_name}, a friendly reminder that invoice {invoice} of {balance} was due on {due_date}. "
                "{payment_details}\nThank you, {business}");
        case MessageKind::delay:
            return TL_TEXT(
                "Hi {first_name}, your {device} (job {job}) is taking a little longer than promised. We will let you know as "
                "soon as it is ready.\n{business}");
        case MessageKind::collect:
            return TL_TEXT(
                "Hi {first_name}, a reminder that your {device} (job {job}) is ready and still waiting to be collected. Please "
                "come by when it suits you.\n{business}");
        case MessageKind::review:
            return TL_TEXT(
                "Hi {first_name}, thank you for choosing us for your {device}. If you are happy with the repair, a short review "
                "helps us a lot: {review_link}\n{business}");
        case MessageKind::custom:
            break;
    }
    return TL_TEXT("Hi {first_name},\n\n{business}");
}

/// What a message is about. The customer and the device may be missing.
struct Subject {
    const Job& job;
    const Customer* customer;
    const Device* device;
    const AppSettings& settings;
    double balance;

    QString invoiceNumber() const { return job.invoiceNumber.isEmpty() ? job.number : job.invoiceNumber; }
};

QString firstName(const Customer* customer) { return customer ? customer->firstName() : QString(); }

QString repair(const Subject& about) {
    const QString title = about.job.repairTitle.trimmed();
    if (!title.isEmpty()) return title;
    QStringList lines;
    for (const LineItem& line : about.job.lineItems)
        if (!line.description.trimmed().isEmpty()) lines += line.description;
    return lines.join(", ");
}

QString dueDate(const Subject& about) {
    const auto due = about.job.dueDate();
    return due ? fmtDate(*due) : QString();
}

QString paymentLink(const Subject& about) { return paymentLinkFor(about.settings, about.invoiceNumber(), about.balance); }

/// Every way to pay that the shop has set up.
QString paymentDetails(const Subject& about) {
    const AppSettings& settings = about.settings;
    QStringList ways;
    if (const QString link = paymentLink(about); !link.isEmpty()) ways += labelled(tr("Pay online"), link);
    if (const QString number = settings.mobilePayNumber.trimmed(); !number.isEmpty()) {
        const QString name = settings.mobilePayName.trimmed();
        ways += labelled(name.isEmpty() ? tr("Mobile payment") : name, number) + '.';
    }
    const QString otherwise = settings.paymentInfo.trimmed();
    if (!settings.iban.trimmed().isEmpty())
        ways += "IBAN " + formatIban(settings.iban) + '.';
    else if (!otherwise.isEmpty())
        ways += otherwise;
    return ways.join(' ');
}

struct Placeholder {
    const char* key;
    const char* description;
    QString (*value)(const Subject& about);
    bool leadsToShop = false;  ///< a sentence that names nothing else is empty words without it
};
constexpr Placeholder placeholders[] = {
    {"first_name", TL_TEXT("Customer first name (or contact person)"),
     [](const Subject& about) { return firstName(about.customer); }},
    {"customer", TL_TEXT("Customer full name"),
     [](const Subject& about) { return about.customer ? about.customer->name : QString(); }},
    {"device", TL_TEXT("Device, e.g. iPhone 13"),
     [](const Subject& about) { return about.device ? about.device->title() : tr("device"); }},
    {"job", TL_TEXT("Job number"), [](const Subject& about) { return about.job.number; }},
    {"repair", TL_TEXT("Proposed repair"), repair},
    {"total", TL_TEXT("Job total"), [](const Subject& about) { return fmtMoney(about.job.totals(about.settings).gross); }},
    {"balance", TL_TEXT("Amount still to pay"), [](const Subject& about) { return fmtMoney(qMax(0.0, about.balance)); }},
    {"invoice", TL_TEXT("Invoice number"), [](const Subject& about) { return about.invoiceNumber(); }},
    {"due_date", TL_TEXT("Invoice due date"), dueDate},
    {"payment_details", TL_TEXT("How to pay (from Settings)"), paymentDetails},
    {"payment_link", TL_TEXT("Payment link (from Settings)"), paymentLink, true},
    {"review_link", TL_TEXT("Review link (from Settings)"),
     [](const Subject& about) { return about.settings.reviewUrl.trimmed(); }, true},
    {"business", TL_TEXT("Your business name"), [](const Subject& about) { return about.settings.businessName; }},
    {"business_phone", TL_TEXT("Your phone number"), [](const Subject& about) { return about.settings.phone.trimmed(); }, true},
};

const Placeholder* placeholderFor(const QString& key) {
    const auto known = std::ranges::find_if(placeholders, [&](const Placeholder& p) { return key == p.key; });
    return known == std::end(placeholders) ? nullptr : known;
}

const QRegularExpression& placeholderForm() {
    static const QRegularExpression form("\\{([a-z_]+)\\}");
    return form;
}

/// Whether a sentence only sends the customer to a phone or a page that the shop doesn't have.
bool leadsNowhere(const QString& sentence, const Subject& about) {
    bool nowhere = false;
    for (auto matches = placeholderForm().globalMatch(sentence); matches.hasNext();) {
        const Placeholder* placeholder = placeholderFor(matches.next().captured(1));
        if (!placeholder || !placeholder->leadsToShop || !placeholder->value(about).isEmpty()) return false;
        nowhere = true;
    }
    return nowhere;
}

QString withoutIdleSentences(const QString& text, const Subject& about) {
    static const QRegularExpression sentences("[^\\n]+?(?:[.!?]+(?=\\s|\\z)|(?=\\n|\\z))");
    QString kept;
    qsizetype done = 0;
    for (auto matches = sentences.globalMatch(text); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        kept += text.mid(done, match.capturedStart() - done);
        if (!leadsNowhere(match.captured(), about)) kept += match.captured();
        done = match.capturedEnd();
    }
    return kept + text.mid(done);
}

/// One pass, so that a value with braces of its own stays as it is.
QString withValues(const QString& text, const Subject& about) {
    QString filled;
    qsizetype done = 0;
    for (auto matches = placeholderForm().globalMatch(text); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        const Placeholder* placeholder = placeholderFor(match.captured(1));
        if (!placeholder) continue;
        filled += text.mid(done, match.capturedStart() - done) + placeholder->value(about);
        done = match.capturedEnd();
    }
    return filled + text.mid(done);
}

/// Matches outside of links, which must stay as they are.
QRegularExpression besideLinks(const QString& pattern) {
    return QRegularExpression("(?:\\w+://|www\\.)\\S+(*SKIP)(*FAIL)|" + pattern);
}

QString withoutBlanksBeforeMarks(QString text) {
    static const QRegularExpression blanks("[ \\t]+(?=[,:!])");
    return text.remove(blanks);
}

/// Some texts say "your device {device}", which needs no second "device" where the job has none.
QString namingDeviceOnce(QString text) { return text.replace(tr("device") + " {device}", tr("device")); }

/// Closes the gaps that empty values leave behind.
QString tidied(QString text) {
    static const QRegularExpression doubleStop = besideLinks("(?<!\\.)\\.\\.(?!\\.)"), doubleMark = besideLinks(",:"),
                                    blanks("[ \\t]{2,}"), trailing(" +(?=\\n)");
    return withoutBlanksBeforeMarks(text)
        .replace(doubleMark, ":")
        .replace(doubleStop, ".")
        .replace(blanks, " ")
        .remove(trailing)
        .trimmed();
}

}  // namespace

QString defaultTemplate(MessageKind kind) { return tr(englishTemplate(kind)); }

QString messageTemplate(MessageKind kind, const AppSettings& settings) {
    const QString own = settings.messageTemplates.value(nameOf(kind));
    return own.trimmed().isEmpty() ? defaultTemplate(kind) : own;
}

OrderedMap<QString> messagePlaceholders() {
    OrderedMap<QString> explained;
    for (const Placeholder& placeholder : placeholders) explained[placeholder.key] = tr(placeholder.description);
    return explained;
}

QString fillMessage(const QString& text, const Job& job, const AppStore& store) {
    // A text that names the invoice asks for all of it, also for what its other jobs cost.
    const CombinedInvoice* shared = text.contains("{invoice}") ? store.combinedInvoiceOf(job) : nullptr;
    const Subject about{job, store.customer(job.customerId), store.device(job.deviceId), store.settings(),
                        shared ? store.invoiceBalance(*shared) : job.balance(store.settings())};
    return tidied(withValues(withoutIdleSentences(about.device ? text : namingDeviceOnce(text), about), about));
}

QString readyMadeMessage(MessageKind kind, const Job& job, const AppStore& store) {
    const QString language = store.settings().documentLanguageFor(store.customer(job.customerId));
    L10n::ensure(language);
    const L10n::Scope scope(language);
    const bool isNews = kind == MessageKind::ready;
    QString text = messageTemplate(kind, store.settings());
    if (isNews && job.isRefused())
        text = job.byPost ? tr("Hi {first_name}, as you wished, we have not repaired your {device}, and we send it back to you by "
                               "post. Amount to pay: {balance}. Job {job}.\n{business}")
                          : tr("Hi {first_name}, as you wished, we have not repaired your {device}. You can collect it now. Amount "
                               "to pay: {balance}. Please bring job number {job}.\n{business}");
    else if (job.byPost && (isNews || kind == MessageKind::collect))
        text = tr("Hi {first_name}, your {device} is ready, and we send it back to you by post. Amount to pay: {balance}. Job "
                  "{job}.\n{business}");
    return fillMessage(text, job, store);
}

QString appointmentReminder(const Appointment& appointment, const AppStore& store) {
    const Device* device = store.device(appointment.deviceId);
    const QString text =
        tr("Hi {first_name}, a reminder of your appointment on {date} at {time}{device}. See you then!\n{business}",
           {{"first_name", firstName(store.customer(appointment.customerId))},
            {"date", fmtDate(appointment.at)},
            {"time", fmtTime(appointment.at)},
            {"device", device ? tr(" for your {device}", {{"device", device->title()}}) : QString()},
            {"business", store.settings().businessName}});
    return withoutBlanksBeforeMarks(text).trimmed();
}
