/*
 * Checks that shop data survives being read and written: unchanged for a full file, with fixed
 * defaults for a sparse one, and with as little loss as possible for a damaged one. Most tests
 * start from fullShop, turn it into ShopData with readShopData and compare the text that comes out
 * again. The helpers walk the JSON tree to find missing keys, to strip it down to bare records, or
 * to keep only what differs from empty, 0 and false. Other tests cover the shortened checklists of
 * closed jobs and the reuse of text already written.
 */
#include "models/data_file.h"

#include <QCryptographicHash>
#include <QFile>

#include "models/checklists.h"
#include "models/data_text.h"
#include "models/json_read.h"
#include "util/json.h"
#include "util/json_writer.h"

namespace json = boost::json;
using std::chrono::days;

namespace {

/// Every key of every record, none with its default.
QByteArray fullShop() {
    QFile file(TEST_FILES "/full_shop.json");
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    // Trimmed because the writer ends without the line break that a text file may have at its end.
    return file.readAll().trimmed();
}

QByteArray written(const ShopData& data, bool secrets = true, JsonWriter::Layout layout = JsonWriter::Layout::Indented) {
    JsonWriter out(layout);
    writeShopData(out, data, secrets);
    return out.take();
}

json::value parsed(const QByteArray& text) { return parseJson(std::string_view(text.data(), size_t(text.size()))); }

int countRecords(const ShopData& data) {
    int count = 0;
    // Goes through eachList, so a list added there is counted without a change here.
    ShopData::eachList(data, [&](const char*, const auto& list) { count += list.size(); });
    return count;
}

/// Calls `visit` for each value inside `value`, however deep.
void eachValue(json::value& value, const std::function<void(json::value&)>& visit) {
    // The visitor comes first and the descent second. A visitor may therefore replace the value
    // for a while, but has to put it back before it returns, or the walk goes into the
    // replacement. It must not add or remove neighbours, as the loop is still running over them.
    if (value.is_object())
        for (auto& entry : value.get_object()) visit(entry.value()), eachValue(entry.value(), visit);
    if (value.is_array())
        for (json::value& element : value.get_array()) visit(element), eachValue(element, visit);
}

/// The keys that a file of ours may hold, and this one lacks.
QStringList missingIn(const json::value& record, const FieldInfos& fields) {
    QStringList missing;
    for (const FieldInfo& field : fields) {
        // The record must be an object, and each list of records in it needs at least one element:
        // only the first is looked into, and at(0) throws on an empty list.
        const json::value* value = record.get_object().if_contains(field.key);
        if (!value)
            missing << QString::fromUtf8(field.key.data(), qsizetype(field.key.size()));
        else if (field.elements)
            missing += missingIn(value->get_array().at(0), field.elements());
    }
    return missing;
}

/// Only the lists of records in it, each with one that says nothing.
json::value bare(const json::value& record) {
    // Plain values, lists of plain values and objects such as the settings are dropped. A job with
    // a number and two notes becomes {"notes": [{}]}.
    json::object lists;
    for (const auto& [key, value] : record.get_object())
        if (value.is_array() && !value.get_array().empty() && value.get_array()[0].is_object())
            lists[key] = json::array{bare(value.get_array()[0])};
    return lists;
}

/// Without ids and moments, which are new each time, and without what is empty, 0 or false; null: nothing is left.
json::value telling(const json::value& value) {
    // Works from the inside out, so a record that holds only empty things vanishes with them.
    // {"id": "x", "qty": 0, "lines": [{"isPart": true}]} becomes {"lines": [{"isPart": true}]}.
    // Elements that vanish move the later ones forward.
    if (value.is_array()) {
        json::array elements;
        for (const json::value& element : value.get_array())
            if (json::value rest = telling(element); !rest.is_null()) elements.push_back(rest);
        return elements.empty() ? json::value() : json::value(elements);
    }
    if (value.is_object()) {
        json::object fields;
        for (const auto& [key, field] : value.get_object())
            if (json::value rest = telling(field); !rest.is_null() && key != "id" && key != "key") fields[key] = rest;
        return fields.empty() ? json::value() : json::value(fields);
    }
    const bool isText = value.is_string() && !value.get_string().empty() && !models::moment(&value);
    // The whole chain of || is the condition, so a value is kept if one of the three holds.
    return isText || value == json::value(true) || models::number(&value) != 0 ? value : json::value();
}

}  // namespace

