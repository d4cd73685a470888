#pragma once
#include "ui/check_in/check_in_form.h"

/// The six panels of the check-in page. They show the form and write into it.
namespace ui {

// By these the page finds a panel to scroll to.
inline const QString customerSectionKey = QStringLiteral("customer");
inline const QString deviceSectionKey = QStringLiteral("device");
inline const QString foundCustomersKey = QStringLiteral("found");

/// Said when it goes on after a restart, and where they are asked for.
inline constexpr const char* lostSecrets = TL_TEXT("Its photos and its unlock code were not kept: add them again.");

struct Section {
    int number;
    QString title;
    QString hint = {};
};
View section(Section head, Views content);

View customerSection(CheckInForm& form);
View deviceSection(CheckInForm& form);
View problemSection(CheckInForm& form);
View handedInSection(CheckInForm& form);
View unlockSection(CheckInForm& form, QWidget* page);
View photoSection(CheckInForm& form, QWidget* page);

/// What Enter does in a field: it goes on until it is said what is wrong, and only then finishes, as on any page.
inline Action goingOn(CheckInForm& form) {
    return form.saidProblem().isEmpty() ? Action([&form] { form.goOn(); }) : Action();
}

/// Two fields side by side, or below each other where that is too narrow.
inline View pair(View first, View second) { return ResponsiveGrid{{std::move(first), std::move(second)}, 210}; }

}  // namespace ui
