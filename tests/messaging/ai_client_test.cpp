/*
 * Follows AI requests from the settings to the bytes that reach a local test server, and the
 * replies back to a text, a ReceiptScan or a message for the user. The Assistant fixture sets what
 * the server replies; its client records the address that was asked for, while the request itself
 * lands at the test server. The ReceiptJson tests need no server: they hand text straight to the
 * parser or fill a scan by hand.
 */
#include "messaging/receipt_reader.h"

#include <QBuffer>
#include <QImage>

#include "support/await.h"
#include "support/http_test_server.h"

namespace {

const QByteArray kKey = "sk-secret-1";

/// A user who does not wait for long.
class ImpatientClient : public RedirectedHttpClient {
public:
    using RedirectedHttpClient::RedirectedHttpClient;
    // The limit is set on the way out, because the functions under test build their requests
    // themselves and take no time limit from a test.
    QCoro::Task<HttpAnswer> send(HttpRequest request) override {
        request.answerWithin = patience;
        return RedirectedHttpClient::send(std::move(request));
    }
    std::chrono::milliseconds patience = std::chrono::seconds(10);
};

class Assistant : public testing::Test {
protected:
    Assistant() {
        // The spaces around the key must be gone from the header that is sent.
        settings.aiKey = " sk-secret ";
        settings.countryName = "Denmark";
        settings.currency = "DKK";
    }
    void serviceSays(const QByteArray& body, const QByteArray& status = "200 OK") {
        server.answer = HttpTestServer::answerWith(status, body);
    }
    /// The answer, or the message of what went wrong.
    std::string ask() {
        // Success and failure both come back as text, so a test can compare either with one call.
        try {
            const QList<AiTurn> turns{{AiTurn::user, "Hi"}, {AiTurn::assistant, "Hello"}, {AiTurn::user, "How many jobs?"}};
            return await(aiRequest(settings, 1200, turns, "You know the \"shop\".")).toStdString();
        } catch (const ServiceError& error) {
            return error.message.toStdString();
        }
    }

    AppSettings settings;
    HttpTestServer server;
    // Built from server, so it must be declared after it.
    ImpatientClient client{server};
};

TEST_F(Assistant, AsksInTheServicesOwnWordsAndReadsTheTextsOfItsAnswer) {
    serviceSays(R"({"type":"message","content":[{"type":"text","text":" Twelve jobs."},{"type":"tool_use","name":"x"},)"
                R"({"type":"text","text":"Three are late. "}]})");
    // The two text blocks are joined by a line break, the tool_use block between them is passed
    // over, and the outer spaces go.
    EXPECT_EQ(ask(), "Twelve jobs.\nThree are late.");
    EXPECT_EQ(client.asked.path(), "/v1/messages");
    EXPECT_EQ(client.asked.scheme(), "https");
    for (const char* header : {"x-api-key: sk-secret\r\n", "anthropic-version: 2023-06-01\r\n", "content-type: application/json"})
        EXPECT_TRUE(server.request.contains(header)) << header;
    // Compared as raw text, so the order of the fields counts, and the quotes within the system
    // text must be escaped.
    EXPECT_EQ(server.body(), R"({"model":"claude-haiku-5-5","max_tokens":1200,"system":"You know the \"shop\".","messages":[)"
                             R"({"role":"user","content":"Hi"},{"role":"assistant","content":"Hello"},)"
                             R"({"role":"user","content":"How many jobs?"}]})");
}

TEST_F(Assistant, SaysWhyThereIsNoAnswerAndNeverNamesTheKey) {
    // The message handler is a plain function pointer, so its lambda can capture nothing and needs
    // a static list.
    static QStringList logged;
    const auto before = qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) { logged << text; });
    // The 401 reply repeats the key, so its text must not be passed on, while 400 shows the
    // service's own reason. Where the body gives none, as with "<html>", the status number has to
    // do. The last two come with 200 but hold no list of content.
    const struct {
        const char *status, *body;
        std::string message;
    } answers[] = {
        {"401 No", R"({"error":{"message":"invalid sk-secret"}})", "The AI key was not accepted. Check it in Settings."},
        {"429 No", "", "Too many requests. Wait a moment and try again."},
        {"529 No", "", "The AI service is busy. Try again in a moment."},
        {"400 No", R"({"error":{"message":"too long"}})", "The AI request failed (400): too long"},
        {"500 No", "<html>", "The AI request failed (500)."},
        {"200 OK", "<html>", "The AI service sent an answer the app could not read."},
        {"200 OK", R"({"content":"text"})", "The AI service sent an answer the app could not read."},
    };
    for (const auto& [status, body, message] : answers) {
        serviceSays(body, status);
        EXPECT_EQ(ask(), message);
    }
    // With no answer set, the server keeps silent and the 50 ms run out.
    server.answer.clear();
    client.patience = std::chrono::milliseconds(50);
    EXPECT_EQ(ask(), "The AI service did not answer in time. Try again.");
    server.close();
    EXPECT_EQ(ask(), "No internet connection.");
    // Put back before the test ends, or later tests would still write into the list.
    qInstallMessageHandler(before);
    EXPECT_FALSE(logged.join('\n').contains("sk-secret"));
}

