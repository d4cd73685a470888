#include "models/built_in_names.h"

#include <QHash>
#include <QStringList>
#include <algorithm>

#include "util/text_key.h"
#include "util/typos.h"

namespace {

/// With the names in all languages, and those of earlier versions.
const std::pair<const char*, QStringList> kNames[] = {
    {"Card", {"Kort", "Karte", "Tarjeta", "Carte", "Carta", "Pinpas", "Karta"}},
    {"Cash", {"Kontant", "Bar", "Efectivo", "Espèces", "Contanti", "Contant", "Gotówka", "Numerar"}},
    {"Bank transfer",
     {"Bankoverførsel", "Überweisung", "Transferencia bancaria", "Virement", "Bonifico", "Bankoverføring", "Overschrijving",
      "Przelew", "Transfer bancar", "Banköverföring"}},
    {"Mobile payment",
     {"Mobilbetaling", "Mobiles Bezahlen", "Pago móvil", "Paiement mobile", "Pagamento mobile", "Mobiel betalen",
      "Płatność mobilna", "Plată mobilă", "Mobilbetalning"}},
    {"Customer credit",
     {"Tilgodebeløb", "Kundenguthaben", "Saldo a favor del cliente", "Crédit boutique", "Credito negozio", "Tilgodebeløp",
      "Klanttegoed", "Środki klienta", "Credit în magazin", "Kundtillgodohavande", "Kundetilgodehavende", "Kundetilgode",
      "Saldo del cliente", "Avoir client", "Credito cliente", "Credit client"}},
    {"Gift card",
     {"Gavekort", "Geschenkkarte", "Tarjeta regalo", "Carte cadeau", "Buono regalo", "Cadeaukaart", "Karta podarunkowa",
      "Card cadou", "Presentkort"}},
    {"Return shipping",
     {"Returfragt", "Rückversand", "Envío de vuelta", "Frais de retour", "Spedizione di ritorno", "Returfrakt", "Retourzending",
      "Wysyłka zwrotna", "Transport retur"}},
    {"Diagnosis fee",
     {"Gebyr for fejlsøgning", "Diagnosegebühr", "Tarifa de diagnóstico", "Frais de diagnostic", "Costo di diagnosi",
      "Feilsøkingsgebyr", "Diagnosekosten", "Opłata za diagnozę", "Taxă de diagnosticare", "Felsökningsavgift"}},
    {"Agreed fee",
     {"Aftalt gebyr", "Vereinbarte Gebühr", "Tarifa acordada", "Frais convenus", "Costo concordato", "Avtalt gebyr",
      "Afgesproken kosten", "Uzgodniona opłata", "Taxă convenită", "Överenskommen avgift"}},
    {"Goodwill",
     {"Kulance", "Kulanz", "Atención comercial", "Geste commercial", "Abbuono", "Coulance", "Rabat uznaniowy", "Gest comercial"}},
    {"Repair not done",
     {"Reparation ikke udført", "Reparatur nicht ausgeführt", "Reparación no realizada", "Réparation non effectuée",
      "Riparazione non eseguita", "Reparasjon ikke utført", "Reparatie niet uitgevoerd", "Naprawa niewykonana",
      "Reparație neefectuată", "Reparation inte utförd"}},
};

}  // namespace

bool stillMeans(const QString& builtIn, const QString& written) {
    constexpr int telling = 4;  // letters, of a shorter text
    const QString now = textKey(written);
    const auto isIt = [&](const QString& name) {
        const QString known = textKey(name);
        return now.contains(known) || (now.size() >= telling && known.contains(now)) || isTypoOf(now, known);
    };
    const auto entry = std::ranges::find(kNames, builtIn, [](const auto& name) { return QString(name.first); });
    return isIt(builtIn) || (entry != std::end(kNames) && std::ranges::any_of(entry->second, isIt));
}

QString builtInName(const QString& written) {
    static const QHash<QString, QString> english = [] {
        QHash<QString, QString> english;
        for (const auto& [name, others] : kNames)
            for (const QString& other : others) english.insert(other, name);
        return english;
    }();
    return english.value(written, written);
}
