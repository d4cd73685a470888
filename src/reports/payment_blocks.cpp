#include "reports/payment_blocks.h"

#include <algorithm>
#include <cmath>

#include "l10n/l10n.h"
#include "l10n/sentence.h"
#include "models/format.h"
#include "models/money.h"
#include "reports/document_blocks.h"
#include "reports/page/picture.h"
#include "rules/payment_details.h"
#include "util/joined.h"
#include "util/numbers.h"

using namespace page;

namespace {

Block paymentRow(const QString& text, double amount) {
    return Box({.padding = {0, 0, Table::Style().padding.right(), 2}}, Row{Text(text).stretch(), Text(fmtMoney(amount))}.gap(6));
}

/// An amount as it was handed over and, where it settled another one, the difference.
Blocks movedRows(const QString& text, double amount, double rounding, const AppSettings& settings) {
    const int decimals = settings.currencyDecimals;
    const double shown = roundTo(amount, decimals), rest = roundTo(roundTo(amount + rounding, decimals) - shown, decimals);
    Blocks rows;
    if (shown != 0 || rest != 0) rows << paymentRow(text, shown);
    if (rest != 0) rows << paymentRow("  " + tr("Rounding"), rest);
    return rows;
}

/// What the customer got back with a credit note. `sign` is -1 where that is taken from payments.
Blocks moneyBackRows(const CreditNote& note, const QString& prefix, int sign, const AppSettings& settings) {
    const QString refund = tr("Refunded by {method}", {{"method", settings.methodName(note.refundMethod)}});
    const bool isCredit = note.movedToCredit != 0;
    return movedRows(prefix + (isCredit ? tr("Customer credit") : refund), sign * note.moneyBack(), sign * note.refundRounding,
                     settings);
}

/// The shop's accounts, a line each.
QStringList accounts(const AppSettings& settings) {
    QStringList lines;
    if (!settings.iban.trimmed().isEmpty()) {
        const QString bic = settings.bic.trimmed().toUpper();
        lines << "IBAN " + formatIban(settings.iban) + (bic.isEmpty() ? QString() : "   BIC " + bic);
    }
    if (const QString number = settings.mobilePayNumber.trimmed(); !number.isEmpty()) {
        const QString name = settings.mobilePayName.trimmed();
        lines << labelled(name.isEmpty() ? tr("Mobile payment") : name, number);
    }
    if (const QString info = settings.paymentInfo.trimmed(); !info.isEmpty()) lines << info;
    return lines;
}

QString bankTransfer(const AppSettings& settings, const QString& reference, double amount) {
    if (settings.currency != "EUR" || !isOwed(amount)) return {};
    const QString payee = settings.businessName.trimmed().isEmpty() ? "Payee" : settings.businessName;
    return epcQrPayload(settings.bic, ibanOf(settings), payee, reference, round2(amount));
}

/// Stands beside the heading and its text.
Block codeToScan(const QString& data, const QString& caption) {
    if (data.isEmpty()) return {};
    const Text below(caption, {.size = 7, .color = color::muted, .align = Align::Center});
    return Column{Space(14), QrCode(data, 86, QrCode::Medium).centered(), Space(3), below}.wide(
        std::clamp(below.naturalWidth(), 92.0, 110.0));
}

}  // namespace

Block blocks::paymentsReceived(const QList<Payment>& payments, const QList<CreditNote>& earlier, const AppSettings& settings) {
    Blocks rows;
    for (const Payment& payment : payments) {
        const QString method = payment.method.isEmpty() ? QString() : settings.methodName(payment.method);
        rows << movedRows(joined({fmtDate(payment.at), method, payment.note}, "  ·  "), payment.amount, payment.rounding,
                          settings);
    }
    for (const CreditNote& note : earlier)
        rows << moneyBackRows(note, fmtDate(note.date) + "  ·  " + note.number + "  ·  ", -1, settings);
    return section(tr("Payments received"), rows);
}

Block blocks::credited(const QList<CreditNote>& notes, const AppSettings& settings) {
    Blocks rows;
    for (const CreditNote& note : notes)
        rows << paymentRow(joined({fmtDate(note.date), note.number, note.reason}, "  ·  "), -note.total(settings))
             << moneyBackRows(note, "  ", 1, settings);
    return section(tr("Credit notes"), rows);
}

Block blocks::amountBox(bool paid, double balance, DateTime due) {
    const QColor ink = paid ? color::green : color::ink;
    const QString text = isOwed(-balance) ? tr("To give back")
                         : paid           ? tr("Paid in full. Thank you!")
                                          : tr("Amount due by {date}", {{"date", fmtDate(due)}});
    const Block row =
        Row{
            Text(text, {.size = 11, .color = ink, .bold = true}).stretch(),
            Text(fmtMoney(std::abs(balance)), {.size = 14, .color = ink, .bold = true}),
        }
            .gap(12)
            .middle();
    return Column{
        Space(10),
        Box({.fill = paid ? color::greenTint : color::panel, .radius = 6, .padding = {12, 12, 12, 12}}, row),
    };
}

WaysToPay blocks::waysToPay(const AppSettings& settings, const QString& invoiceNumber, double amount) {
    const QString reference = tr("Invoice {number}", {{"number", invoiceNumber}});
    const QString link = paymentLinkFor(settings, invoiceNumber, amount), transfer = bankTransfer(settings, reference, amount);
    const QStringList lines = accounts(settings);
    if (lines.isEmpty() && link.isEmpty() && transfer.isEmpty()) return {};

    Blocks texts;
    for (const QString& line : lines) texts << Text(line) << Space(2);
    if (!link.isEmpty()) texts << Text(labelled(tr("Pay online"), link), {.color = color::accent, .link = link}) << Space(2);
    texts << Space(2)
          << Text(tr("Please mark your payment \"{reference}\".", {{"reference", reference}}),
                  {.size = 8, .color = color::muted});
    return {section(tr("How to pay"), texts),
            Row{codeToScan(link, tr("Scan to pay online")), codeToScan(transfer, tr("Scan in your banking app"))}.gap(14)};
}

Block blocks::invoiceEnd(const AppSettings& settings, const WaysToPay& ways, std::optional<int> warrantyDays,
                         const Block& signature, bool asksForReview) {
    const Block terms = warrantyAndTerms(settings, warrantyDays);
    const Block signedAt = when(!signature.isNothing(), Column{Space(14), signature}.wide(165));
    const Block review = when(asksForReview, PdfKit::reviewInvite(settings)).wide(92);
    // Short terms find room beside the codes.
    return LowerOf(Column{Row{ways.texts.stretch(), ways.codes}.gap(14), Row{terms.stretch(), signedAt, review}.gap(18)},
                   Column{Row{Column{ways.texts, terms}.stretch(), ways.codes}.gap(14), Row{signedAt, review}.gap(18)});
}

QString blocks::workDone(const Job& job, DateTime invoiceDate) {
    const auto done = job.readyAt ? job.readyAt : job.completedAt;
    return done && !sameDay(*done, invoiceDate) ? fmtDate(*done) : QString();
}

Document blocks::askingForReview(const std::function<Document(bool asks)>& make) {
    const Document asking = make(true);
    if (asking.pageCount() == 1) return asking;
    const Document plain = make(false);
    return plain.pageCount() < asking.pageCount() ? plain : asking;
}
