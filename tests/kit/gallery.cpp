#include "support/kit_driver.h"

using namespace ui;

namespace {

enum class Shipping { Normal, Express, Overnight };

/// Every element in every state, for the eye.
class Gallery : public Screen {
public:
    int part = 0;
    TextValue name{"Sample text"}, empty, code{"secret"}, price{"129.50"},
        notes{"Screen is cracked in the upper left corner.\nCustomer is in a hurry."}, wrong{"abc"};

protected:
    View build() override {
        return Scroll{Column{
            {Text{"Elements", type::headline},
             ResponsiveGrid{{buttons(), choices(), fields(), texts(), panels(), lists(), states(), navigation()}, 380, 16}},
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
                     Wrap{{Chip{"Case", true, nothing}, Chip{"Charger", false, nothing},
                           Chip{"SIM card", false, nothing, "sim_card"}, Chip{"Disabled", false, {}}}},
                     Segmented<Shipping>{
                         Shipping::Express,
                         {{Shipping::Normal, "Normal"}, {Shipping::Express, "Express"}, {Shipping::Overnight, "Overnight"}},
                         [](Shipping) {}},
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
             Picker<Shipping>{
                 "Speed", Shipping::Normal, {{Shipping::Normal, "Normal"}, {Shipping::Express, "Express"}}, [](Shipping) {}},
             Picker<Shipping>{"Nothing chosen", {}, {{Shipping::Normal, "Normal"}}, [](Shipping) {}}});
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
                     Row{{IconBadge{"smartphone", color::accentSoft}, IconBadge{"laptop", color::good, 36}}}});
    }
    View lists() {
        return card("Lists",
                    {Column{{ListTile{"Anna Larsen", "2 devices", IconBadge{"person", color::accentSoft},
                                      Icon{"chevron_right", 20, color::dim}, nothing},
                             ListTile{"Chosen", "Marked as the current one", IconBadge{"person", color::good}, {}, nothing, true},
                             ListTile{"Only a title", {}, {}, Pill{"New", color::good}, nothing}},
                            2},
                     Fold{.title = "More details", .content = [] { return Text{"Hidden"}; }, .subtitle = "Windows 11 · A-17"},
                     Fold{.title = "Job settings", .content = [] { return Text{"What was folded away"}; }, .open = true},
                     EmptyState{"inbox", "Nothing here yet", "Jobs appear here as soon as you check in a device.",
                                Button{"Check in", nothing, "add"}}});
    }
    View states() {
        return card(
            "What goes on",
            {ProgressBar{0.4}, ProgressBar{0.8, 6, color::good}, ProgressBar{},
             Wrap{{ProgressRing{}, ProgressRing{0.7, 40}, Badge{IconButton{"notifications", "Needs attention", nothing}, "3"}},
                  16},
             DropArea{Panel{EmptyState{"upload_file", "Drop photos here", {}}}, [](const QStringList&) {}},
             Canvas{{200, 60}, [](QPainter& p, QSizeF s) {
                        drawSurface(p, {{0, 0}, s}, 12, color::seed);
                    }}});
    }
    View navigation() {
        return card(
            "Names",
            {BrandMark{}, BrandMark{true},
             Glass{Row{{Icon{"search", 20, color::dim}, Text{"Search everything", type::body, color::dim}}}.pad(18, 12, 18, 12)},
             PageHeader{"A page's heading",
                        "With a line above",
                        {OutlinedButton{"Export", nothing}, Button{"New job", nothing, "add"}}}});
    }
    static View card(const QString& title, Views content) {
        content.insert(content.begin(), SectionTitle{title});
        return Panel{Column{std::move(content), 12}};
    }
};

/// Shows the gallery at the sizes that matter, then what opens over it.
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

class SamplePage : public Screen {
    TextValue m_name{"Anna"}, m_phone;
    View build() override {
        return PageFrame{
            .title = "Check in a device",
            .body =
                Column{
                    {Panel{Column{
                         {SectionTitle{"Customer"}, ResponsiveGrid{{Field{&m_name, "Name"}, Field{&m_phone, "Phone"}}, 210}}, 4}},
                     Panel{Text{"Second section"}}},
                    14},
            .actions = {IconButton{"help", "Help", [] {}}},
            .bottom = Wrap{{CheckBox{"Print receipt and label", true, [](bool) {}}, TextButton{"Save without signature", [] {}},
                            Button{"Customer signs and finish", [] {}, "draw"}},
                           8,
                           8,
                           Spread::Between},
            .leaveIcon = "close"};
    }
};

TEST(Gallery, overTheWindow) {
    SamplePage below;
    drive::show(below, {1000, 700});
    drive::grab(below, "kit-page");
    const auto picture = [&](const char* name) {
        drive::settle();
        drive::grab(below, name);
        Navigator::of(&below).closeAll();
        drive::settle();
    };
    confirm(&below, {.title = "Discard this check-in?",
                     .message = "What you entered is lost. Nothing is saved until the check-in is finished.",
                     .confirmLabel = "Discard",
                     .destructive = true});
    picture("kit-confirm");
    promptText(&below, {.title = "Add a note", .label = "Note", .lines = 4});
    picture("kit-prompt");
    pickDate(&below, {.title = "Promised to the customer", .initial = QDate(2026, 3, 18)});
    picture("kit-date");
    pickTime(&below, {.title = "Customer comes at…", .initial = QTime(16, 30)});
    picture("kit-time");
    showMenu(drive::find(below, "Help"), {{"Open", [] {}, "open_in_new"},
                                          {"Chosen", [] {}, "star", false, true},
                                          {"Not now", {}, "block"},
                                          {"Remove", [] {}, "delete", true}});
    picture("kit-menu");
    snack(&below, {"Part removed from the job", "Undo", [] {}});
    picture("kit-snack");
    QHelpEvent hover(QEvent::ToolTip, {}, {});
    QWidget* help = drive::find(below, "Help");
    help->setToolTip("What this page is for, in a sentence that is long enough to need a second line in its tooltip");
    QApplication::sendEvent(help, &hover);
    picture("kit-tooltip");
    below.resize(420, 640);
    drive::grab(below, "kit-page-phone");
}

/// Pages and dialogs half way in, to be looked at.
TEST(Gallery, comesIn) {
    SamplePage below;
    drive::show(below, {1000, 700});
    setAnimated(true);
    pushPage<SamplePage>(&below);
    QTest::qWait(60);
    drive::grab(below, "kit-page-coming");
    QTest::qWait(300);
    confirm(&below, {.title = "Sure?", .message = "A dialog that fades in."});
    QTest::qWait(60);
    drive::grab(below, "kit-dialog-coming");
    QTest::qWait(300);
    drive::grab(below, "kit-dialog-there");
    drive::press(below, Qt::Key_Escape);
    QTest::qWait(40);
    drive::grab(below, "kit-dialog-going");
    QTest::qWait(300);
    drive::press(below, Qt::Key_Escape);
    QTest::qWait(60);
    drive::grab(below, "kit-page-going");
    QTest::qWait(300);
    setAnimated(false);
}

}  // namespace
