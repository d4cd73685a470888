#pragma once
#include "ui/check_in/check_in_form.h"

/// The six panels of the check-in page. They show the form and write into it.
namespace ui {

// By these the page finds a panel to scroll to.
inline const QString customerSectionKey = QStringLiteral("customer");
inline const QString deviceSectionKey = QStringLiteral("device");
inline const QString foundCustomersKey = QStringLiteral("found");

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

/// Two fields side by side, or below each other where that is too narrow.
inline View pair(View first, View second) { return ResponsiveGrid{{std::move(first), std::move(second)}, 210}; }

}  // namespace ui
