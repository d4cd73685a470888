#include "boardview/board_file.h"

#include <gtest/gtest.h>
#include <QDir>
#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "store/shop_errors.h"

namespace {

/// What a board says, in one text: outline, parts with their pins, test points.
QString described(const Board& board) {
    QString text;
    const auto side = [](BoardSide side) { return side == BoardSide::bottom ? "B" : "T"; };
    for (const BoardPart& part : board.parts) {
        if (!part.pinCount) continue;
        text += part.name + " " + side(part.side) + ":";
        for (const BoardPin& pin : board.pinsOf(part))
            text += QStringLiteral(" %1(%2,%3)%4")
                        .arg(board.pinName(pin))
                        .arg(qRound(pin.x))
                        .arg(qRound(pin.y))
                        .arg(board.netName(pin.net));
        text += "\n";
    }
    for (const BoardTestPoint& point : board.testPoints)
        text += QStringLiteral("@%1 %2 (%3,%4)%5\n")
                    .arg(point.name, side(point.side))
                    .arg(qRound(point.at.x()))
                    .arg(qRound(point.at.y()))
                    .arg(board.netName(point.net));
    return text;
}

// The same two parts and one test point in each format.
const char* const small = "U1 T: 1(500,675)SDA 2(500,625)\nC1 B: 1(700,270)SDA 2(700,230)GND\n@1 T (300,1000)GND\n";

struct Format {
    const char *name, *text;
};
class BoardFormats : public testing::TestWithParam<Format> {};

TEST_P(BoardFormats, readsPartsPinsNetsAndTestPoints) { EXPECT_EQ(described(readBoard(GetParam().text, "board.brd")), small); }

INSTANTIATE_TEST_SUITE_P(
    All, BoardFormats,
    testing::Values(
        Format{"brd",
               "str_length:\n8 8\nvar_data:\n4 3 5 1 0 0\n\nFormat:\n0 0\n2000 0\n2000 1200\n0 1200\n\nPins1:\nU1 5 2\nC1 10 4\n"
               "... 10 5\n\nPins2:\n500 675 -99 1 SDA\n500 625 -99 1 NC\n700 270 -99 2 SDA\n700 230 1 2\n300 1000 1 3 GND\n\n"
               "Nails:\n1 300 1000 1 GND\n"},
        Format{"brd2",
               "0\r\nBRDOUT: 4 2000 1200\r\n0 0\r\n2000 0\r\n2000 1200\r\n0 1200\r\nNETS: 2\r\n1 SDA\r\n2 GND\r\nPARTS: 2\r\n"
               "U1 0 0 0 0 0 1\r\nC1 0 0 0 0 2 2\r\nPINS: 4\r\n500 675 1 1\r\n500 625 0 1\r\n700 930 1 2\r\n700 970 2 2\r\n"
               "NAILS: 1\r\n1 300 1000 2 1\r\n"},
        Format{
            "bdv",
            "<<format.asc>>\nany heading\n X Y Radius\n0 0 0\n2 0 0\n2 1.2 0\n0 1.2 0\n<<nails.asc>>\n\n"
            "$1 0.3 1 1 A1 (T) #2 GND PIN .\n$1 0.3 1 1 A1 (T) #2 GND PIN .\n<<pins.asc>>\nPart U1 (T)\n\n 1 1 0.5 0.675 1 SDA\n"
            " 2 2 0.5 0.625 1 (NC)\n\nPart C1 (B)\n 1 1 0.7 0.27 2 SDA\n 2 2 0.7 0.23 2 GND 1\n"},
        Format{"bvr1",
               "BVRAW_FORMAT_1\n<<Layout>>\nX\tY\n0\t0\n2\t0\n2\t1.2\n<<Pin>>\nPart\tTB\tPin\tName\tX\tY\tLayer\tNet\n"
               "\"U1\"\t\"(T)\"\t1\t1\t5.0e-01\t6.75e-01\t1\tSDA\nU1\t(T)\t2\t\t0.5\t0.625\t1\t\n"
               "C1\t(B)\t1\t1\t0.7\t0.27\t2\tSDA\nC1\t(B)\t2\t2\t0.7\t0.23\t2\tGND\n<<Nail>>\nNail\tX\n1\t0.3\t1\t1\tA1\t(T)"
               "\t2\tGND\n"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(BoardFile, partsAndPinsOfTheThirdRawFormAddUpAndLoosePiecesMakeOneOutline) {
    const Board board = readBoard(
        "BVRAW_FORMAT_3\nPART_NAME U1\n PART_SIDE O\n PART_ORIGIN 100 200\n PART_MOUNT ThroughHole\n PIN_ID U1-A1\n  PIN_NUMBER "
        "A1\n"
        "  PIN_ORIGIN 5 -5.5\n  PIN_RADIUS (0.0175, 3)\n  PIN_NET PP 3V3\n PIN_END\nPART_END\n"
        "OUTLINE_SEGMENTED 0 0 300 0 300 300 300 0 0 0 300 300",
        "x.bvr");
    EXPECT_EQ(described(board), "U1 T: A1(105,195)PP 3V3\n");
    EXPECT_EQ(board.pins[0].side, BoardSide::both);
    ASSERT_EQ(board.outline.size(), 1u);
    EXPECT_TRUE(board.outline[0].isClosed());
}

TEST(BoardFile, aFileStoredUpsideDownIsTurnedByItsChips) {
    // Five chips of six pins each; the file counts them clockwise on top.
    QByteArray text = "str_length:\nFormat:\n0 0\n1000 100\nParts:\n";
    for (int i = 1; i <= 5; ++i) text += "U" + QByteArray::number(i) + " 5 " + QByteArray::number(6 * i) + "\n";
    text += "Pins:\n";
    for (int i = 1; i <= 5; ++i)
        for (const auto& [x, y] : {std::pair(0, 10), {0, 20}, {0, 30}, {20, 30}, {20, 20}, {20, 10}})
            text += QByteArray::number(100 * i + x) + " " + QByteArray::number(y) + " -99 " + QByteArray::number(i) + " N\n";
    const Board board = readBoard(text, "x.brd");
    EXPECT_EQ(board.pins[0].y, 90);
    EXPECT_EQ(board.pinsOfNet(board.findNet("n")).size(), 30u);
}

TEST(BoardFile, whatCannotBeReadIsSaid) {
    const auto error = [](const QByteArray& bytes, const char* name) {
        try {
            readBoard(bytes, name);
        } catch (const ShopFormatError& error) {
            return error.message;
        }
        return QString();
    };
    EXPECT_TRUE(error("str_length:\nParts:\nU1 5 1\nPins:\n1 2 -99 7 GND\n", "a.brd").contains("line 5"));
    EXPECT_TRUE(error("str_length:\nParts:\nU1 5 1\nPins:\n1 nan -99 1 GND\n", "a.brd").contains("line 5"));
    EXPECT_TRUE(error("XZZPCB V1.0", "a.pcb").contains("encrypted"));
    EXPECT_TRUE(error("$HEADER\nGENCAD 1.4", "a.cad").contains("GenCAD"));
    EXPECT_TRUE(error("", "a.brd").contains("not a board file"));
}

/// The collected sample boards lie beside the checkout of whoever works on this.
TEST(BoardFile, allSamplesAreReadAsExpected) {
    const QDir folder(QStringLiteral(TEST_FILES "/../../../shared/bench/samples"));
    if (!folder.exists()) GTEST_SKIP() << "no samples here";
    const auto read = [&](const QString& name) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return file.readAll();
    };
    const QJsonObject expected = QJsonDocument::fromJson(read("expected.json")).object();
    QString wanted, points;
    for (const QJsonValue& value : expected["parts"].toArray()) {
        const QJsonObject part = value.toObject();
        wanted += part["name"].toString() + " " + part["side"].toString() + ":";
        for (const QJsonValue& pinValue : part["pins"].toArray()) {
            const QJsonObject pin = pinValue.toObject();
            wanted += QStringLiteral(" %1(%2,%3)%4")
                          .arg(pin["pin"].toString())
                          .arg(pin["x"].toInt())
                          .arg(pin["y"].toInt())
                          .arg(pin["net"].toString());
        }
        wanted += "\n";
    }
    for (const QJsonValue& value : expected["test_points"].toArray()) {
        const QJsonObject point = value.toObject();
        points += QStringLiteral("@%1 %2 (%3,%4)%5\n")
                      .arg(point["id"].toInt())
                      .arg(point["side"].toString())
                      .arg(point["x"].toInt())
                      .arg(point["y"].toInt())
                      .arg(point["net"].toString());
    }
    for (const QString& name : folder.entryList({"made-*"})) {
        const Board board = readBoard(read(name), name);
        const bool hasPoints = !board.testPoints.empty();
        EXPECT_EQ(described(board), wanted + (hasPoints ? points : QString())) << name.toStdString();
        if (name.endsWith("cad")) continue;  // it has no outline
        EXPECT_EQ(board.bounds, QRectF(0, 0, 2000, 1200)) << name.toStdString();
    }
    for (const QString& name : folder.entryList({"refuse-*"}))
        EXPECT_THROW(readBoard(read(name), name), ShopFormatError) << name.toStdString();

    // One real board in two formats: all pins lie at the same places.
    const Board one = readBoard(read("kicad-glasgow.brd"), "a.brd"), two = readBoard(read("kicad-glasgow.bvr"), "a.bvr");
    EXPECT_EQ(one.pins.size() + one.testPoints.size(), two.pins.size());
    for (const BoardPin& pin : one.pins)
        EXPECT_TRUE(std::ranges::any_of(two.pins,
                                        [&](const BoardPin& other) {
                                            return QLineF(pin.at(), other.at()).length() < 1.5 &&
                                                   one.netName(pin.net) == two.netName(other.net) &&
                                                   (pin.side == other.side || other.side == BoardSide::both);
                                        }))
            << pin.x << " " << pin.y;
}

}  // namespace
