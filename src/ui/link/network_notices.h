#pragma once

class ShopLink;

namespace ui {

/// From now on the screens learn what the shop network has for them, and the counter screen what is rung up here.
void followNetwork(ShopLink* link);

}  // namespace ui
