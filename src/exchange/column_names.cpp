#include "exchange/column_names.h"

#include <QSet>

namespace {

/// The words by which a field is known.
template <class Field>
struct Names {
    Field field;
    QStringList within;  ///< anywhere in the name
    QStringList whole;   ///< as a word of their own
};

QSet<QString> wordsOf(const QString& text) {
    QSet<QString> words;
    QString word;
    for (const QChar c : text + u' ') {
        if (c.isLetterOrNumber()) {
            word += c;
        } else if (!word.isEmpty()) {
            words << std::exchange(word, {});
        }
    }
    return words;
}

bool containsAny(const QString& name, const QStringList& parts) {
    return std::ranges::any_of(parts, [&](const QString& part) { return name.contains(part); });
}
bool hasAny(const QSet<QString>& words, const QStringList& wanted) {
    return std::ranges::any_of(wanted, [&](const QString& word) { return words.contains(word); });
}

/// The first field of the table that the name fits.
template <class Field>
Field fieldNamed(const QString& columnName, const QList<Names<Field>>& table) {
    const QString name = columnName.trimmed().toLower();
    const QSet<QString> words = wordsOf(name);
    for (const Names<Field>& names : table)
        if (containsAny(name, names.within) || hasAny(words, names.whole)) return names.field;
    return Field::ignore;
}

}  // namespace

CustomerImport::Field customerFieldNamed(const QString& columnName) {
    using enum CustomerImport::Field;
    // A column of numbers comes before the name: a customer's number is no name.
    static const QList<Names<CustomerImport::Field>> table{
        {email, {"e-mail", "email", "mail", "courriel", "correo"}, {}},
        {phone,
         {"phone", "mobil", "cell", "handy", "telefon", "telefoon", "teléfono", "telefono", "puhelin", "cellulare"},
         {"tel", "tlf", "ph", "mob"}},
        {company,
         {"company", "firma", "firmă", "firmy", "companie", "societate", "virksomhed", "business", "organisation", "organization",
          "företag", "empresa", "société", "bedrijf", "azienda", "ragione sociale", "entreprise"},
         {}},
        {contact, {"contact", "kontakt"}, {"att", "attn"}},
        {regNo,
         {"registration", "tax id", "siret", "moms", "kvk"},
         {"cvr", "vat", "org", "orgnr", "reg", "ein", "abn", "ust", "nip", "nif", "btw", "iva", "tva", "mva", "cui", "cif"}},
        {address,
         {"address", "adresse", "adress", "adres", "dirección", "direccion", "indirizzo", "street", "straat", "calle",  "straße",
          "strasse", "gade",    "vej",    "city",  "postnr",    "postcode",  "postal",    "zip",    "stadt",  "ciudad", "ville"},
         {"by", "ort", "plz", "post", "town", "state", "country"}},
        {notes,
         {"note", "nota", "notitie", "bemærk", "comment", "commento", "kommentar", "remark", "remarque", "opmerking", "anmerkung",
          "uwagi", "notatki", "observa"},
         {}},
        {ignore, {"number", "nummer", "numero", "numer", "număr"}, {"id", "no", "nr", "numar"}},
        {name,
         {"name", "navn", "namn", "naam", "nombre", "nome", "nimi", "kunde", "klant", "cliente", "customer", "client"},
         {"nom", "nume", "nazwa", "nazwisko", "imię", "imie", "klient"}},
    };
    return fieldNamed(columnName, table);
}

StockImport::Field stockFieldNamed(const QString& columnName) {
    using enum StockImport::Field;
    // The order settles what fits twice: a least stock is no stock, a cost price no price, a storage place no stock.
    static const QList<Names<StockImport::Field>> beforeNumbers{
        {barcode,
         {"barcode", "bar code", "stregkode", "streckkod", "strekkode", "strichcode", "code-barres", "code barres",
          "código de barras", "codigo de barras", "codice a barre", "cod de bare", "gtin"},
         {"ean", "upc"}},
        {minStock,
         {"minimum", "reorder", "re-order", "mindest", "meldebestand", "genbestil", "bestillingspunkt", "beställningspunkt",
          "seuil", "mínimo", "minimo", "minim", "low stock", "alert", "warn"},
         {"min"}},
        {cost,
         {"cost", "kostpris", "kostnad", "indkøb", "inköp", "innkjøp", "einkauf", "inkoop", "achat", "acquisto", "achizi",
          "compra", "purchase price", "buy price", "wholesale", "selbstkosten"},
         {"ek", "kost"}},
        {price,
         {"price", "pris", "preis", "prijs", "prix", "precio", "prezzo", "preț", "pret", "retail"},
         {"vk", "pvp", "msrp", "rrp"}},
        {sku,
         {"sku",    "varenummer", "varenr",        "artikelnummer", "artikelnr",  "artikkelnummer", "artikkelnr",
          "artnr",  "référence",  "reference",     "referencia",    "referință",  "referinta",      "codice",
          "código", "codigo",     "bestellnummer", "part number",   "partnumber", "item number",    "product number"},
         {"ref", "code", "kode", "kod", "cod"}},
    };
    static const QList<Names<StockImport::Field>> afterNumbers{
        {location,
         {"location",   "placering",  "lokation", "plassering", "lagerplats",  "lagerplads", "lagerplass",
          "lagerort",   "lagerplatz", "locatie",  "locație",    "emplacement", "ubicación",  "ubicacion",
          "ubicazione", "posizione",  "shelf",    "hylde",      "hylla",       "hylle",      "drawer",
          "skuffe",     "étagère",    "estante",  "scaffale"},
         {"bin", "regal", "raft", "fach", "plads", "plats", "plass", "vak"}},
        {stock,
         {"stock",       "on hand",  "in hand",  "quantity", "qty",       "antal",    "beholdning",
          "lager",       "bestand",  "voorraad", "aantal",   "quantité",  "quantite", "cantidad",
          "existencias", "quantità", "quantita", "giacenza", "cantitate", "menge",    "inventory"},
         {"stk", "qté", "stoc", "saldo"}},
        {supplier,
         {"supplier", "vendor", "leverandør", "leverantör", "lieferant", "leverancier", "fournisseur", "proveedor", "fornitore",
          "furnizor"},
         {}},
        {notes,
         {"note", "nota", "notitie", "bemærk", "comment", "commento", "kommentar", "remark", "remarque", "opmerking", "anmerkung",
          "descri", "beskriv", "beschreib", "omschrijv"},
         {}},
        {ignore, {"type", "categor", "kategori", "gruppe", "group"}, {"typ", "id", "no", "nr"}},
        {name,
         {"name",      "navn",       "namn",     "naam",     "nombre",   "nome",        "nume",        "denumire", "bezeichnung",
          "benämning", "betegnelse", "title",    "titel",    "item",     "product",     "produkt",     "vare",     "artikel",
          "artikkel",  "article",    "artículo", "articulo", "articolo", "désignation", "designation", "libellé"},
         {"nom", "del", "part"}},
    };
    if (const auto field = fieldNamed(columnName, beforeNumbers); field != ignore) return field;
    const QString text = columnName.toLower();
    if (hasAny(wordsOf(text), {"no", "nr", "num", "number", "nummer", "numero", "número", "numéro"}) &&
        containsAny(text, {"item", "part", "product", "produkt", "artikel", "artikkel", "article", "vare", "artic", "model"}))
        return sku;
    return fieldNamed(columnName, afterNumbers);
}