TEST_F(Assistant, TheKeyGoesToTheServiceAlone) {
    HttpTestServer other;
    // A 307 asks for the same request again at another address. Here it has to end as an error,
    // and the other server must hear nothing.
    server.answer =
        "HTTP/1.1 307 Moved\r\nContent-Length: 0\r\nLocation: https://localhost:" + QByteArray::number(other.serverPort()) +
        "/\r\n\r\n";
    EXPECT_EQ(ask(), "The AI request failed (307).");
    EXPECT_EQ(other.request, "");

    // Cleared, because the empty request at the end proves that neither of the two keys below led
    // to a request.
    server.request.clear();
    // A line break within the key would start a header of its own.
    settings.aiKey = "sk\r\nHost: elsewhere";
    EXPECT_EQ(ask(), "The AI key was not accepted. Check it in Settings.");
    // Trimmed, this key is empty, which counts as having none.
    settings.aiKey = " ";
    EXPECT_EQ(ask(), "Add an AI key in Settings first.");
    EXPECT_FALSE(aiEnabled(settings));
    EXPECT_EQ(server.request, "");
}

TEST_F(Assistant, ReadsAReceiptFromItsFile) {
    serviceSays(R"({"content":[{"type":"text","text":"Here it is: {\"supplier\":\"Parts & More\",\"total\":125}"}]})");
    // The file goes out as a PDF document although the call names image/jpeg; "JVBERg==" is "%PDF"
    // in Base64. The words before the braces in the reply must not disturb the reading.
    const ReceiptScan scan = await(readReceipt(settings, "%PDF", "image/jpeg", true));
    EXPECT_EQ(scan.supplier, "Parts & More");
    EXPECT_EQ(scan.total, 125);
    EXPECT_TRUE(server.body().contains(
        R"([{"type":"document","source":{"type":"base64","media_type":"application/pdf","data":"JVBERg=="}},{"type":"text",)"));
    EXPECT_TRUE(server.body().contains("The shop is in Denmark and uses DKK."));

    serviceSays(R"({"content":[{"type":"text","text":"This is a photo of a cat."}]})");
    // A reply without a JSON object is an error, not an empty scan. The request has gone out by
    // then, so its form can still be checked after the throw.
    EXPECT_THROW(await(readReceipt(settings, "jpeg", "image/jpeg", false)), ServiceError);
    EXPECT_TRUE(server.request.contains(R"({"type":"image","source":{"type":"base64","media_type":"image/jpeg")"));
}

/// As a phone held upright writes it: the pixels lie on their side, and a note says so.
QByteArray turned(QByteArray jpeg) {
    static constexpr char note[] =
        "\xff\xe1\0\x22"
        "Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0";
    // Index 2 is right behind the two bytes that open a JPEG. The size is given because the note
    // holds zero bytes, at which a plain C string would end; the minus 1 leaves out the closing
    // one.
    return jpeg.insert(2, QByteArray(note, sizeof note - 1));
}

/// The service refuses a picture under a wrong name, and one above 5 MB, and turns none.
TEST_F(Assistant, ReadsAReceiptAsAPhoneLeavesIt) {
    // All three are handed in as image/jpeg. The PNG must go out under its true type, and the BMP
    // as a JPEG with both sides cut by a third: 3000 to 2000 and 1500 to 1000. The JPG must arrive
    // upright, so 40 by 30 becomes 30 by 40.
    const struct {
        const char *format, *sentAs;
        QSize size, sentSize;
    } files[] = {{"PNG", "image/png", {30, 40}, {30, 40}},
                 {"BMP", "image/jpeg", {1500, 3000}, {1000, 2000}},
                 {"JPG", "image/jpeg", {40, 30}, {30, 40}}};
    for (const auto& [format, sentAs, size, sentSize] : files) {
        QImage photo(size, QImage::Format_RGB32);
        photo.fill(Qt::white);
        QByteArray file;
        QBuffer buffer(&file);
        photo.save(&buffer, format);
        if (QByteArray(format) == "JPG") file = turned(file);
        // Otherwise the search below could find the picture of the round before.
        server.request.clear();
        serviceSays(R"({"content":[{"type":"text","text":"{}"}]})");
        await(readReceipt(settings, file, "image/jpeg", false));
        // The picture lies between this text and the next quote, as Base64 contains no quotes.
        // Decoding it gives the size of what was really sent.
        const QByteArray start = QByteArray("\"media_type\":\"") + sentAs + "\",\"data\":\"";
        const qsizetype from = server.request.indexOf(start) + start.size();
        const QByteArray sent = server.request.mid(from, server.request.indexOf('"', from) - from);
        EXPECT_EQ(QImage::fromData(QByteArray::fromBase64(sent)).size(), sentSize) << format;
    }
}