TEST(DataFile, FullFileComesBackByteForByte) {
    const QByteArray file = fullShop();
    EXPECT_EQ(written(readShopData(file)), file);

    // The expected compact text comes from the general JSON functions and not from writeShopData,
    // so the two check each other.
    const QByteArray compact = jsonText(parsed(file));
    EXPECT_EQ(written(readShopData(compact), true, JsonWriter::Layout::Compact), compact);
}

/// Whoever gives a record another field adds it to the full file, too.
TEST(DataFile, TheFullFileHasEveryKey) {
    const json::value file = parsed(fullShop());
    QStringList missing = missingIn(file.at("settings"), AppSettings::fieldInfos());
    const ShopData lists;
    // The lists are empty and only lend their types: the template parameter gives the record type,
    // whose fieldInfos name the keys to look for.
    ShopData::eachList(
        lists, [&]<class T>(const char* key, const Records<T>&) { missing += missingIn(file.at(key).at(0), T::fieldInfos()); });
    EXPECT_EQ(missing, QStringList());
}

TEST(DataFile, IsTheSameWhenSeveralThreadsWriteWhatChanged) {
    ShopData data = readShopData(fullShop());
    // Enough jobs that the changes below, at 700 and at 1100, have many unchanged ones on both
    // sides.
    for (int i = 0; i < 1600; ++i) data.jobs.append({.number = QString::number(i), .createdAt = DateTime::local(2026)});
    std::unique_ptr<ShopDataText> text;
    const auto expectSame = [&] {
        // The new text is built while the previous one still exists, and only then does the
        // assignment delete that one. So the constructor may read the old text, but the result
        // must not point into it. On the first call the pointer is null and everything is written.
        text = std::make_unique<ShopDataText>(data, text.get());
        // A text made with the help of the previous one has to equal one made from nothing, after
        // a change, an addition, a removal in the middle, a cut at the end and with no jobs left.
        EXPECT_EQ(text->parts.join(), ShopDataText(data).parts.join());
        EXPECT_EQ(written(readShopData(text->parts.join())), written(data));
    };
    expectSame();
    data.jobs.editAt(700).findings = "Wet";
    expectSame();
    data.jobs.append({.number = "last", .createdAt = DateTime::local(2026)});
    expectSame();
    data.jobs.removeAt(1100);
    expectSame();
    while (data.jobs.size() > 1000) data.jobs.removeAt(data.jobs.size() - 1);
    expectSame();
    data.jobs.clear();
    expectSame();
}

/// Of a tablet: one check failed, one was never tested, and all others passed.
static QList<CheckResult> answeredChecks() {
    QList<CheckResult> checks = checklistFor(DeviceType::tablet);
    for (CheckResult& check : checks) check.status = CheckStatus::pass;
    // These two positions count within the plain tablet list. The prepend below moves them to 4
    // and 5 in the result.
    checks[3].status = CheckStatus::fail;
    checks[4].status = CheckStatus::notTested;
    checks.prepend({.key = "a.disk", .status = CheckStatus::pass, .automated = true});
    checks << CheckResult{.key = "c.1", .label = "Stylus"};
    return checks;
}

