#include "messaging/sms.h"

#include <boost/json.hpp>

#include "l10n/l10n.h"
#include "messaging/json_answer.h"
#include "messaging/message_links.h"
#include "messaging/outgoing.h"
#include "messaging/sms_letters.h"
#include "models/json_read.h"
#include "models/phone_number.h"

namespace {

QByteArray formField(const char* name, const QString& value) {
    return QByteArray(name) + '=' + QUrl::toPercentEncoding(value).replace("%20", "+");
}

HttpRequest twilioRequest(const AppSettings& settings, const QString& digits, const QString& text) {
    const QString account = settings.smsAccount.trimmed();
    const QByteArray login = (account + ':' + settings.smsKey.trimmed()).toUtf8().toBase64();
    return {.method = "POST",
            .url = QUrl::fromEncoded("https://api.twilio.com/2010-04-01/Accounts/" + uriComponent(account) + "/Messages.json"),
            .headers = {{"Authorization", "Basic " + login}, {"Content-Type", "application/x-www-form-urlencoded"}},
            .body = formField("To", '+' + digits) + '&' + formField("From", settings.smsSender.trimmed()) + '&' +
                    formField("Body", text)};
}

boost::json::value phoneNumber(const QString& digits) {
    bool whole = false;
    const qint64 number = digits.toLongLong(&whole);
    return whole ? boost::json::value(number) : boost::json::value(digits.toStdString());
}

HttpRequest gatewayApiRequest(const AppSettings& settings, const QString& digits, const QString& text) {
    const QString host = settings.smsProvider == "gatewayapi-eu" ? "gatewayapi.eu" : "gatewayapi.com";
    boost::json::object message;
    if (const QString sender = settings.smsSender.trimmed(); !sender.isEmpty()) message["sender"] = sender.toStdString();
    message["message"] = text.toStdString();
    if (!fitsSmsLetters(text)) message["encoding"] = "UCS2";  // else other letters arrive damaged
    message["recipients"] = boost::json::array{boost::json::object{{"msisdn", phoneNumber(digits)}}};
    return {.method = "POST",
            .url = QUrl("https://" + host + "/rest/mtsms"),
            .headers = {{"Authorization", "Token " + settings.smsKey.trimmed().toUtf8()}, {"Content-Type", "application/json"}},
            .body = QByteArray::fromStdString(boost::json::serialize(message))};
}

/// What the provider says went wrong, else the bare status.
QString errorIn(const HttpAnswer& answer) {
    const boost::json::value body = jsonIn(answer.body);
    const QString message = models::text(memberOf(&body, "message"));
    return message.isEmpty() ? QString::number(answer.status) : message;
}

QCoro::Task<HttpAnswer> answerTo(HttpRequest request) {
    try {
        co_return co_await httpClient().send(request);
    } catch (const HttpError& error) {
        if (error.kind == HttpError::notSecure) throw;
        if (error.handedOver)
            throw UnansweredError(tr("The SMS may have been sent: the connection broke before the provider answered."));
        throw ServiceError(tr("Could not reach the SMS provider. Check the internet connection."));
    }
}

}  // namespace

HttpRequest smsRequest(const AppSettings& settings, const QString& number, const QString& text) {
    const QString digits = internationalDigits(number, settings.countryCode);
    const QString letters = smsLetters(text);
    return settings.smsProvider == "twilio" ? twilioRequest(settings, digits, letters)
                                            : gatewayApiRequest(settings, digits, letters);
}

QCoro::Task<> sendSms(AppSettings settings, QString number, QString text) {
    if (!settings.smsReady()) throw ServiceError(tr("Set up an SMS provider in Settings first."));
    constexpr qsizetype most = 15;  // that any number has: what is longer are two
    if (const QString digits = internationalDigits(number, settings.countryCode); digits.isEmpty() || digits.size() > most)
        throw ServiceError(tr("The customer has no usable phone number."));

    const Outgoing message;
    const HttpAnswer answer = co_await answerTo(smsRequest(settings, number, text));
    if (answer.status >= 200 && answer.status <= 299) co_return;
    if (answer.status == 401 || answer.status == 403)
        throw ServiceError(tr("The SMS provider did not accept the key. Check it in Settings."));
    throw ServiceError(
        tr("The SMS provider refused the message: {error}", {{"error", reasonFor(errorIn(answer), {settings.smsKey})}}));
}

bool sendsAutomatically(const AppSettings& settings, MessageKind kind) {
    return settings.smsReady() && settings.smsAuto.contains(nameOf(kind));
}
