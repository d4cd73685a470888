// Fingers and scanners are both keyboards. What nobody can tell apart stays where it was typed.
#include "support/typing.h"

using namespace ui;

namespace {

/// A place for each kind of text, on a page that takes codes.
class Places : public Screen {
public:
    Places() {
        onScan(
            {.take = [this](const QString& code) { codes << code; }, .knows = [](const QString& code) { return isKnown(code); }});
    }
    View build() override {
        const auto press = [this](const char* name) { return [this, name] { pressed << name; }; };
        return Column{{Field{.value = &search, .label = "Search", .icon = "search", .onSubmit = press("Search")},
                       Field{.value = &number, .label = "Number", .input = Input::Number, .onSubmit = press("Number")},
                       Field{.value = &text, .label = "Text", .onSubmit = press("Text")},
                       Field{.value = &code, .label = "Code", .input = Input::Code, .onSubmit = press("Code")},
                       Button{"Button", press("Button")}}};
    }
    static bool isKnown(const QString& code) { return code == "149" || code == "TL-2026-0004" || code == "XYZK-WAQM"; }
    TextValue search, number, text, code;
    QStringList codes, pressed;
};

class Typists : public testing::Test {
protected:
    void SetUp() override {
        setKnownCodes(Places::isKnown);
        drive::show(page);
    }
    void TearDown() override { setKnownCodes({}); }
    TextValue& at(const QString& place) {
        return place == "Search" ? page.search : place == "Number" ? page.number : place == "Text" ? page.text : page.code;
    }
    void begin(const char* place) {
        for (TextValue* value : {&page.search, &page.number, &page.text, &page.code}) value->clear();
        page.codes.clear();
        page.pressed.clear();
        drive::find(page, "Button")->setFocus();
        drive::find(page, place)->setFocus();
    }
    Places page;
};

using drive::Typing;

TEST_F(Typists, whatAHandTypesStaysWhereItWasTyped) {
    const Typing hands[]{drive::slowHand, drive::usualHand, drive::quickHand, {"a keyboard on the screen", 150, 0}};
    for (const Typing& hand : hands)
        for (const auto& [place, typed] : {std::pair("Number", "149"),
                                           {"Number", "1149"},
                                           {"Number", "250\b\b\b149"},
                                           {"Text", "SM-G991B"},
                                           {"Search", "SM-G991B"},
                                           {"Code", "F2LXK81ABC"}}) {
            begin(place);
            drive::typeAs(hand, page, QString(typed) + '\r');
            const QString meant = QString(typed).contains('\b') ? "149" : typed;
            EXPECT_EQ(at(place).text(), meant) << hand.name << ": " << typed;
            EXPECT_EQ(page.codes, QStringList()) << hand.name << ": " << typed;
            EXPECT_EQ(page.pressed, QStringList{place}) << hand.name << ": " << typed;
        }
}

/// A halt is long only where the PC is busy; what comes later may be another code.
TEST_F(Typists, aScannersCodeIsNeitherAnAmountNorAPress) {
    const Typing scanners[]{{"by cable", 4, 2, false},
                            {"with a delay for each key", 60, 10, false},
                            {"that holds its keys", 60, 40, false},
                            {"that holds them long", 70, 55, false},
                            {"by radio", 15, 8, false, 350, 5},
                            {"on a busy PC", 5, 2, false, 600, 1},
                            {"on a very busy PC", 5, 2, false, 600, 5, 9},
                            {"on a PC that halts late", 5, 2, false, 900, 11}};
    for (const Typing& scanner : scanners)
        for (const char* place : {"Number", "Search", "Text", "Button"}) {
            begin(place);
            drive::typeAs(scanner, page, "5701234567899\r");
            EXPECT_EQ(page.codes, QStringList{"5701234567899"}) << place << ' ' << scanner.name;
            EXPECT_EQ(page.number.text() + page.search.text() + page.text.text(), "") << place << ' ' << scanner.name;
            EXPECT_EQ(page.pressed, QStringList()) << place << ' ' << scanner.name;
        }
    begin("Text");
    drive::click(page, "Text");
    drive::typeAs(scanners[5], page, "C4H123456789\r");
    EXPECT_EQ(page.text.text(), "C4H123456789") << "it was clicked to scan there";
    for (const Typing& scanner : {scanners[0], Typing{"by Bluetooth", 35, 30, false}}) {
        begin("Number");
        drive::typeAs(scanner, page, "149\r");
        EXPECT_EQ(page.codes, QStringList{"149"}) << "a short code is known";
        drive::typeAs(scanner, page, "F2LXK81ABC\r");
        EXPECT_EQ(page.codes.last(), "F2LXK81ABC") << "capital letters are two keys";
    }
}

TEST_F(Typists, aScannerForUsKeyboardsIsReadByThePlacesOfTheKeys) {
    constexpr Typing scanner{"by cable", 4, 2, false};
    for (const drive::Keyboard& keyboard : drive::keyboards) {
        SCOPED_TRACE(keyboard.name);
        for (const char* place : {"Number", "Search", "Button"})
            for (const char* code : {"TL-2026-0004", "XYZK-WAQM", "5701234567899"}) {
                begin(place);
                drive::typeAs(scanner, page, QString(code) + '\r', &keyboard);
                EXPECT_EQ(page.codes, QStringList{code}) << place;
                EXPECT_EQ(page.number.text() + page.search.text(), "") << place;
            }
        for (const drive::Keyboard* set : {&keyboard, static_cast<const drive::Keyboard*>(nullptr)}) {
            begin("Button");
            drive::typeAs(scanner, page, "TL-2026-0004\r", set);
            drive::typeAs(scanner, page, "F2YZK81ABC\r", set);
            EXPECT_EQ(page.codes.last(), "F2YZK81ABC") << "its last label told how it is set";
        }
        std::optional<bool> told;
        recallScanner({}, [&](bool isForUs) { told = isForUs; });  // another PC
        begin("Text");
        drive::typeAs(scanner, page, "BEGIN:VCARD\r", &keyboard);
        EXPECT_EQ(page.text.text(), "");
        drive::click(page, "Text");
        drive::typeAs(scanner, page, "https://www.example.com/?id=1\r", &keyboard);
        EXPECT_EQ(page.text.text(), "https://www.example.com/?id=1");
        EXPECT_EQ(told, true);
        recallScanner(told, {});  // the next start
        begin("Button");
        drive::typeAs(scanner, page, "F2YZK81ABC\r", &keyboard);
        EXPECT_EQ(page.codes, QStringList{"F2YZK81ABC"});
        recallScanner({}, {});
    }
}

}  // namespace
