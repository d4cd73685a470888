#include "messaging/ai_client.h"
#include "ui/settings/panels.h"
#include "ui/settings/panels/service_panel.h"

namespace ui {
namespace {

class AiPanel : public ServicePanel {
protected:
    View build() override {
        Options<QString> models;
        for (const AiModel& model : aiModels()) models.push_back({model.id, model.label + " · " + tr(model.hint)});
        return settingsCard(
            tr("AI assistant (optional)"),
            {
                dim(tr("Reads supplier receipts into Purchases and answers questions about your shop. It uses your own key for "
                       "Anthropic's API (console.anthropic.com), so you pay Anthropic directly for what you use, usually a few "
                       "cents per receipt or question. Nothing is sent until a key is entered.")),
                Field{.value = &m_key, .label = tr("API key"), .input = Input::Password},
                pairOf(pick(tr("Model"), &AppSettings::aiModel, models),
                       testButton(tr("Check key"), "network_check", aiEnabled(store().settings()))),
                outcome(),
                dim(tr("What is sent: the receipt you choose to read, or for questions a summary of your monthly figures, open "
                       "jobs and unpaid invoices with customer names (no phone numbers, emails or addresses). The key stays "
                       "with your shop's computers and is left out of exported backups.")),
            });
    }

    QStringList account() const override { return {store().settings().aiKey}; }

    Task<QString> tryOut() override {
        co_await testAiKey(store().settings().aiKey, store().settings().aiModel);
        co_return tr("The key works.");
    }

private:
    SettingSecret m_key{this, &AppSettings::aiKey};
};

}  // namespace

View aiPanel() { return part<AiPanel>(); }

}  // namespace ui
