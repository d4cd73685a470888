#pragma once
#include <QHash>
#include <QString>
#include <QVariant>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <utility>

// Texts stand in the code in English and pass through tr on their way to people.
// tools/texts.py lists them, so that the tables under assets/l10n can be made and
// checked. It finds what stands in quotes in the call itself; a text that reaches
// tr by way of a table or a variable is marked where it stands:
//
//     constexpr const char* labels[] = {TL_TEXT("Checked in"), TL_TEXT("Diagnosis")};
//
// A word with two meanings says which, for the translator's eyes only: tr("Change{#money}").
//
// Workers may translate, too; the language is chosen and listened to on the UI thread alone.

#define TL_TEXT(text) text

/// The values for a text's {name} placeholders.
using TextValues = QList<std::pair<QString, QVariant>>;

/// The English text in the active language, with its placeholders filled:
/// tr("Job {number} created", {{"number", job.number}}).
QString tr(const QString& text, const TextValues& values = {});
/// Chooses by count and fills {n}: trn(days, "1 day", "{n} days").
QString trn(double count, const QString& singular, const QString& plural, const TextValues& values = {});
/// Translates a label whole, or its parts joined by " · " one by one.
QString trLabel(const QString& label);

struct Language {
    QString code, nativeName, englishName;
};

/// In the order of the language pickers, English first.
const QList<Language>& appLanguages();
bool isAppLanguage(const QString& code);
/// English when there is none with this code.
const Language& languageOf(const QString& code);
/// The first of the user's languages that there is a table for.
QString systemLanguage();
/// The language that a shop in this country starts with.
QString languageForCountry(const QString& countryCode);

/// The language of the program and the loaded tables.
class L10n {
public:
    using Table = QHash<QString, QString>;

    /// The language of the screens.
    static QString language();
    /// Loads the table, makes it the language of the screens and tells the listeners.
    static void use(const QString& code);
    /// Calls `listener` after each change of `language`, until the result is let go of.
    [[nodiscard]] static std::shared_ptr<void> onChange(std::function<void()> listener);

    /// Loads a language's table if that hasn't happened yet.
    static void ensure(const QString& code);
    /// The translation in a loaded table; none for English, which has no table.
    static std::optional<QString> lookup(const QString& code, const QString& text);
    /// The text itself and its translations in all loaded tables, to recognise it in stored data.
    static QStringList translations(const QString& text);
    /// Reads a table's file; blank translations are left out. None if it isn't a JSON object.
    static std::optional<Table> readTable(const QByteArray& json);

    /// The language that tr uses now: that of the innermost Scope, else `language`.
    static QString active();

    /// Texts come in another language while this lives, such as the customer's in
    /// a document. It must not live across a co_await: screens would change too.
    /// `ensure` the language first.
    class Scope {
    public:
        explicit Scope(const QString& code);
        ~Scope();
        Scope(const Scope&) = delete;
        Scope& operator=(const Scope&) = delete;

    private:
        QString m_before;
    };

    /// Runs `work` within such a scope and returns its result.
    template <class Work>
    static auto inLanguage(const QString& code, Work&& work) {
        static_assert(!requires { work().operator co_await(); }, "the language would be gone after the first wait");
        const Scope scope(code);
        return std::forward<Work>(work)();
    }
};
