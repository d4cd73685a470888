#include "ui/kit/into.h"
#include "ui/pages.h"

#include "ui/shared/common.h"
#include "ui/shared/customers_and_devices.h"
#include "ui/shared/options.h"
#include "ui/shared/record_form.h"
#include "ui/shared/shop.h"

namespace ui {
namespace {

/// Shows who may be the same as a new customer. Gives the id of the one to use instead, or an
/// empty one when the customer is new after all.
class AlreadyCustomerDialog : public ScreenWith<QString> {
public:
    explicit AlreadyCustomerDialog(QList<Customer> similar) : m_similar(std::move(similar)) {}

protected:
    View build() override {
        const auto row = [this](const Customer& customer) {
            return customerRow(customer, OutlinedButton{tr("Use this"), [this, id = customer.id] { finish(id); }});
        };
        return DialogFrame{tr("Already a customer?"),
                           Column{{Text{tr("These customers have the same name, phone number or email:"), type::body, color::dim},
                                   Column{each(m_similar, row), 2}}},
                           {TextButton{tr("Back"), [this] { close(); }}, Button{tr("Create new anyway"), [this] { finish({}); }}},
                           440};
    }

private:
    const QList<Customer> m_similar;
};

/// Whoever only wants another customer on one repair would take all others from this one.
Question otherPersonQuestion(const QString& before, const QString& now) {
    const TextValues names{{"name", before}, {"other", now}};
    return {
        .title = ::tr("Is {name} now {other}?", names),
        .message = ::tr("All that is noted for {name} then belongs to {other}: repairs, devices, credit and messages.", names) +
                   "\n\n" +
                   ::tr("Is only one repair in the wrong name? Leave {name} as they are. Credit the invoice of that repair, if "
                        "there is one, and check the device in again for {other}.",
                        names),
        .confirmLabel = ::tr("Change everywhere"),
        .destructive = true,
        .cancelLabel = ::tr("Keep editing")};
}

class CustomerDialog : public ScreenWith<QString> {
public:
    explicit CustomerDialog(const Customer* existing)
        : m_isNew(!existing), m_shown(existing ? *existing : Customer()), m_kind(m_shown.kind), m_language(m_shown.language) {
        m_texts[&Customer::name].rule = [](const QString& name) { return name.trimmed().isEmpty() ? tr("Required") : QString(); };
    }

protected:
    View build() override;
    bool isEdited() const override { return m_kind != m_shown.kind || m_language != m_shown.language; }

private:
    View businessFields();
    View languagePicker();
    Flow save();
    Customer edited(Customer stored) const;

    const bool m_isNew;
    const Customer m_shown;  // as it was when the dialog opened
    RecordTexts<Customer> m_texts{m_shown,
                                  {&Customer::name, &Customer::contactPerson, &Customer::registrationNo, &Customer::ean,
                                   &Customer::email, &Customer::phone, &Customer::address, &Customer::notes}};
    CustomerKind m_kind;
    QString m_language;
};

View CustomerDialog::build() {
    const bool business = m_kind == CustomerKind::business;
    return DialogFrame{
        m_isNew ? tr("New customer") : tr("Edit customer"),
        Column{{
                   kindChoice(m_kind, into(this, m_kind)),
                   Field{.value = &m_texts[&Customer::name],
                         .label = business ? tr("Company name") : tr("Full name"),
                         .autofocus = m_isNew},
                   when(business, [this] { return businessFields(); }),
                   dialogs::two(Field{.value = &m_texts[&Customer::phone], .label = tr("Phone"), .input = Input::Phone},
                                Field{.value = &m_texts[&Customer::email], .label = tr("Email"), .input = Input::Email}),
                   Field{.value = &m_texts[&Customer::address], .label = tr("Address"), .lines = 2, .maxLines = 4},
                   languagePicker(),
                   Field{.value = &m_texts[&Customer::notes], .label = tr("Notes"), .lines = 3},
               },
               12},
        {TextButton{tr("Cancel"), [this] { close(); }}, Button{tr("Save"), [this] { save(); }}},
        520};
}

View CustomerDialog::businessFields() {
    const AppSettings& settings = store().settings();
    return Column{{
                      dialogs::two(Field{&m_texts[&Customer::contactPerson], tr("Contact person")},
                                   Field{.value = &m_texts[&Customer::registrationNo],
                                         .label = settings.registrationTitle(),
                                         .help = settings.registrationHelp()}),
                      when(settings.countryCode == "DK",
                           [this] {
                               return Field{.value = &m_texts[&Customer::ean],
                                            .label = tr("EAN number (optional)"),
                                            .help = tr("13 digits. Public bodies need it for electronic invoices (OIOUBL).")};
                           }),
                  },
                  12};
}

View CustomerDialog::languagePicker() {
    const QString shopLanguage = languageOf(store().settings().documentLanguageFor(nullptr)).nativeName;
    const auto languages = languageOptions(tr("Shop default ({language})", {{"language", shopLanguage}}));
    return Picker<QString>{tr("Language"), m_language, languages, into(this, m_language)};
}

Flow CustomerDialog::save() {
    TextValue& name = m_texts[&Customer::name];
    if (!name.check()) {
        name.focus();
        co_return;
    }
    if (m_isNew) {
        const std::optional<QString> known = co_await askWhetherKnown(this, edited(m_shown));
        if (!known) co_return;
        if (!known->isEmpty()) co_return finish(*known);
    }
    const Customer* stored = store().customer(m_shown.id);
    const bool gone = !stored || stored->anonymised != m_shown.anonymised;
    if (gone && !m_isNew) co_return snack(this, tr("This customer was deleted."));
    const Customer customer = edited(stored ? *stored : m_shown);
    if (!m_isNew && store().becomesAnother(customer)) {
        if (!co_await confirm(this, otherPersonQuestion(stored->name, customer.name))) co_return;
        stored = store().customer(m_shown.id);
        if (!stored) throw ChangedMeanwhile();
    }
    store().upsertCustomer(edited(stored ? *stored : m_shown));
    finish(customer.id);
}

Customer CustomerDialog::edited(Customer customer) const {
    const Customer before = customer;
    m_texts.writeTo(customer);
    if (customer.ean != before.ean) customer.ean.removeIf([](QChar c) { return c.isSpace(); });
    if (m_kind != m_shown.kind) customer.kind = m_kind;
    if (m_language != m_shown.language) customer.language = m_language;
    const bool wasPrivate = before.kind == CustomerKind::private_;  // in some countries people have a number, too
    if (customer.kind == CustomerKind::private_)
        for (QString Customer::*field : {&Customer::contactPerson, &Customer::registrationNo, &Customer::ean})
            customer.*field = wasPrivate ? before.*field : QString();
    return customer;
}

}  // namespace

Task<std::optional<QString>> askWhetherKnown(Caller from, Customer typed) {
    constexpr int mostShown = 5;
    QList<Customer> similar;
    for (const Customer* customer : store().similarCustomers(typed))
        if (similar.size() < mostShown) similar << *customer;
    if (similar.isEmpty()) co_return QString();
    co_return co_await showDialog<AlreadyCustomerDialog>(from, similar);
}

Task<std::optional<QString>> showCustomerDialog(Caller from, QString customerId) {
    co_return co_await showDialog<CustomerDialog>(from, store().customer(customerId));
}

}  // namespace ui
