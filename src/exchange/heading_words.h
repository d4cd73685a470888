#pragma once
#include <QSet>
#include <QString>

/// What the words in headings of other programs' lists mean, in whichever language.
enum class Meaning {
    // customers
    party,
    privatePerson,
    company,
    trading,  ///< what a company is called, or who sells to it
    salutation,
    firstName,
    lastName,
    first,  ///< of a person's names, or somebody's first visit
    last,
    beforeLast,  ///< the "de" of "de Vries"
    contact,
    email,
    phone,
    mobile,
    address,
    building,
    city,
    postal,
    postcode,
    region,
    country,
    state,  ///< the part of a country that some addresses name
    registration,
    // the price list
    item,
    device,
    variant,
    service,
    price,
    amount,  ///< of money: a price, or the VAT or the sum of a line beside one
    total,
    bought,
    paidOrAsked,  ///< what the shop pays, unless no other column is a price
    sold,
    offer,        ///< a lower price for some days, or the only one
    recommended,  ///< what a supplier's customers ask for
    advised,      ///< the same, unless they ask for something else
    withTax,
    withoutTax,
    stock,
    pieces,  ///< a count, or of a price what it is for
    worth,   ///< an amount of money, also of what is in stock
    minimum,
    shelf,
    supplier,
    maker,
    sku,
    barcode,
    // both
    name,
    title,
    group,  ///< what an article belongs to
    description,
    number,
    id,
    type,
    tax,
    rate,
    notes,
    full,
    unit,  ///< the one of a price, in some languages also a device
    filler,
    foreign
};

/// A heading taken apart. Compounds count as their words: "Salgspris ekskl. moms" is sold, price, withoutTax and tax.
struct Heading {
    QSet<Meaning> meanings;
    int unknown = 0;  ///< words that say nothing

    template <class... Meanings>
    bool has(Meanings... any) const {
        return (meanings.contains(any) || ...);
    }
    /// "Total price", "Betrag": a price where no other column is one, else the sum of a line.
    bool isSum() const { return has(Meaning::total) || (has(Meaning::amount) && !has(Meaning::price)); }
};

Heading headingOf(const QString& text);