TEST(DataFile, AClosedJobsChecklistTakesOneLine) {
    QList<CheckResult> reworded = answeredChecks(), incomplete = answeredChecks();
    reworded[9].label = "As an earlier version said it";
    incomplete.removeAt(9);
    // Each check that is written has one "key", so counting it gives the lines. A reworded label
    // costs one line more than the unchanged list. If a check of the list is missing, nothing is
    // shortened: 20 lines for the 20 checks that are left. A job that is only ready keeps all 21.
    const struct {
        JobStatus status;
        QList<CheckResult> checks;
        int lines;
    } cases[] = {{JobStatus::collected, checklistFor(DeviceType::phone), 1},
                 {JobStatus::cancelled, answeredChecks(), 4},
                 {JobStatus::collected, reworded, 5},
                 {JobStatus::collected, incomplete, 20},
                 {JobStatus::ready, answeredChecks(), 21}};  // earlier versions go on with it
    for (const auto& [status, checks, lines] : cases) {
        ShopData data;
        data.jobs.append({.status = status, .checks = checks});
        const QByteArray file = ShopDataText(data).parts.join();
        EXPECT_EQ(file.count("\"key\""), lines);
        // Whatever form was written, reading gives back the same checks in the same order.
        EXPECT_EQ(readShopData(file).jobs.at(0).checks, checks);
    }
}

TEST(DataFile, AChecklistOutlivesEarlierAndLaterVersions) {
    const QList<CheckResult> checks = answeredChecks(), shorter = shortChecks(checks);
    // One that knows nothing of it shows the line, and may load the list anew.
    EXPECT_EQ(wholeChecks(shorter, {}), shorter);
    EXPECT_EQ(wholeChecks(onChecklist(shorter, checklistFor(DeviceType::tablet))), checks);
    // One that left out only what nobody had tested.
    const ShopData former = readShopData(R"({"jobs":[{"status":"collected","checklist":"tablet","checks":[]}]})");
    // The file holds the name of the list but no checks, and each check of that list comes back
    // untested.
    EXPECT_EQ(former.jobs.at(0).checks, checklistFor(DeviceType::tablet));
    // One whose jobs begin with another list.
    QList<StandardList> lists = standardLists();
    // A second list for tablets, without the first two checks. The shortened checks name the list
    // they began with, so they still grow back to the old one.
    lists << StandardList{"tablet2", DeviceType::tablet, checklistFor(DeviceType::tablet).sliced(2)};
    EXPECT_EQ(wholeChecks(shorter, lists), checks);
    const QList<CheckResult> later = shortChecks(lists.last().checks, lists);
    EXPECT_EQ(later.size(), 1);
    // The table in use does not know tablet2, so the one line stays as it is and nothing is lost.
    // With the longer table it becomes the whole list again.
    EXPECT_EQ(wholeChecks(later), later);
    EXPECT_EQ(wholeChecks(later, lists), lists.last().checks);
}

/// Closed jobs name them: whoever wants other checks adds a list to the table.
TEST(DataFile, AListWithWhichJobsBeganNeverChanges) {
    QString texts;
    // Covers the first thirteen lists, so one added behind them leaves the hash alone. Inserting a
    // list before them, reordering, or changing a single letter or weight does not.
    for (const StandardList& list : standardLists().first(13))
        for (const CheckResult& check : list.checks)
            texts += list.name + check.key + check.category + check.label + QString::number(check.weight);
    EXPECT_EQ(QCryptographicHash::hash(texts.toUtf8(), QCryptographicHash::Md5).toHex().toStdString(),
              "2f10473a30c57fba1cab2e381db617f1");
}

