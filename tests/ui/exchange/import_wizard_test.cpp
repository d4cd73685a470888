#include <QClipboard>

#include "support/ui_fixture.h"
#include "ui/pages.h"

namespace {

/// A page from which the wizard is opened, as from the customers page.
class Desk : public ui::Screen {
protected:
    ui::View build() override {
        return ui::Column{{ui::Button{"customers", [this] { return ui::importCustomers(this); }},
                           ui::Button{"stock", [this] { return ui::importStock(this); }}}};
    }
};

class ImportWizard : public ScreenTest {
protected:
    QString file(const QString& name, const QByteArray& bytes) {
        QFile file(path(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
        return file.fileName();
    }
    /// Once the rows are counted, which happens elsewhere.
    bool shows(const QString& text) {
        return drive::waitUntil([&] { return drive::shows(desk, text); });
    }
    Desk desk;
};

TEST_F(ImportWizard, CustomersArePastedMatchedAndStored) {
    store->upsertCustomer({.name = "Bo", .email = "bo@example.com"});
    for (const int width : {1280, 800}) {
        drive::show(desk, {width, 600});
        drive::click(desk, "customers");
        drive::type(desk, "Or paste cells here", " ");
        drive::click(desk, "Use pasted text");
        EXPECT_TRUE(shows("No rows found in the pasted text."));
        drive::grab(desk, QString("import_source_%1").arg(width));
        QGuiApplication::clipboard()->setText(
            "Customer;Mail;Town\nAnna;anna@example.com;Aarhus\nBo;bo@example.com;\n;x@example.com;\nCam;cam@example.com");
        drive::findField(desk, "Or paste cells here")->setFocus();
        drive::press(desk, Qt::Key_A, Qt::ControlModifier);
        drive::press(desk, Qt::Key_V, Qt::ControlModifier);
        drive::click(desk, "Use pasted text");
        EXPECT_TRUE(shows("2 to import"));
        EXPECT_TRUE(shows("1 already in the app"));
        EXPECT_TRUE(shows("1 without a name"));
        drive::grab(desk, QString("import_mapping_%1").arg(width));
        if (width == 800) break;
        drive::click(desk, "Cancel");
        drive::click(desk, "Discard");
        EXPECT_EQ(store->customers().size(), 1);
    }
    store->upsertCustomer({.name = "Cam", .email = "cam@example.com"});  // by a colleague
    drive::click(desk, "Import");
    EXPECT_TRUE(shows("Imported 1 customer, skipped 2 already in the app. 1 without a name."));
    ASSERT_EQ(store->customers().size(), 3);
    EXPECT_EQ(store->customers().last().address, "Aarhus");
    drive::click(desk, "Undo");
    ASSERT_EQ(store->customers().size(), 2);
    EXPECT_EQ(store->customers().last().name, "Cam");
}

TEST_F(ImportWizard, FilesAreReadOrRefusedInTheirOwnWords) {
    Chooser chooser({file("old.xls", "a")});
    drive::show(desk);
    drive::click(desk, "stock");
    const QString button = "Choose CSV or Excel file…";
    drive::click(desk, button);
    EXPECT_TRUE(drive::waitUntil([&] {
        return drive::shows(desk, "Old Excel files (.xls) cannot be read. Open the file in Excel and save it as CSV or XLSX.");
    }));
    QByteArray rows = "Name;Price\n";
    for (int i = 0; i < 120; ++i) rows += "Part " + QByteArray::number(i) + ";1,50\n";
    chooser.paths = {file("names.csv", "Name\nBattery\n")};
    drive::click(desk, button);
    EXPECT_TRUE(drive::waitUntil([&] { return drive::shows(desk, "No column holds the price: each item comes in at 0."); }));
    drive::click(desk, "Back");
    chooser.paths = {file("prices.csv", rows)};
    drive::click(desk, button);
    EXPECT_TRUE(drive::waitUntil([&] { return drive::shows(desk, "120 rows from prices.csv"); }));
    EXPECT_TRUE(shows("…and 70 more"));
    drive::click(desk, "Import");
    EXPECT_TRUE(shows("Imported 120 items."));
    EXPECT_EQ(store->items().last().price, 1.5);
}

TEST_F(ImportWizard, AStrayCellFarToTheRightIsNoColumn) {
    const QByteArray far(16'000, ';');
    Chooser chooser({file("stray.csv", "Name;Phone\nAnna;20304050" + far + "x\n")});
    drive::show(desk);
    drive::click(desk, "customers");
    drive::click(desk, "Choose CSV or Excel file…");
    EXPECT_TRUE(drive::waitUntil([&] { return drive::shows(desk, "1 to import"); }));
    EXPECT_TRUE(shows("20304050"));
    EXPECT_FALSE(drive::shows(desk, "Column 3") || drive::shows(desk, "Column 16002"));
    drive::click(desk, "First row is column names");
    EXPECT_TRUE(shows("Column 16002"));
    EXPECT_FALSE(drive::shows(desk, "Column 3"));
}

TEST_F(ImportWizard, RowsAboveTheNamesOfTheColumnsStayInReach) {
    drive::show(desk);
    drive::click(desk, "customers");
    QGuiApplication::clipboard()->setText("Our customers\nCustomer;Mail;Town\nAnna;anna@example.com;Aarhus");
    drive::findField(desk, "Or paste cells here")->setFocus();
    drive::press(desk, Qt::Key_V, Qt::ControlModifier);
    drive::click(desk, "Use pasted text");
    EXPECT_TRUE(shows("1 row from the pasted text"));
    drive::click(desk, "First row is column names");
    EXPECT_TRUE(shows("3 rows from the pasted text"));
    drive::click(desk, "First row is column names");
    EXPECT_TRUE(shows("1 to import"));
}

TEST_F(ImportWizard, TellsOfPricesOnRequest) {
    drive::show(desk);
    drive::click(desk, "stock");
    QGuiApplication::clipboard()->setText(
        "Modell;Display;Akku\niPhone 12;129;69\niPhone 13;auf Anfrage;79\niPhone 14;149;89\niPhone 15;159;-");
    drive::findField(desk, "Or paste cells here")->setFocus();
    drive::press(desk, Qt::Key_V, Qt::ControlModifier);
    drive::click(desk, "Use pasted text");
    EXPECT_TRUE(shows("6 to import"));
    EXPECT_TRUE(shows("1 without a price"));
    drive::grab(desk, "import_on_request");
    drive::click(desk, "Import");
    EXPECT_TRUE(shows("Imported 6 items, skipped 1. 1 without a price."));
}

TEST_F(ImportWizard, KeepsWhatCannotBeSavedNow) {
    drive::show(desk);
    drive::click(desk, "customers");
    QGuiApplication::clipboard()->setText("Name\nAnna");
    drive::findField(desk, "Or paste cells here")->setFocus();
    drive::press(desk, Qt::Key_V, Qt::ControlModifier);
    drive::click(desk, "Use pasted text");
    const auto other = open();
    await(other->takeOver());
    await(store->checkLock());
    drive::click(desk, "Import");
    EXPECT_TRUE(shows("1 to import"));
    EXPECT_TRUE(store->customers().isEmpty());
}

}  // namespace
