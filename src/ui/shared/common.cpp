#include "ui/shared/common.h"

#include <QTextBoundaryFinder>
#include <QTimer>
#include <filesystem>
#include <ranges>

#include "messaging/http_client.h"
#include "messaging/service_error.h"
#include "store/shop_errors.h"
#include "ui/shared/shop.h"
#include "util/files.h"

namespace ui {

// ---- errors --------------------------------------------------------------------------

QString friendlyError(const std::exception& error) {
    const auto is = [&]<class E>(std::type_identity<E>) { return dynamic_cast<const E*>(&error); };
    if (const auto* service = is(std::type_identity<ServiceError>())) return service->message;
    qWarning("error: %s", error.what());
    if (const auto* http = is(std::type_identity<HttpError>()))
        return http->kind == HttpError::notSecure
                   ? ::tr("No secure connection could be made. Check the date and time of this computer.")
                   : ::tr("No connection. Check the internet and try again.");
    const auto* file = is(std::type_identity<FileError>());
    if (file && file->isInUse()) return ::tr("The file is open in another program. Close it there, then try again.");
    if (file && file->isDiskFull()) return ::tr("The disk is full. Make room on it, then try again.");
    if (file || is(std::type_identity<std::filesystem::filesystem_error>()))
        return ::tr("The file could not be read or saved. Check that the folder exists and is not read-only.");
    if (const auto* told = is(std::type_identity<ToldError>())) return told->message;
    return ::tr("Something went wrong. Try again.");
}

QString friendlyError(const std::exception_ptr& error) {
    try {
        std::rethrow_exception(error);
    } catch (const std::exception& known) {
        return friendlyError(known);
    } catch (...) {
        return friendlyError(std::exception());
    }
}

QString documentError(const std::exception_ptr& error) {
    return ::tr("Could not create the document: {error}", {{"error", friendlyError(error)}});
}

QWidget* offerWhile(const std::function<bool()>& holds, Caller from, Message offer) {
    offer.stays = true;
    QWidget* shown = holds() ? snack(from, std::move(offer)) : nullptr;
    if (!shown) return nullptr;
    QTimer::singleShot(std::chrono::minutes(10), shown, &QWidget::close);
    store().onChange(shown, [shown, holds] {
        if (!holds()) shown->close();
    });
    return shown;
}

QStringList moneyMethods() {
    QStringList methods = store().settings().paymentMethods;
    methods.removeIf([](const QString& method) { return store().isVoucherMethod(method); });
    return methods;
}

QString lastMoneyMethod(const Job& job) {
    const QStringList methods = moneyMethods();
    for (const Payment& payment : std::views::reverse(job.payments))
        if (payment.amount > 0 && methods.contains(payment.method)) return payment.method;
    return {};
}

// ---- people ----------------------------------------------------------------------------

/// The first characters as people see them; one may take several code units.
static QString firstLetters(const QString& text, int count) {
    QTextBoundaryFinder letters(QTextBoundaryFinder::Grapheme, text);
    while (count-- > 0 && letters.toNextBoundary() >= 0) {
    }
    return letters.position() < 0 ? text : text.first(letters.position());
}

QString initialsOf(const QString& name) {
    const QStringList words = name.simplified().split(' ', Qt::SkipEmptyParts);
    if (words.isEmpty()) return QStringLiteral("·");
    if (words.size() == 1) return firstLetters(words.first(), 2).toUpper();
    return (firstLetters(words.first(), 1) + firstLetters(words.last(), 1)).toUpper();
}

// ---- a job's status --------------------------------------------------------------------

namespace {
struct StageColors {
    QColor accent, text;
};
const StageColors& stageColors(JobStatus status) {
    static const QHash<JobStatus, StageColors> table{
        {JobStatus::intake, {argb(0xFF8D969E), argb(0xFFC7CBD1)}},
        {JobStatus::diagnosing, {color::warnSoft, argb(0xFFFFC285)}},
        {JobStatus::awaitingApproval, {color::notice, argb(0xFFEBD27A)}},
        {JobStatus::repairing, {argb(0xFF6A70FF), argb(0xFFC9CBFF)}},
        {JobStatus::testing, {argb(0xFF6A70FF), argb(0xFFC9CBFF)}},
        {JobStatus::ready, {color::goodSoft, argb(0xFF7BE3C4)}},
        {JobStatus::collected, {color::dim, color::dim}},
        {JobStatus::cancelled, {color::errorSoft, argb(0xFFFFB0B7)}},
    };
    return *table.constFind(status);
}
}  // namespace

QColor stageColor(JobStatus status) { return stageColors(status).accent; }
QColor stageTextColor(JobStatus status) { return stageColors(status).text; }

}  // namespace ui
