#pragma once
#include "models/regions.h"
#include "ui/shared/shop.h"

namespace ui {

/// The form with which a new shop is set up, shown while AppSettings::setupDone is false.
/// Nothing but a chosen logo, language and country is stored before finish(); the window's root then shows the shop by itself.
class SetupPage : public ShopScreen {
public:
    SetupPage();

protected:
    View build() override;

private:
    View removal();
    View bringingBack();
    View joining();
    View restoring();
    View requiredInputs();
    View receiptInputs();
    View finishing();

    bool shopOk() const;
    AppSettings shopThere() const;  ///< one of the chosen country
    bool hasMobilePay() const;      ///< a payment by phone that everybody there knows
    QStringList receiptHeader() const;

    Flow chooseCountry(bool goesOn = false);  ///< to the next field, as Enter does
    void takeLanguage();
    void finish();
    void showMissing();
    void focusCountry();

    TextValue m_business, m_technician, m_address, m_city, m_phone, m_registration, m_mobilePay;
    QString m_language;  ///< empty: the country's
    const CountryPreset* m_country = nullptr;
    bool m_addSamples = false;
    bool m_tried = false;  ///< to finish too early: what is missing is marked
};

}  // namespace ui
