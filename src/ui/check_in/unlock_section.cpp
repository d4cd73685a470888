#include "ui/check_in/sections.h"
#include "ui/shared/pattern_pad.h"

namespace ui {
namespace {

/// Of a form that belongs to the page.
Flow drawPattern(Caller page, CheckInForm* form) {
    const QString pattern = co_await capturePattern(page);
    if (!pattern.isEmpty()) form->change([&] { form->pattern = pattern; });
}

View patternChoice(CheckInForm& form, QWidget* page) {
    const bool drawn = !form.pattern.isEmpty();
    return Row{
        {
            when(drawn, [&] { return patternPicture(form.pattern); }),
            OutlinedButton{drawn ? tr("Draw again") : tr("Draw pattern"), [&form, page] { drawPattern(page, &form); }, "pattern"},
        },
        12};
}

}  // namespace

View unlockSection(CheckInForm& form, QWidget* page) {
    const std::pair<UnlockKind, QString> kinds[] = {
        {UnlockKind::code, tr("Passcode")}, {UnlockKind::pattern, tr("Pattern")}, {UnlockKind::none, tr("No lock / not given")}};
    const auto chip = [&](const std::pair<UnlockKind, QString>& choice) {
        const auto choose = [&form, kind = choice.first] {
            form.change([&] { form.unlockKind = kind; });
            if (kind == UnlockKind::code) form.unlockCode.focus();
        };
        return Chip{.label = choice.second, .selected = form.unlockKind == choice.first, .onClick = choose, .writesOn = false};
    };
    const auto code = [&] {
        return Field{.value = &form.unlockCode, .label = tr("Passcode, PIN or password"), .input = Input::Password};
    };
    return section({5, tr("How to unlock it"), tr("Never printed. Deleted when the device is collected.")},
                   {
                       when(form.isIncomplete(),
                            [] {
                                return Text{tr(lostSecrets), type::small, color::notice};
                            }),
                       Wrap{each(kinds, chip)},
                       when(form.unlockKind == UnlockKind::code, code),
                       when(form.unlockKind == UnlockKind::pattern, [&] { return patternChoice(form, page); }),
                   });
}

}  // namespace ui
