#pragma once
#include "ui/shared/tinted.h"

namespace ui {

/// A small choice among others that can be removed. Without `onRemove` it stays, without `onClick` it is no choice.
inline View removableChip(const QString& label, Action onRemove, Action onClick = {}, bool selected = false,
                          const QString& icon = {}) {
    const Type face = type::label.sized(12.5);
    const bool removable = bool(onRemove);
    const View mark = when(!icon.isEmpty(), [&] { return Icon{icon, 16, color::dim}; });
    const View text = Row{{mark, oneLine(label, selected ? face : face.medium())}, 6}.pad(13, 8, removable ? 4 : 13, 8);
    const View choice = onClick ? Clickable{text, std::move(onClick), label, 99} : text;
    const View cross = when(removable, [&] {
        return Clickable{Icon{"close", 16, color::dim}.pad(7), std::move(onRemove), ::tr("Remove {name}", {{"name", label}}),
                         99}
            .tooltip(::tr("Remove"));
    });
    return Tinted{Row{{choice, cross}, 0}, selected ? argb(0xFF2B2F35) : color::input, 99,
                  selected ? argb(0x80FFFFFF) : color::line}
        .key(label);
}

}  // namespace ui