TEST(ReceiptJson, AmountsComeInEveryNotation) {
    // Points and commas may swap roles: "1.234,56" and "1,234.56" are the same amount. What is no
    // finite number gives no amount; 1e400 is beyond the range of a double.
    const std::pair<const char*, std::optional<double>> amounts[] = {
        {"1234.56", 1234.56},
        {"\"1.234,56\"", 1234.56},
        {"\"1,234.56\"", 1234.56},
        {"\"€ 45,00\"", 45},
        {"\"-12.50\"", -12.5},
        {"\"n/a\"", {}},
        {"null", {}},
        {"true", {}},
        {"1e400", {}},
        {"\"1e400\"", {}},
        {"\"inf\"", {}},
    };
    for (const auto& [text, amount] : amounts) {
        // The JSON stands inside a code fence, so the parser has to find the braces. An unusable
        // total must not cost the rest of the scan.
        const auto scan = parseReceiptJson(QString("```json\n{\"supplier\": \"A\", \"total\": %1}\n```").arg(text));
        ASSERT_TRUE(scan) << text;
        EXPECT_EQ(scan->total, amount) << text;
    }
}

TEST(ReceiptJson, KeepsWhatIsUsable) {
    // Five lines go in and two come out: the ones without a description or a price are dropped, as
    // is the bare string. A quantity of -2 becomes 1, "99,50" becomes 99.5, and the numeric
    // reference becomes text.
    const auto scan = parseReceiptJson(R"({"supplier": " Parts ", "reference": 4711, "date": "2026-03-05", "currency": "usd",
        "amounts_include_tax": false, "category": "stock", "lines": [
            {"description": "Display", "qty": "-2", "unit_price": "99,50"}, {"description": "", "unit_price": 1},
            {"description": "No price"}, "nonsense", {"description": "Glue", "qty": 0.5, "unit_price": 8}]})");
    ASSERT_TRUE(scan);
    EXPECT_EQ(scan->supplier, "Parts");
    EXPECT_EQ(scan->reference, "4711");
    EXPECT_EQ(scan->date, DateTime::local(2026, 3, 5));
    EXPECT_EQ(scan->currency, "USD");
    EXPECT_EQ(scan->amountsIncludeTax, false);
    EXPECT_EQ(scan->category, ExpenseCategory::stock);
    ASSERT_EQ(scan->lines.size(), 2);
    EXPECT_EQ(scan->lines[0].qty, 1);
    EXPECT_EQ(scan->lines[0].unitPrice, 99.5);
    EXPECT_EQ(scan->lines[1].qty, 0.5);

    // Unfit values leave their fields empty without spoiling the scan. The case of a category
    // counts, so "Stock" is none.
    const auto odd = parseReceiptJson(R"({"currency": "EURO", "category": "Stock", "date": "soon", "lines": null})");
    ASSERT_TRUE(odd);
    EXPECT_EQ(odd->currency, "");
    EXPECT_FALSE(odd->category || odd->date || odd->total || odd->amountsIncludeTax);
    // "} {" has both braces, but the closing one comes first.
    for (const char* nothing : {"", "no braces", "} {", "{half", "{not json}"})
        EXPECT_FALSE(parseReceiptJson(nothing)) << nothing;
}

TEST(ReceiptJson, TheTaxRateIsReadOrFollowsFromTheAmounts) {
    // A rate of 125 is not believed when read. With a total of 125 and a tax of 25, the net is 100
    // and the rate 25; 120 and 20 give 20. Where the tax equals the total, the net is 0 and there
    // is nothing to divide by.
    const auto rate = [](std::optional<double> read, std::optional<double> total, std::optional<double> tax) {
        ReceiptScan scan;
        scan.taxRate = read;
        scan.total = total;
        scan.taxAmount = tax;
        return scan.effectiveTaxRate();
    };
    EXPECT_EQ(rate(25, {}, {}), 25);
    EXPECT_EQ(rate(125, 125, 25), 25);
    EXPECT_EQ(rate({}, 120, 20), 20);
    EXPECT_EQ(rate(125, 100, 0), std::nullopt);
    EXPECT_EQ(rate({}, 100, 100), std::nullopt);
}

}  // namespace
