#include "l10n/l10n.h"

#include <QDebug>
#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocale>
#include <QReadWriteLock>
#include <QRegularExpression>
#include <algorithm>
#include <cmath>
#include "l10n/sentence.h"
#include "util/numbers.h"

namespace {

const QString kEnglish = "en";
const QString kJoint = " · ";

struct State {
    QReadWriteLock lock;  ///< of these two: workers translate what they have to say, too
    QString language = kEnglish;
    QHash<QString, L10n::Table> tables{{kEnglish, {}}};

    std::vector<std::weak_ptr<std::function<void()>>> listeners;
};

State& state() {
    static State state;
    return state;
}

/// The language of this thread's innermost Scope, or empty.
QString& scopeLanguage() {
    thread_local QString language;
    return language;
}

QString knownOrEnglish(const QString& code) { return isAppLanguage(code) ? code : kEnglish; }

QString textOf(const QVariant& value) {
    if (value.typeId() != QMetaType::Double) return value.toString();
    const double x = value.toDouble();
    return x == std::trunc(x) && std::abs(x) < 1e15 ? QString::number(qint64(x)) : realText(x);
}

bool isWordCharacter(QChar c) { return c == u'_' || c.isLetterOrNumber(); }

/// "19 zile", "101 zile" and "2,5 zile", but "20 de zile": the Romanian table has the "de" wherever a number may need it.
bool standsWithoutDe(QString number) {
    bool isWhole = false, isNumber = false;
    static const QRegularExpression noPart("[.,]0{1,2}$");  // "20,0" is said like "20"
    number.remove(noPart);
    const int n = number.toInt(&isWhole);
    if (isWhole) return n == 0 || (n % 100 > 0 && n % 100 < 20);
    number.replace(',', '.').toDouble(&isNumber);
    return isNumber && number.size() - number.lastIndexOf('.') <= 3;  // "1.234" has no decimals
}

/// Fills each {name} that has a value; of two values with one name the later counts.
QString filled(const QString& text, const TextValues& values) {
    const bool isRomanian = L10n::active() == "ro";
    QString result;
    qsizetype done = 0;
    for (qsizetype open = text.indexOf(u'{'); open >= 0; open = text.indexOf(u'{', open + 1)) {
        const qsizetype close = std::find_if_not(text.begin() + open + 1, text.end(), isWordCharacter) - text.begin();
        if (close == text.size() || text[close] != u'}') continue;
        const QStringView name = QStringView(text).mid(open + 1, close - open - 1);
        const auto value = std::find_if(values.rbegin(), values.rend(), [&](const auto& v) { return v.first == name; });
        if (value == values.rend()) continue;
        result += QStringView(text).mid(done, open - done);
        // "Moms 25 %", but "inkl. moms": the name of a tax is filled in wherever it stands.
        const bool isWithinText = name == u"tax" && !result.isEmpty();
        const QString said = textOf(value->second);
        result += isWithinText ? inSentence(said) : said;
        done = close + 1;
        const QString de = " de ";
        if (isRomanian && QStringView(text).mid(done).startsWith(de) && standsWithoutDe(said)) done += de.size() - 1;
    }
    return result += QStringView(text).mid(done);
}

/// A value that ends in a full stop before the text's own leaves one, not two; an ellipsis stays.
QString withoutDoubleStops(QString text) {
    for (qsizetype at = text.indexOf(".."); at >= 0; at = text.indexOf("..", at)) {
        qsizetype end = at;
        while (end < text.size() && text[end] == u'.') ++end;
        if (end - at == 2 && (end == text.size() || text[end].isSpace())) text.remove(--end, 1);
        at = end;
    }
    return text;
}

}  // namespace

QString tr(const QString& text, const TextValues& values) {
    const QString translated = L10n::lookup(L10n::active(), text).value_or(text.left(text.indexOf("{#")));
    return values.isEmpty() ? translated : withoutDoubleStops(filled(translated, values));
}

QString trn(double count, const QString& singular, const QString& plural, const TextValues& values) {
    return tr(count == 1 ? singular : plural, TextValues{{"n", count}} + values);
}

QString trLabel(const QString& label) {
    if (const auto whole = L10n::lookup(L10n::active(), label)) return *whole;
    QStringList parts = label.split(kJoint);
    if (parts.size() == 1) return label;
    for (QString& part : parts) part = tr(part);
    return parts.join(kJoint);
}

