#include "exchange/import_mapping.h"
#include "models/format.h"
#include "models/regions.h"
#include "models/settings.h"
#include "support/chance.h"

namespace {

/// The shop after it took in what this list has and it lacks.
template <class Import>
int takeIn(Records<typename Import::Record>& shop, const QString& list) {
    Table table = Import::prepared(parseCsv(list)).table;
    const int headings = Import::headingRow(table);
    EXPECT_GE(headings, 0) << list.left(200).toStdString();
    table = table.sliced(headings);
    const auto records = Import::build(table, true, Import::guess(table, true), shop).records;
    for (const auto& record : records) shop.append(record);
    return int(records.size());
}

/// A shop moves in from another program, and takes in that program's list again a month later.
class NextMonth : public Chance, public testing::TestWithParam<int> {
protected:
    NextMonth() {
        m_random.seed(unsigned(GetParam()));
        m_settings.applyPreset(*presetFor(country().code));
    }
    struct Country {
        const char *code, *people, *articles, *phone;
    };
    const Country& country() const {
        static const Country all[] = {
            {"DE", "Firma;Ansprechpartner;Name;Straße;PLZ;Ort;Telefon;E-Mail", "Art.-Nr.;Bezeichnung;EAN;EK;VK;UVP", "0421 %1"},
            {"DK", "Firma;Kontaktperson;Navn;Adresse;Postnr.;By;Telefon;E-mail",
             "Varenr.;Varenavn;EAN;Kostpris;Salgspris;Vejl. pris", "45 %1"},
            {"FR", "Société;Interlocuteur;Nom;Adresse;Code postal;Ville;Téléphone;E-mail",
             "Référence;Désignation;EAN;Prix d'achat;Prix de vente;Stock", "01 42 %1"},
            {"PL", "Firma;Osoba kontaktowa;Nazwa;Ulica;Kod pocztowy;Miasto;Telefon;E-mail",
             "Symbol;Nazwa;EAN;Cena zakupu;Cena;Uwagi", "22 %1"},
        };
        return all[GetParam() % 4];
    }

    /// One row of a list, and what the shop must have of it.
    struct Row {
        QStringList cells;
        QString told;
        bool isNew = false;  ///< next month
    };
    /// Who belongs together shares a home, a telephone or an e-mail. The last one of each household comes only next month.
    void addHousehold(int number) {
        const QString home = QString("Street %1;10%2;Town").arg(number).arg(number % 90 + 10), line = phone(),
                      mail = QString("h%1@x.example").arg(number), name = QString("Berg%1").arg(number);
        const auto add = [&](const QString& firm, const QString& person, const QString& where, const QString& phone,
                             const QString& mail) {
            const QString isFirm = firm.isEmpty() ? QString() : person;
            m_rows << Row{{firm, isFirm, firm.isEmpty() ? person : QString(), where, phone, mail},
                          QStringList{firm.isEmpty() ? person : firm, isFirm, phone, mail}.join('|')};
        };
        const QString firm = name + " & Co";
        switch (below(6)) {
            case 0:  // a couple, then a child
                for (const char* first : {"Ute ", "Uwe ", "Udo "}) add({}, first + name, home, line, mail);
                break;
            case 1:  // a firm's contacts behind one number, later with their own e-mails
                for (const char* first : {"Eva", "Jan", "Ole", "Pia"})
                    add(firm, first, home, line, maybe(50) ? mail : first + mail);
                break;
            case 2:  // branches
                for (int branch = 0; branch < 3; ++branch) add(firm, {}, QString::number(branch) + home, phone(), mail);
                break;
            case 3:  // father and son
                for (int i = 0; i < 2; ++i) add({}, "Jens " + name, home, phone(), {});
                break;
            case 4:  // without an e-mail or a telephone of their own
                for (const char* first : {"Ida ", "Ib "}) add({}, first + name, home, {}, "none@x.example");
                break;
            default:
                add({}, "Anna " + name, home, line, maybe(50) ? mail : QString());
                add({}, "Kim " + name, QString("New ") + home, phone(), {});
        }
        m_rows.last().isNew = true;
    }
    /// A part in all its qualities, mostly under one number or barcode, and sometimes under one name.
    void addPart(int number) {
        const QString sku = QString("P-%1").arg(number), ean = QString::number(4006381000000 + number),
                      name = QString("Display A%1").arg(number);
        const int shared = below(4);
        double cost = 90 + below(30);
        for (const char* quality : {" Original", " Refurbished", " Copy", " Incell"}) {
            cost *= 0.7;
            const QString own = shared == 1 ? sku + quality[1] : sku, called = shared == 2 ? name : name + quality;
            m_rows << Row{
                {own, called, shared == 3 ? ean : QString(), QString::number(int(cost)), QString::number(int(2 * cost)), {}},
                called + '|' + QString::number(int(2 * cost))};
        }
        m_rows.last().isNew = true;
    }
    QString phone() { return QString(country().phone).arg(100'000 + m_number++ * 7); }

    QString list(const char* headings, bool isNextMonth) {
        QStringList lines{headings};
        for (const Row& row : std::as_const(m_rows))
            if (isNextMonth || !row.isNew) lines << row.cells.join(';');
        return lines.join('\n') + "\n;" + (GetParam() % 4 == 0 ? "Summe" : "Total") + ";;;\n";
    }
    QStringList expected(bool isNextMonth) const {
        QStringList all;
        for (const Row& row : m_rows)
            if (isNextMonth || !row.isNew) all << row.told;
        all.sort();
        return all;
    }

    QList<Row> m_rows;
    int m_number = 0;
    AppSettings m_settings;
    const Fmt::Scope m_formats{m_settings};
};

TEST_P(NextMonth, NobodyIsLostAndNobodyThereTwice) {
    for (int i = 0; i < 60; ++i) addHousehold(i);
    Records<Customer> shop;
    for (const bool isNextMonth : {false, true, true}) {
        takeIn<CustomerImport>(shop, list(country().people, isNextMonth));
        QStringList told;
        for (const Customer& c : shop) told << QStringList{c.name, c.contactPerson, c.phone, c.email}.join('|');
        told.sort();
        ASSERT_EQ(told, expected(isNextMonth));
    }
}

TEST_P(NextMonth, NoTwoArticlesAreTakenForOne) {
    for (int i = 0; i < 60; ++i) addPart(i);
    Records<PriceItem> shop;
    const auto told = [&] {
        QStringList all;
        for (const PriceItem& item : shop) all << item.name + '|' + QString::number(item.price);
        all.sort();
        return all;
    };
    takeIn<StockImport>(shop, list(country().articles, false));
    ASSERT_EQ(told(), expected(false));
    // Prices rise, and each part comes in one more quality.
    for (Row& row : m_rows)
        if (!row.isNew) row.cells[4] = QString::number(row.cells[4].toInt() + 3);
    takeIn<StockImport>(shop, list(country().articles, true));
    EXPECT_EQ(told(), expected(true));
    EXPECT_EQ(takeIn<StockImport>(shop, list(country().articles, true)), 0);
}

INSTANTIATE_TEST_SUITE_P(InSeveralLanguages, NextMonth, testing::Range(0, 12));

}  // namespace
