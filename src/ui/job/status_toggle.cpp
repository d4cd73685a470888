#include "ui/job/status_toggle.h"

#include <QFontMetrics>

namespace ui {
namespace {

struct Result {
    CheckStatus status;
    const char* text;
    QColor tint;
};
constexpr Result results[] = {{CheckStatus::pass, TL_TEXT("Pass"), color::good},
                              {CheckStatus::warn, TL_TEXT("Warn"), color::warn},
                              {CheckStatus::fail, TL_TEXT("Fail"), color::error},
                              {CheckStatus::notTested, TL_TEXT("N/T"), color::dim}};
constexpr int choiceGap = 6;

/// Of a choice in bold, so that choosing moves nothing.
int widthOf(const Result& result) {
    return QFontMetrics(fontOf(type::small.bold())).horizontalAdvance(::tr(result.text)) + 26;
}

}  // namespace

int StatusToggle::breadth() {
    int sum = -choiceGap;
    for (const Result& result : results) sum += widthOf(result) + choiceGap;
    return sum;
}

void StatusToggle::update(WrapWidget& w) const {
    const int lineHeight = QFontMetrics(fontOf(type::small.bold())).height();
    const auto button = [&](const Result& result) {
        const bool isChosen = result.status == status;
        const QString text = ::tr(result.text);
        const auto choose = [&w, run = onChanged, status = result.status] { run(&w, status); };
        const View face = Text{text, isChosen ? type::small.bold() : type::small, isChosen ? result.tint : color::dim, 1};
        return Choice{View(face).align(Qt::AlignCenter), text, isChosen, onChanged ? Action(choose) : Action(),
                          isChosen ? faded(result.tint, 0.2) : color::none, isChosen ? result.tint : color::line, 10}
            .width(widthOf(result))
            .height(lineHeight + 2 * (isWide(&w) ? 6 : 14))
            .tooltip(label(result.status));
    };
    Wrap{each(results, button), choiceGap, choiceGap}.update(w);
}

}  // namespace ui
