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

namespace {
/// Nobody looks through the shop's papers for those that name them.
bool maybeShown(unsigned, std::optional<DateTime>) { return true; }
}  // namespace

void Customer::keepFormer(const Customer& before) { codec::keepFormer(*this, before, maybeShown); }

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
