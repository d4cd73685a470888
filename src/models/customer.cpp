#include "models/customer.h"

#include <QRegularExpression>
#include <QSet>

#include "models/record_codec.h"

template <>
struct Codec<Customer> {
    static Customer blank() { return {.id = {}, .createdAt = {}}; }
    static constexpr auto fields = std::tuple(
        field("id", &Customer::id, OwnId), field("kind", &Customer::kind),
        field("name", &Customer::name, Personal | OnPapers | Names),
        field("contactPerson", &Customer::contactPerson, Personal | OnPapers | Names),
        field("registrationNo", &Customer::registrationNo, Personal | OnPapers | Names, "cvr"),
        field("email", &Customer::email, Personal | OnPapers), field("phone", &Customer::phone, Personal | OnPapers),
        field("address", &Customer::address, Personal | OnPapers | Names), field("notes", &Customer::notes, Personal | KeepsBoth),
        field("language", &Customer::language), field("ean", &Customer::ean, OmitDefault | Personal),
        field("anonymised", &Customer::anonymised, OmitDefault), field("credit", &Customer::credit, OmitDefault | AddsUp),
        field("points", &Customer::points, OmitDefault | AddsUp), field("createdAt", &Customer::createdAt),
        field("former", &Customer::former, OmitDefault | Personal));
};
TL_CODEC(Customer)
TL_ON_PAPERS_CODEC(Customer)

template <>
struct Codec<Device> {
    static Device blank() { return {.id = {}, .type = DeviceType::other, .createdAt = {}}; }
    static constexpr auto fields =
        std::tuple(field("id", &Device::id, OwnId),
                   field("customerId", &Device::customerId, OnPapers),  // so it is known since when they own it
                   field("type", &Device::type, OnPapers), field("brand", &Device::brand, OnPapers),
                   field("model", &Device::model, OnPapers), field("serial", &Device::serial, OnPapers),
                   field("assetTag", &Device::assetTag, OnPapers), field("os", &Device::os, OnPapers),
                   field("osVersion", &Device::osVersion, OnPapers), field("notes", &Device::notes, KeepsBoth),
                   field("createdAt", &Device::createdAt), field("former", &Device::former, OmitDefault));
};
TL_CODEC(Device)
TL_ON_PAPERS_CODEC(Device)

namespace {
/// Nobody looks through the shop's papers for those that name them.
bool maybeShown(unsigned, std::optional<DateTime>) { return true; }
}  // namespace

void Customer::keepFormer(const Customer& before) { codec::keepFormer(*this, before, maybeShown); }
void Device::keepFormer(const Device& before) { codec::keepFormer(*this, before, maybeShown); }

namespace {
/// The first letter; a character outside the basic plane takes two places.
QString firstLetter(const QString& word) { return word.left(word.at(0).isHighSurrogate() ? 2 : 1); }

bool isTitle(const QString& word) {
    static const QSet<QString> titles{
        "dr", "prof", "mr", "mrs", "ms", "miss", "family", "herr", "frau", "familie", "hr", "fru", "frøken", "fröken",
        "familien", "familjen", "m", "mme", "mlle", "madame", "monsieur", "famille", "sr", "sra", "señor", "señora", "familia",
        "sig", "sig.ra", "signor", "signora", "dott", "dott.ssa", "famiglia", "dhr", "mw", "mevr", "mevrouw", "meneer", "pan",
        "pani", "państwo", "dl", "dna", "domnul", "doamna"};
    return word.endsWith('.') || titles.contains(word.toLower());
}

/// Shops and clubs are no persons, however they were recorded.
bool isArticle(const QString& word) {
    static const QSet<QString> articles{"the", "der", "die", "das", "den", "det", "de",
                                        "het", "le",  "la",  "les", "el",  "il",  "lo"};
    return articles.contains(word.toLower());
}

/// "Anna" for "Anna Berg", "Berg, Anna" and "Dr. Anna Berg", but "Dr. Berg" for that.
QString firstNameIn(const QString& name) {
    const QString given = name.section(',', 1).trimmed(), person = given.isEmpty() ? name.section(',', 0, 0) : given;
    const QStringList words = person.split(' ');
    const auto first = std::ranges::find_if_not(words, isTitle);
    const bool isAlone = first != words.begin() && words.end() - first <= 1;
    if (isAlone || isArticle(words.first())) return person;
    // "von Berg" and "Hr. og Fru Hansen" begin with no name; who writes all in small letters may mean one.
    const bool isSmall = first->left(1) == first->left(1).toLower() && person != person.toLower();
    return isSmall ? person : *first;
}
}  // namespace

QString Customer::initials() const {
    const QStringList words = name.simplified().split(' ', Qt::SkipEmptyParts);
    if (words.isEmpty()) return "?";
    QString letters = firstLetter(words.first());
    if (words.size() > 1) letters += firstLetter(words.last());
    return letters.toUpper();
}

QString Customer::firstName() const {
    if (kind == CustomerKind::private_) return firstNameIn(name.simplified());
    const QString contact = contactPerson.simplified();
    return contact.isEmpty() ? name.simplified() : firstNameIn(contact);
}

QString Device::title() const {
    const QString title = (brand + ' ' + model).trimmed();
    return title.isEmpty() ? label(type) : title;
}

QString systemText(DeviceOs os, const QString& version) {
    if (os == DeviceOs::none) return {};
    const QString system = label(os);
    return version.startsWith(system, Qt::CaseInsensitive) ? version : (system + ' ' + version).trimmed();
}

QStringList Device::numbers() const {
    static const QRegularExpression imei("\\bIMEI:? (\\d[\\d -]{13,})");
    QStringList all{serial};
    for (auto found = imei.globalMatch(notes); found.hasNext();) all << found.next().captured(1).trimmed();
    return all;
}

QString serialKey(const QString& typed) {
    constexpr int telling = 5;  // shorter ones may be shared by different devices
    // What makers leave in a board that was never given a number.
    static const QRegularExpression fillers(
        "SERIALNUMBER|SPECIFIED|APPLICABLE|AVAILABLE|DEFAULT|FILLEDBY|UNKNOWN|INVALID|\\A(.)\\1*\\z");
    static const QString counted = "012345678901234567890 0123456789ABCDEF 1234567890ABCDEF";
    const QString key = plainCode(typed);
    // "none", in whatever language
    const bool isWord = std::ranges::none_of(key, [](QChar sign) { return sign.isDigit(); });
    return key.size() < telling || isWord || key.contains(fillers) || counted.contains(key) ? QString() : key;
}
