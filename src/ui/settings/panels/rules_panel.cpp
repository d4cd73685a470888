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
        return settingsCard(
            tr("Warnings and call-outs"),
            {
                dim(tr("Jobs show a warning when a part is priced below cost, when a device comes back under warranty, and for "
                       "the rules below.")),
                number(tr("Minimum margin on a job (%)"), &AppSettings::minMarginPercent, tr("Empty = no margin warning")),
                pairOf(number(tr("Ask for a deposit from ({currency})", money), &AppSettings::depositAbove,
                              tr("Job total incl. {tax}; empty = never", tax)),
                       number(tr("Deposit (% of the total)"), &AppSettings::depositPercent)),
                pairOf(number(tr("Call-out fee ({currency}, {note})", money), &AppSettings::calloutFee),
                       number(settings.miles ? tr("Travel per mile ({currency}, {note})", money)
                                             : tr("Travel per km ({currency}, {note})", money),
                              &AppSettings::mileageRate)),
                number(tr("Diagnosis fee when a quote is declined ({currency}, {note})", money), &AppSettings::diagnosisFee,
                       tr("Empty = nothing is charged when the customer says no")),
                number(tr("Return shipping for mail-in repairs ({currency}, {note})", money), &AppSettings::returnShippingFee,
                       tr("Added to repairs received by post; empty = none")),
                toggle(tr("Distances in miles"), &AppSettings::miles),
                dim(tr("Add them to a job on the Repair tab: Add › Call-out and travel.")),
            });
    }
};

}  // namespace

View rulesPanel() { return part<RulesPanel>(); }

}  // namespace ui