TEST(DataFile, WithoutSecretsOnlyTheSecretsAreEmpty) {
    QByteArray expected = fullShop();
    // Each entry is the whole value of one secret, since only what is listed is cut out. 1234 also
    // brings the text that follows it, as context that makes it occur once.
    for (const char* secret : {"ai-secret", "mail-secret", "sms-secret", "tok", "abcd", "ef01",
                               "p2$aGFzaA==", "c2FsdA==", "1234\",\n      \"unlockPattern", "1-2-5"}) {
        // Splits an entry at its first quote into the secret and its context. From "1234",
        // followed by "unlockPattern" only 1234 is taken out, which leaves "" before the same
        // context.
        const QByteArray value = QByteArray(secret).split('"').first();
        const QByteArray rest = QByteArray(secret).mid(value.size());
        ASSERT_EQ(expected.count('"' + QByteArray(secret)), 1) << secret;
        expected.replace('"' + value + rest, '"' + rest);
    }
    EXPECT_EQ(written(readShopData(fullShop()), false), expected);
}

TEST(DataFile, AnyValueAnywhereLeavesTheOtherRecords) {
    const json::value wrong[] = {nullptr, true, "1e999", 1e300, json::array{1, nullptr, "x"}, json::object{{"a", 1}}};
    json::value file = parsed(fullShop());
    // The bound of one lost record holds as long as no list in the full file has more than one,
    // because replacing a list loses all of its records.
    const int records = countRecords(readShopData(fullShop()));
    int tried = 0;
    eachValue(file, [&](json::value& place) {
        const json::value right = place;
        for (const json::value& value : wrong) {
            place = value;
            ++tried;
            const ShopData data = readShopData(jsonText(file));
            // One record, or a whole list, can be what was replaced.
            ASSERT_GE(countRecords(data), records - 1) << jsonText(value).constData() << " for " << jsonText(right).constData();
            // Comparing addresses picks out the round with null. Only then is the result saved and
            // read again, and the second text has to equal the first: what was repaired on reading
            // stays as it is.
            if (&value != &wrong[0]) continue;
            const QByteArray saved = written(data);
            EXPECT_EQ(written(readShopData(saved)), saved) << jsonText(right).constData();
        }
        place = right;
    });
    // Guards against a walk that finds hardly anything. Six values are tried in each place, so
    // more than 500 places must have been visited.
    EXPECT_GT(tried, 3000);
}

TEST(DataFile, KeysMayBeMissing) {
    const json::value full = parsed(fullShop());
    // Each list keeps one record without a key, each object loses its keys, and plain values stay
    // as they are.
    const auto emptied = [](json::value value) {
        if (value.is_array()) return json::value(json::array{json::object{}});
        return value.is_object() ? json::value(json::object{}) : value;
    };
    json::object sparse;
    for (const auto& [key, value] : full.get_object()) sparse[key] = emptied(value);
    const ShopData data = readShopData(jsonText(sparse));

    // One record for each list that ShopData has, so the number grows with a new list.
    EXPECT_EQ(countRecords(data), 17);
    ShopData::eachList(data, [](const char* key, const auto& list) {
        // Records without an id are left out at compile time. Those that have one must get a new
        // id when the file gives none.
        if constexpr (requires { list.at(0).id; }) EXPECT_FALSE(list.at(0).id.isEmpty()) << key;
    });
    const Job& job = data.jobs.at(0);
    EXPECT_LT(DateTime::now() - job.createdAt, days(1));
    EXPECT_EQ(std::tuple(job.warrantyDays, job.dueDays, job.formValidityDays), std::tuple(90, 14, 30));
    EXPECT_EQ(data.devices.at(0).type, DeviceType::other);
    EXPECT_EQ(data.purchases.at(0).category, ExpenseCategory::other);
    EXPECT_EQ(data.purchases.at(0).rate, 1);
    EXPECT_EQ(daysBetween(data.giftCards.at(0).issuedAt, data.giftCards.at(0).expires), 1096);
    EXPECT_TRUE(data.items.at(0).lowStock());
    EXPECT_EQ(data.appointments.at(0).minutes, 30);
}

