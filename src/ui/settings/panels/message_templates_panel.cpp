#include "insights/message_templates.h"
#include "ui/settings/inputs.h"
#include "ui/settings/panels.h"
#include "ui/shared/tinted.h"

namespace ui {
namespace {

/// The shop's text of one kind of message, folded away behind its first words.
class TemplateFold : public SettingsPanel {
public:
    explicit TemplateFold(MessageKind kind) : m_kind(kind) {}

protected:
    View build() override {
        return Fold{.title = label(m_kind),
                    .content = [this] { return editor(); },
                    .subtitle = messageTemplate(m_kind, store().settings()).simplified()};
    }

private:
    View editor() {
        const QString unknown = unknownPlaceholders(m_text.text()).join(", ");
        const QString error = unknown.isEmpty() ? QString() : tr("Nothing can be filled in for {words}.", {{"words", unknown}});
        return Column{{Field{.value = &m_text, .label = tr("Message"), .lines = 3, .maxLines = 8, .error = error},
                       TextButton{tr("Reset to default"), [this] { reset(); }}.align(Qt::AlignRight)},
                      4};
    }

    Flow reset() {
        const QString* own = store().settings().messageTemplates.find(nameOf(m_kind));
        if (!own) co_return;
        const bool isLost = !own->trimmed().isEmpty() && own->trimmed() != standard(store().settings());
        if (isLost) {
            const bool sure = co_await confirm(
                this, {.title = tr("Reset this message?"),
                       .message = tr("Your own text for \"{name}\" is replaced by the standard one.", {{"name", label(m_kind)}}),
                       .confirmLabel = tr("Reset to default"),
                       .destructive = true});
            if (!sure) co_return;
        }
        change([this](AppSettings& settings) { settings.messageTemplates.remove(nameOf(m_kind)); });
        m_text.showStored();
    }

    QString standard(const AppSettings& settings) const { return defaultTemplate(m_kind, !settings.smsReady()).trimmed(); }

    /// Whoever takes a change back has the standard text again, which speaks each customer's language and suits each job.
    void keep(AppSettings& settings, const QString& text) const {
        if (text.trimmed() == standard(settings))
            settings.messageTemplates.remove(nameOf(m_kind));
        else
            settings.messageTemplates[nameOf(m_kind)] = text;
    }

    const MessageKind m_kind;
    SettingText m_text{this, [this](const AppSettings& settings) { return messageTemplate(m_kind, settings); },
                       [this](AppSettings& settings, const QString& text) { keep(settings, text); }};
};

View placeholder(const QString& name, const QString& meaning) {
    return Tinted{Text{'{' + name + '}', type::small}.pad(10, 5, 10, 5), color::input, 99, color::line}.tooltip(meaning);
}

class MessageTemplatesPanel : public SettingsPanel {
protected:
    View build() override {
        return settingsCard(
            tr("Customer messages"),
            {
                dim(tr("Sent by SMS, WhatsApp or email from a job (the speech-bubble button). Write them in your customers' "
                       "language. Words in curly brackets are filled in from the job.")),
                settingsRows(each(valuesOf<MessageKind>(),
                                  [](MessageKind kind) { return View(part<TemplateFold>(kind)).key(nameOf(kind)); })),
                Wrap{each(messagePlaceholders(), [](const auto& entry) { return placeholder(entry.first, entry.second); }), 6, 6},
            });
    }
};

}  // namespace

View messageTemplatesPanel() { return part<MessageTemplatesPanel>(); }

}  // namespace ui
