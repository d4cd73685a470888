#include "ui/shared/settings_card.h"

namespace ui {

View settingsCard(const QString& title, Views content, View trailing) {
    return Panel{Column{{SectionTitle{title, std::move(trailing)}.pad(0, 0, 0, -10), std::move(content)}, 12}};
}

}  // namespace ui
