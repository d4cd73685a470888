#include "ui/settings/inputs.h"
#include "ui/settings/panels.h"

namespace ui {
namespace {

class RulesPanel : public SettingsPanel {
protected:
    View build() override {
        const AppSettings& settings = store().settings();
        const TextValues tax{{"tax", settings.taxLabel()}};
        const TextValues money{{"currency", settings.currency},
                               {"note", settings.pricesIncludeTax ? tr("incl. {tax}", tax) : tr("excl. {tax}", tax)}};
        const auto number = [](SettingText& value, const QString& label, const QString& help = {}) {
            return Field{.value = &value, .label = label, .input = Input::Number, .help = help};
        };
        return settingsCard(
            tr("Warnings and call-outs"),
            {
                dim(tr("Jobs show a warning when a part is priced below cost, when a device comes back under warranty, and for "
                       "the rules below.")),
                number(m_margin, tr("Minimum margin on a job (%)"), tr("Empty = no margin warning")),
                pairOf(number(m_depositAbove, tr("Ask for a deposit from ({currency})", money),
                              tr("Job total incl. {tax}; empty = never", tax)),
                       number(m_depositPercent, tr("Deposit (% of the total)"))),
                pairOf(number(m_callout, tr("Call-out fee ({currency}, {note})", money)),
                       number(m_mileage, settings.miles ? tr("Travel per mile ({currency}, {note})", money)
                                                        : tr("Travel per km ({currency}, {note})", money))),
                number(m_diagnosis, tr("Diagnosis fee when a quote is declined ({currency}, {note})", money),
                       tr("Empty = nothing is charged when the customer says no")),
                number(m_shipping, tr("Return shipping for mail-in repairs ({currency}, {note})", money),
                       tr("Added to repairs received by post; empty = none")),
                toggle(tr("Distances in miles"), &AppSettings::miles),
                dim(tr("Add them to a job on the Repair tab: Add › Call-out and travel.")),
            });
    }

private:
    SettingText m_margin{this, &AppSettings::minMarginPercent, true};
    SettingText m_depositAbove{this, &AppSettings::depositAbove, true};
    SettingText m_depositPercent{this, &AppSettings::depositPercent, true};
    SettingText m_callout{this, &AppSettings::calloutFee, true}, m_mileage{this, &AppSettings::mileageRate, true};
    SettingText m_diagnosis{this, &AppSettings::diagnosisFee, true};
    SettingText m_shipping{this, &AppSettings::returnShippingFee, true};
};

}  // namespace

View rulesPanel() { return part<RulesPanel>(); }

}  // namespace ui
