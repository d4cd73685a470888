/*
 * Sends conversations to an AI service over HTTP and turns its answers into text. Both aiRequest()
 * and testAiKey() go through ask(), which checks the key, builds the JSON body in a worker, sends
 * it with httpClient() and reads the text blocks of the answer. What fails leaves as a
 * ServiceError with a message for the user: a broken connection by way of answerTo(), a status
 * other than 200 by way of errorMessage(), an unreadable body by way of textIn().
 */
#include "messaging/ai_client.h"

#include <algorithm>

#include "l10n/l10n.h"
#include "messaging/http_client.h"
#include "messaging/json_answer.h"
#include "models/json_read.h"
#include "util/worker.h"

namespace json = boost::json;

namespace {

constexpr const char* kService = "https://api.anthropic.com/v1/messages";

/// A key that was pasted with a line end inside must not write headers of its own.
bool fitsHeader(const QString& key) {
    // Both bounds are excluded, which leaves '!' to '~': a space, a line end or a letter beyond
    // ASCII fails. That also makes toLatin1() in ask() lossless. An empty key would pass, so ask()
    // has to test for it separately.
    return std::ranges::all_of(key, [](QChar c) { return c > u' ' && c < u'\x7f'; });
}

QByteArray requestBody(const QString& model, int maxTokens, const QList<AiTurn>& turns, const QString& system) {
    json::array messages;
    for (const AiTurn& turn : turns)
        messages.push_back(
            json::object{{"role", turn.speaker == AiTurn::user ? "user" : "assistant"}, {"content", turn.content}});
    return QByteArray::fromStdString(json::serialize(json::object{{"model", model.toStdString()},
                                                                  {"max_tokens", maxTokens},
                                                                  {"system", system.toStdString()},
                                                                  {"messages", std::move(messages)}}));
}

QCoro::Task<HttpAnswer> answerTo(HttpRequest request) {
    try {
        co_return co_await httpClient().send(request);
    } catch (const HttpError& error) {
        throw ServiceError(error.kind == HttpError::timeout ? tr("The AI service did not answer in time. Try again.")
                                                            : tr("No internet connection."));
    }
}

QString errorMessage(const HttpAnswer& answer, const QString& key) {
    switch (answer.status) {
        case 401:
        case 403:
            return tr("The AI key was not accepted. Check it in Settings.");
        case 429:
            return tr("Too many requests. Wait a moment and try again.");
        case 503:
        case 529:
            return tr("The AI service is busy. Try again in a moment.");
        default:
            break;
    }
    // Other statuses are explained by the service's own words, looked up as error.message.
    // memberOf() accepts the null that a missing level gives, so the two lookups need no check in
    // between.
    const json::value body = jsonIn(answer.body);
    const QString detail = reasonFor(models::text(memberOf(memberOf(&body, "error"), "message")), {key});
    return detail.isEmpty() ? tr("The AI request failed ({status}).", {{"status", answer.status}})
                            : tr("The AI request failed ({status}): {message}", {{"status", answer.status}, {"message", detail}});
}

/// The texts among the answer's content blocks.
QString textIn(const QByteArray& body) {
    const json::value answer = jsonIn(body);
    const json::value* content = memberOf(&answer, "content");
    // A body that is no JSON ends here too, as jsonIn() makes it null. An empty array is no error:
    // it gives an empty text, which aiRequest() rejects and testAiKey() accepts.
    if (!content || !content->is_array()) throw ServiceError(tr("The AI service sent an answer the app could not read."));
    QStringList texts;
    for (const json::value& block : content->get_array())
        if (models::text(memberOf(&block, "type")) == "text") texts << models::text(memberOf(&block, "text"));
    return texts.join('\n').trimmed();
}

/// The texts of the service's answer, which may have none.
QCoro::Task<QString> ask(AppSettings settings, int maxTokens, QList<AiTurn> turns, QString system) {
    // Line ends and spaces around a pasted key are dropped here, so fitsHeader() only refuses
    // those inside it.
    const QString key = settings.aiKey.trimmed();
    if (key.isEmpty()) throw ServiceError(tr("Add an AI key in Settings first."));
    if (!fitsHeader(key)) throw ServiceError(tr("The AI key was not accepted. Check it in Settings."));

    HttpRequest request{.method = "POST",
                        .url = QUrl(kService),
                        .headers = {{"x-api-key", key.toLatin1()},
                                    {"anthropic-version", "2023-06-01"},
                                    {"content-type", "application/json; charset=utf-8"}},
                        .body = {}};
    // A receipt's picture may hold many megabytes.
    request.body = co_await onWorker([=] { return requestBody(settings.aiModel, maxTokens, turns, system); });
    request.connectWithin = std::chrono::seconds(15);
    // The two limits follow each other: up to 120 seconds for the head of the answer, then up to
    // 120 more for its body.
    request.answerWithin = request.bodyWithin = std::chrono::seconds(120);
    const HttpAnswer answer = co_await answerTo(std::move(request));
    // A redirect ends here as well, since the network client follows one only for a GET.
    if (answer.status != 200) throw ServiceError(errorMessage(answer, key));
    co_return textIn(answer.body);
}

}  // namespace

const QList<AiModel>& aiModels() {
    static const QList<AiModel> models{
        {"claude-haiku-5-5", "Claude Haiku 5.5", TL_TEXT("Fast and low cost")},
        {"claude-sonnet-5-5", "Claude Sonnet 5.5", TL_TEXT("More accurate, costs more")},
    };
    return models;
}

// Trims as ask() does, so a key made of spaces counts as none in both places.
bool aiEnabled(const AppSettings& settings) { return !settings.aiKey.trimmed().isEmpty(); }

QCoro::Task<QString> aiRequest(AppSettings settings, int maxTokens, QList<AiTurn> turns, QString system) {
    const QString text = co_await ask(settings, maxTokens, turns, system);
    if (text.isEmpty()) throw ServiceError(tr("The AI service sent no answer. Ask again, or in other words."));
    co_return text;
}

// Makes a real request and drops the answer: getting to the end without a ServiceError is the
// result. It calls ask() and not aiRequest(), so an answer without text, which a limit of 5 tokens
// may bring about, still counts as success.
QCoro::Task<> testAiKey(QString key, QString model) {
    AppSettings settings;
    settings.aiKey = key;
    settings.aiModel = model;
    co_await ask(settings, 5, {{AiTurn::user, "OK?"}}, "Reply with OK.");
}
