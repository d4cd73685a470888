#include "support/kit_driver.h"

using namespace ui;

namespace {

enum class Speed { Normal, Express, Overnight };

/// Every element in every state, for the eye.
class Gallery : public Screen {
public:
    int part = 0;
    TextValue name{"Sample text"}, empty, code{"secret"}, price{"129.50"},
        notes{"Screen is cracked in the upper left corner.\nCustomer is in a hurry."}, wrong{"abc"};

protected:
    View build() override {
        return Scroll{Column{{Text{"Elements", type::headline},
                              ResponsiveGrid{{buttons(), choices(), fields(), texts(), panels(), lists()}, 380, 16}},
                             20}
                          .pad(pagePadding(this).left())};
    }

private:
    static void nothing() {}

    View buttons() {
        return card(
            "Buttons",
            {Wrap{{Button{"Save", nothing}, Button{"Print label", nothing, "print"}, Button{"Delete", nothing, "delete", true},
                   Button{"Disabled", {}}}},
             Wrap{{OutlinedButton{"Edit", nothing, "edit"}, OutlinedButton{"Cancel", nothing}, OutlinedButton{"Disabled", {}}}},
             Wrap{{TextButton{"Not now", nothing}, TextButton{"Remove", nothing, "close", true}, TextButton{"Disabled", {}}}},
             Row{{IconButton{"search", "Search", nothing}, IconButton{"close", "Close", nothing},
                  IconButton{"edit", "Edit it", {}}, MenuButton{{{"Open", nothing}}, "More"}}}});
    }
    View choices() {
        return card("Choices",
                    {Switch{"Larger text", true, [](bool) {}, "Makes all text about 15% bigger on this device."},
                     Switch{"Off", false, [](bool) {}}, Switch{"Disabled", true, {}},
                     Row{{CheckBox{"Print receipt", true, [](bool) {}}, CheckBox{"By post", false, [](bool) {}}}},
                     Row{{Radio{"Private", true, [](bool) {}}, Radio{"Company", false, [](bool) {}}}},
                     Wrap{{Chip{"Case", true, nothing}, Chip{"Charger", false, nothing},
                           Chip{"SIM card", false, nothing, "sim_card"}, Chip{"Disabled", false, {}}}},
                     Segmented<Speed>{Speed::Express,
                                      {{Speed::Normal, "Normal"}, {Speed::Express, "Express"}, {Speed::Overnight, "Overnight"}},
                                      [](Speed) {}},
                     TabBar{{"Overview", "Check-in", "Money"}, 0, [](int) {}}});
    }
    View fields() {
        return card(
            "Fields",
            {Field{&name, "Customer name"}, Field{.value = &empty, .label = "Search customers", .icon = "search"},
             Field{.value = &code, .label = "Passcode", .input = Input::Password},
             Field{.value = &price, .label = "Price", .input = Input::Number, .suffix = "EUR"},
             Field{.value = &notes, .label = "Problem", .lines = 3},
             Field{.value = &wrong, .label = "E-mail", .error = "Type a full address."},
             Picker<Speed>{"Speed", Speed::Normal, {{Speed::Normal, "Normal"}, {Speed::Express, "Express"}}, [](Speed) {}},
             Picker<Speed>{"Nothing chosen", {}, {{Speed::Normal, "Normal"}}, [](Speed) {}}});
    }
    View texts() {
        return card("Texts", {Text{"Headline", type::headline}, Text{"Title", type::title}, Text{"Section", type::section},
                              Text{"Running text that is long enough to wrap at the end of its line, so that the distance of the "
                                   "lines can be seen."},
                              Text{"Small and dim, for hints and details.", type::small, color::dim},
                              oneLine("One line only, however long it is, which ends in three dots when the space ends"),
                              selectable("Select and copy me"),
                              Wrap{{Pill{"Ready", color::good}, Pill{"Waiting", color::notice},
                                    Pill{"Repairing", argb(0xFF6A70FF), argb(0xFFC9CBFF)}}},
                              Divider{}, InfoRow{"Phone", "+45 12 34 56 78"}, InfoRow{"Empty", "  "},
                              InfoRow{"Address", "Long Street 15, 2nd floor, 1234 Some Place, behind the yard"}});
    }
    View panels() {
        return card("Panels",
                    {SectionTitle{"With an action", TextButton{"Show all", nothing}}, Panel{Text{"Inside another panel"}},
                     Panel{.child = Text{"Clickable"}, .onTap = nothing, .label = "Clickable"},
                     Row{{ScoreRing{92}, ScoreRing{75}, ScoreRing{55}, ScoreRing{20}, ScoreRing{{}}}, 12},
                     Row{{IconBadge{"smartphone", color::accentSoft}, IconBadge{"laptop", color::good, 36}}}});
    }
    View lists() {
        return card("Lists",
                    {Column{{ListTile{"Anna Larsen", "2 devices", IconBadge{"person", color::accentSoft},
                                      Icon{"chevron_right", 20, color::dim}, nothing},
                             ListTile{"Chosen", "Marked as the current one", IconBadge{"person", color::good}, {}, nothing, true},
                             ListTile{"Only a title", {}, {}, Pill{"New", color::good}, nothing}},
                            2},
                     EmptyState{"inbox", "Nothing here yet", "Jobs appear here as soon as you check in a device.",
                                Button{"Check in", nothing, "add"}}});
    }
    static View card(const QString& title, Views content) {
        content.insert(content.begin(), SectionTitle{title});
        return Panel{Column{std::move(content), 12}};
    }
};

TEST(Gallery, everyElement) {
    Gallery gallery;
    drive::show(gallery, {1280, 1900});
    drive::grab(gallery, "kit-1280");
    gallery.resize(800, 2600);
    drive::grab(gallery, "kit-800");
    setTextScale(1.15);
    drive::grab(gallery, "kit-800-large");
    setTextScale(1);
}

}  // namespace