/// Files of earlier versions lack keys, too.
TEST(DataFile, WhatAFileDoesNotSayHasTheSameMeaningForEver) {
    // Records that say nothing are read, which fills in the defaults, and written again. What
    // telling then leaves over are the defaults other than empty, 0 and false.
    json::object read = parsed(written(readShopData(jsonText(bare(parsed(fullShop())))))).get_object();
    for (const char* head : {"app", "schema", "settings"}) read.erase(head);
    // A new default of that sort has to be added here. The rate is 1.0 and not 1 because
    // Boost.JSON takes a floating-point number and an integer as different.
    const json::value expected = parseJson(R"({
        "customers": [{"kind": "private"}],
        "devices": [{"type": "other", "os": "none"}],
        "jobs": [{"status": "intake", "warrantyDays": 90, "dueDays": 14, "formValidityDays": 30, "unlockKind": "notAsked",
            "readings": [{"kind": "diode"}], "boardNotes": [{"side": "top"}], "checks": [{"status": "notTested", "weight": 2}],
            "lineItems": [{"isPart": true}], "declinedLines": [{"isPart": true}], "notes": [{"internal": true}],
            "creditNotes": [{"pricesIncludeTax": true, "settlement": "none"}],
            "creditedInvoices": [{"lines": [{"isPart": true}]}]}],
        "items": [{"kind": "part", "trackStock": true, "minStock": 1}],
        "sales": [{"lines": [{"isPart": true}], "pricesIncludeTax": true,
            "creditNotes": [{"pricesIncludeTax": true, "settlement": "none"}]}],
        "purchases": [{"category": "other", "lines": [{"isPart": true}], "rate": 1.0, "amountsIncludeTax": true}],
        "invoices": [{"dueDays": 14}],
        "orders": [{"status": "draft", "lines": [{"qty": 1}]}],
        "appointments": [{"minutes": 30}],
        "selfCheckIns": [{"type": "phone"}]})");
    EXPECT_EQ(telling(read), expected) << jsonText(telling(read)).constData();
}

TEST(DataFile, RecordsAreInLocalTimeWhateverTheFileSays) {
    const DateTime created = readShopData(R"({"jobs":[{"createdAt":"2026-03-02T23:30:00Z"}]})").jobs.at(0).createdAt;
    // The moment stays the same, 23:30 in UTC; only its form changes to local time, which may fall
    // on the next day.
    EXPECT_EQ(created, DateTime::utc(2026, 3, 2, 23, 30));
    EXPECT_FALSE(created.isUtc());
}

TEST(DataFile, RefusesWhatIsNoObject) {
    for (const char* text : {"", "[]", "{", "{} {}", "{\"jobs\": [{}", "{\"jobs\" []}", "{1: 2}", "\0{}"})
        EXPECT_THROW(readShopData(text), JsonError) << text;
    // A byte order mark and space around the object are accepted. In the list, 5 and null are no
    // records and are skipped, {} is one, and sales that are no list count as none, which makes 1.
    EXPECT_EQ(countRecords(readShopData("\xEF\xBB\xBF { \"jobs\" : [ 5 , {} , null ] , \"sales\" : {} } \n")), 1);
}

TEST(DataFile, HalfAnEmojiDoesNotSpoilTheFile) {
    // The first name ends in half a surrogate pair, which becomes the replacement character. The
    // second has a full pair and then an escaped backslash, after which ud83d is plain text and
    // must not be taken for another half.
    const ShopData data = readShopData(R"({"customers":[{"name":"A\ud83d"},{"name":"\ud83d\ude00 \\ud83d\n"}]})");
    EXPECT_EQ(data.customers.at(0).name, "A\uFFFD");
    EXPECT_EQ(data.customers.at(1).name, "😀 \\ud83d\n");
}

TEST(DataFile, ACopyKeepsItsState) {
    ShopData data = readShopData(fullShop());
    const ShopData snapshot = data;
    // Changes a record as well as a setting, since neither may reach the copy taken before.
    data.jobs.edit("job1")->problem = "changed";
    data.settings.businessName = "changed";
    EXPECT_EQ(written(snapshot), fullShop());
}
