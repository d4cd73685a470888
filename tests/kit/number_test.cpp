#include <QLineEdit>
#include <QTextLayout>
#include <map>

#include "support/kit_driver.h"
#include "util/numbers.h"
#include "util/reading_order.h"

using namespace ui;

namespace {

class Amounts : public Screen {
    View build() override {
        return Column{{Field{.value = &quantity, .label = "Quantity", .input = Input::Number, .suffix = "pcs"},
                       Field{.value = &price, .label = "Price", .input = Input::Number}, Field{.value = &words, .label = "Words"},
                       Field{.value = &point, .label = "Point", .isWhole = true},
                       Field{.value = &code, .label = "Code", .input = Input::Code}, Button{"Save", [this] { ++saved; }}}};
    }

public:
    TextValue quantity, price, words, point, code;
    int saved = 0;
};

class Number : public testing::Test {
protected:
    void SetUp() override { drive::show(form, {700, 600}); }
    /// So many pixels behind where the text begins. A hand trembles while it presses.
    void click(const char* field, int x, bool twice = false, int trembles = 0) {
        const QWidget* editor = drive::findField(form, field);
        const QPoint at = editor->mapTo(&form, QPoint(x, editor->height() / 2));
        drive::look();  // no double click with the one before
        for (int press = 0; press <= twice; ++press) {
            QTest::mousePress(form.windowHandle(), Qt::LeftButton, {}, at);
            if (trembles) QTest::mouseMove(form.windowHandle(), at + QPoint(trembles, 0));
            const int now = QTest::lastMouseTimestamp;
            QTest::mouseRelease(form.windowHandle(), Qt::LeftButton, {}, at + QPoint(trembles, 0));
            QTest::lastMouseTimestamp = now + 90;  // Qt lets so much time pass that no second press would belong to it
        }
        drive::settle();
    }
    void type(const QString& text) {
        for (const QChar sign : text) QTest::keyClick(form.windowHandle(), sign.toLatin1());
        drive::settle();
    }
    Amounts form;
};

TEST_F(Number, isMeantAsAWhole) {
    const struct {
        TextValue& value;
        const char *field, *before;
        int x;
        bool twice;
        int trembles;
        const char *typed, *after;
    } cases[] = {
        {form.quantity, "Quantity", "1", 60, false, 0, "3", "3"},
        {form.quantity, "Quantity", "1", 640, false, 0, "3", "3"},  // on its unit
        {form.quantity, "Quantity", "1", 640, true, 0, "3", "3"},
        {form.price, "Price", "19,95", 8, false, 5, "25", "25"},
        {form.price, "Price", "19,95", 8, true, 5, "25", "25"},
        {form.price, "Price", "12,99", 30, true, 0, "14,99", "14,99"},
        {form.point, "Point", "vbat", 8, false, 0, "vbus", "vbus"},
        {form.code, "Code", "TL-0040", 30, true, 0, "GL-7", "GL-7"},
        {form.words, "Words", "31.12.2026", 8, true, 0, "1.1.2027", "1.1.2027"},
        {form.words, "Words", "iPhone 13", 8, true, 0, "Pixel", "Pixel 13"},
        {form.words, "Words", "iPhone 13", 300, false, 0, " mini", "iPhone 13 mini"},
    };
    for (const auto& c : cases) {
        for (TextValue* value : {&form.quantity, &form.price, &form.words, &form.point, &form.code}) value->clear();
        c.value.setText(c.before);
        drive::find(form, "Save")->setFocus();
        click(c.field, c.x, c.twice, c.trembles);
        type(c.typed);
        EXPECT_EQ(c.value.text().toStdString(), c.after) << c.before << (c.twice ? ", double click at " : ", click at ") << c.x;
    }
}

TEST_F(Number, isCorrectedAfterASecondClick) {
    form.price.setText("19,95");
    click("Price", 1);
    click("Price", 1);
    type("1");
    EXPECT_EQ(form.price.text(), "119,95");
    for (const char* next : {"150", "200"}) {
        click("Price", 60);
        type(next);
        EXPECT_EQ(form.price.text(), next) << "who typed means all of it again: not 150200";
    }
    form.price.setText("1");  // as when the next article comes
    click("Price", 60);
    type("3");
    EXPECT_EQ(form.price.text(), "3");
    drive::findField(form, "Price")->clearFocus();
    drive::findField(form, "Price")->setFocus();
    type("150");
    click("Price", 60);
    type("200");
    EXPECT_EQ(form.price.text(), "200") << "not 150200";
}

TEST_F(Number, thatCannotBeReadIsNotSaved) {
    drive::type(form, "Price", "19,15,50");
    drive::click(form, "Save");
    EXPECT_EQ(form.saved, 0);
    EXPECT_EQ(form.price.error(), "This is no number.");
    EXPECT_TRUE(form.price.hasFocus());
    type("19,15");
    EXPECT_EQ(form.price.error(), "");
    drive::click(form, "Save");
    EXPECT_EQ(form.saved, 1);
}

/// What one sees from left to right, with "A" for each Arabic letter.
QString asSeen(const QString& text) {
    QTextLayout layout(text);
    layout.setTextOption(QTextOption(Qt::AlignLeft));
    layout.beginLayout();
    const QTextLine line = layout.createLine();
    layout.endLayout();
    std::multimap<double, QChar> signs;
    for (int i = 0; i < text.size(); ++i)
        if (text[i] != leftToRight)
            signs.emplace((line.cursorToX(i) + line.cursorToX(i + 1)) / 2,
                          text[i].script() == QChar::Script_Arabic ? u'A' : text[i]);
    QString seen;
    for (const auto& [x, sign] : signs) seen += sign;
    return seen;
}

TEST(Amount, staysWholeBesideAnArabicName) {
    EXPECT_EQ(asSeen(inReadingOrder("أحمد · 149,00 kr.")), "AAAA · 149,00 kr.");
    EXPECT_EQ(asSeen(inReadingOrder("Credit of أحمد: 149,00 €")), "Credit of AAAA: 149,00 €");
}

TEST(Amount, staysOnOneLineWithItsUnit) {
    for (const auto& [text, blank, isFirm] : {std::tuple("149,00 €", 6, true),
                                              {"99 kr. now", 2, true},
                                              {"99 kr. now", 6, false},
                                              {"13 pieces", 2, false},
                                              {"for 2 GB", 3, false},
                                              {"5 ", 1, false}})
        EXPECT_EQ(isBeforeUnit(text, blank), isFirm) << text << ", " << blank;
}

}  // namespace
