#include "ui/shared/readings.h"

#include "l10n/l10n.h"
#include "models/reading_value.h"
#include "ui/kit/theme.h"

namespace ui {

QString readingLabel(ReadingState state) {
    switch (state) {
        case ReadingState::normal:
            return tr("Normal");
        case ReadingState::attention:
            return tr("Attention");
        case ReadingState::problem:
            return tr("Problem");
        case ReadingState::notChecked:
            break;
    }
    return tr("Not checked");
}

QColor readingColor(ReadingState state) {
    switch (state) {
        case ReadingState::normal:
            return color::good;
        case ReadingState::attention:
            return color::warn;
        case ReadingState::problem:
            return color::error;
        case ReadingState::notChecked:
            break;
    }
    return color::dim;
}

QString withUnit(ReadingKind kind, double value) { return plainNumber(value) + ' ' + unit(kind); }

}  // namespace ui
