#include "ui/settings/inputs.h"

#include <cmath>

#include "models/format.h"

namespace ui {
namespace {

LiveText::Source sourceOf(std::function<QString(const AppSettings&)> read,
                          std::function<void(AppSettings&, const QString&)> write, bool isNumber, bool isWhole) {
    return {[read = std::move(read)] { return read(store().settings()); },
            [write = std::move(write)](const QString& text) {
                store().changeSettings([&](AppSettings& settings) { write(settings, text); });
            },
            isNumber, isWhole};
}

}  // namespace

constexpr QChar kDot = u'•';

QString SettingSecret::Typed::shown() const {
    const QString& stored = store().settings().*secret;
    return stored.isEmpty() || stored == text ? stored : QString(8, kDot);
}

void SettingSecret::Typed::take(const QString& input) {
    text = shown() == store().settings().*secret ? input : QString(input).remove(kDot);
    if (blanks == Blanks::Dropped) text = text.trimmed();
    store().changeSettings([this](AppSettings& settings) { settings.*secret = text; });
}

SettingSecret::SettingSecret(QWidget* page, QString AppSettings::*secret, Blanks blanks)
    : SettingSecret(page, std::make_shared<Typed>(Typed{secret, blanks, {}})) {}

SettingSecret::SettingSecret(QWidget* page, std::shared_ptr<Typed> typed)
    : LiveText(page, {[typed] { return typed->shown(); }, [typed](const QString& input) { typed->take(input); }}),
      m_typed(typed) {
    // What was typed amid the dots takes their place.
    connect(this, &TextValue::changed, this, [this] {
        if (text().contains(kDot)) showStored();
    });
}

void SettingSecret::changeAccount(AppSettings& settings, QString AppSettings::*part, const QString& text) const {
    const QString before = std::exchange(settings.*part, text);
    if (before == text) return;
    QString& secret = settings.*m_typed->secret;
    if (!secret.isEmpty() && secret != m_typed->text)
        *m_aside = {part, before, std::exchange(secret, {})};
    else if (m_aside->part != part)
        *m_aside = {};
    else if (secret.isEmpty() && text == m_aside->text)
        secret = std::exchange(*m_aside, {}).secret;
}

SettingText::SettingText(QWidget* page, std::function<QString(const AppSettings&)> read,
                         std::function<void(AppSettings&, const QString&)> write, bool isNumber, When when)
    : LiveText(page, sourceOf(std::move(read), std::move(write), isNumber, when == When::whole)) {
    takesScans = false;
}

SettingText::SettingText(QWidget* page, QString AppSettings::*setting, Keep keep)
    : SettingText(
          page, [=](const AppSettings& settings) { return settings.*setting; },
          [=](AppSettings& settings, const QString& text) {
              settings.*setting = keep == Keep::trimmed ? text.trimmed() : text;
          }) {}

SettingText::SettingText(QWidget* page, QString AppSettings::*setting, const SettingSecret& secret)
    : SettingText(
          page, [=](const AppSettings& settings) { return settings.*setting; },
          [=, &secret](AppSettings& settings, const QString& text) { secret.changeAccount(settings, setting, text.trimmed()); }) {
}

SettingText::SettingText(QWidget* page, double AppSettings::*setting, bool blankZero, When when)
    : SettingText(
          page,
          [=](const AppSettings& settings) {
              const double number = settings.*setting;
              return blankZero && number == 0 ? QString() : fmtNum(number);
          },
          [=](AppSettings& settings, const QString& text) { settings.*setting = parseNum(text); }, true, when) {}

SettingText::SettingText(QWidget* page, int AppSettings::*setting, int largest)
    : SettingText(
          page, [=](const AppSettings& settings) { return QString::number(settings.*setting); },
          [=](AppSettings& settings, const QString& text) {
              settings.*setting = int(std::clamp(std::round(parseNum(text)), 0.0, double(largest)));
          },
          true) {}

View settingsRows(Views rows) { return Column{std::move(rows), 0}; }

View pairOf(View first, View second) {
    constexpr int gap = 12, sideBySideFrom = 520;
    // In columns of their own, neither grows with the other one's help.
    return ResponsiveGrid{{Column{{std::move(first)}}, Column{{std::move(second)}}}, (sideBySideFrom - gap) / 2, gap};
}

}  // namespace ui
