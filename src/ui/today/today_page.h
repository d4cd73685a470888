#pragma once
#include "ui/today/cards.h"

namespace ui {

/// The first page of the shop: what needs somebody now, the day's figures, and the work at hand.
/// The shell rebuilds it after midnight, as it does everything that tells what was today.
class TodayPage : public ShopScreen {
public:
    TodayPage();

protected:
    View build() override;

private:
    View notices(int width);
    Views cards(const Today& today, int width);
    View attention(const Today& today, int width);
    View besideEachOther(std::vector<std::pair<int, View>> cards);
    Task<> collect();

    MoneySeries m_series = MoneySeries::money;
};

}  // namespace ui