const QList<Language>& appLanguages() {
    static const QList<Language> languages{
        {"en", "English", "English"},        {"da", "Dansk", "Danish"},    {"sv", "Svenska", "Swedish"},
        {"nb", "Norsk bokmål", "Norwegian"}, {"de", "Deutsch", "German"},  {"nl", "Nederlands", "Dutch"},
        {"fr", "Français", "French"},        {"es", "Español", "Spanish"}, {"it", "Italiano", "Italian"},
        {"ro", "Română", "Romanian"},        {"pl", "Polski", "Polish"},
    };
    return languages;
}

const Language& languageOf(const QString& code) {
    const QList<Language>& all = appLanguages();
    const auto found = std::find_if(all.begin(), all.end(), [&](const Language& l) { return l.code == code; });
    return found == all.end() ? all.first() : *found;
}

bool isAppLanguage(const QString& code) { return languageOf(code).code == code; }

QString systemLanguage() {
    for (const QString& wanted : QLocale::system().uiLanguages())
        if (const QString code = QLocale(wanted).name().section(u'_', 0, 0); isAppLanguage(code)) return code;
    return kEnglish;
}

QString languageForCountry(const QString& countryCode) {
    static const QHash<QString, QString> languages{
        {"DK", "da"}, {"SE", "sv"}, {"NO", "nb"}, {"DE", "de"}, {"AT", "de"}, {"CH", "de"},
        {"LU", "de"}, {"NL", "nl"}, {"BE", "nl"}, {"FR", "fr"}, {"ES", "es"}, {"MX", "es"},
        {"IT", "it"}, {"MT", "it"}, {"RO", "ro"}, {"MD", "ro"}, {"PL", "pl"},
    };
    return languages.value(countryCode.toUpper(), kEnglish);
}

QString L10n::language() {
    const QReadLocker locker(&state().lock);
    return state().language;
}

QString L10n::active() { return scopeLanguage().isEmpty() ? language() : scopeLanguage(); }

void L10n::use(const QString& code) {
    const QString wanted = knownOrEnglish(code);
    ensure(wanted);
    if (language() == wanted) return;
    {
        const QWriteLocker locker(&state().lock);
        state().language = wanted;
    }
    // A listener may come or go meanwhile.
    const auto listeners = state().listeners;
    for (const auto& listener : listeners)
        if (const auto alive = listener.lock()) (*alive)();
}

std::shared_ptr<void> L10n::onChange(std::function<void()> listener) {
    auto& listeners = state().listeners;
    std::erase_if(listeners, [](const auto& l) { return l.expired(); });
    auto held = std::make_shared<std::function<void()>>(std::move(listener));
    listeners.push_back(held);
    return held;
}

void L10n::ensure(const QString& code) {
    if (!isAppLanguage(code)) return;
    const auto isLoaded = [&] {
        const QReadLocker locker(&state().lock);
        return state().tables.contains(code);
    };
    if (isLoaded()) return;
    QFile file(":/assets/l10n/" + code + ".json");
    const bool opened = file.open(QIODevice::ReadOnly);
    const std::optional<Table> table = opened ? readTable(file.readAll()) : std::nullopt;
    if (!table)
        qDebug().noquote() << "Translations for" << code
                           << "could not be loaded:" << (opened ? "not a JSON object" : file.errorString());
    const QWriteLocker locker(&state().lock);
    if (!state().tables.contains(code)) state().tables.insert(code, table.value_or(Table()));
}

std::optional<L10n::Table> L10n::readTable(const QByteArray& json) {
    const QJsonDocument document = QJsonDocument::fromJson(json);
    if (!document.isObject()) return {};
    const QJsonObject object = document.object();
    Table table;
    for (auto it = object.begin(); it != object.end(); ++it)
        if (const QString text = it->toString(); !text.trimmed().isEmpty()) table.insert(it.key(), text);
    return table;
}

std::optional<QString> L10n::lookup(const QString& code, const QString& text) {
    const QReadLocker locker(&state().lock);
    const auto& tables = state().tables;
    const auto table = tables.constFind(code);
    if (table == tables.cend()) return {};
    const auto found = table->constFind(text);
    return found == table->cend() ? std::nullopt : std::optional(*found);
}

QStringList L10n::translations(const QString& text) {
    QStringList all{text.left(text.indexOf("{#"))};
    for (const Language& language : appLanguages())
        if (const auto translation = lookup(language.code, text)) all << *translation;
    return all;
}

L10n::Scope::Scope(const QString& code) : m_before(std::exchange(scopeLanguage(), knownOrEnglish(code))) {}
L10n::Scope::~Scope() { scopeLanguage() = m_before; }
