#pragma once
#include <QList>
#include <QPointF>
#include <QStringList>
#include <functional>

/// A small invented board, written in every format and in every way in which such files keep boards.
namespace made {

struct Pin {
    QPointF at;  ///< in mils, seen from the top
    QString net;
};
struct Part {
    QString name;
    bool bottom = false;
    QList<Pin> pins;
};

constexpr int boardWidth = 2400, boardHeight = 1200;

/// How many chips sit on each side. They count their pins counter-clockwise, as seen from their own side.
inline QList<Part> parts(int onTop, int below) {
    QList<Part> all;
    const auto add = [&](const QString& name, QPointF at, bool bottom) {
        Part part{name, bottom, {}};
        for (int pin = 0; pin < 6; ++pin) {
            const int across = pin < 3 ? -40 : 40, along = pin < 3 ? 60 - 60 * pin : -60 + 60 * (pin - 3);
            part.pins << Pin{at + QPointF(bottom ? -across : across, along),
                             pin == 3 ? "GND" : QString("%1_%2").arg(name).arg(pin + 1)};
        }
        all << part;
    };
    for (int i = 0; i < onTop; ++i) add(QString("U%1").arg(i + 1), QPointF(200 + 240 * i, 900 - 20 * i), false);
    for (int i = 0; i < below; ++i) add(QString("U%1").arg(i + 21), QPointF(200 + 240 * i, 300 + 20 * i), true);
    // Something at the upper and the lower edge, so that a board without an outline is as high as one with it.
    const bool bottom = !onTop;
    all << Part{"CN-1", bottom, {{{100, 0}, "VBUS"}, {{160, 0}, "GND"}}};
    all << Part{"CN-2", bottom, {{{100, boardHeight}, "VBUS"}, {{160, boardHeight}, "GND"}}};
    return all;
}

/// Each way in which a file may keep a board.
struct Way {
    const char* name;
    int onTop, below;
    bool turned = false, bottomTurned = false, outline = true;
};
inline const Way ways[] = {
    {.name = "asItIs", .onTop = 4, .below = 4},
    {.name = "upsideDown", .onTop = 3, .below = 8, .turned = true},
    {.name = "onlyTheBottomUpsideDown", .onTop = 5, .below = 8, .bottomTurned = true},
    {.name = "oneSided", .onTop = 6, .below = 0, .turned = true},
    {.name = "onlyBelow", .onTop = 0, .below = 6, .turned = true},
    {.name = "withoutAnOutline", .onTop = 6, .below = 5, .turned = true, .outline = false},
};

struct Format {
    const char* name;
    std::function<QByteArray(const Way&)> write;
    bool namesPins = true, hasTestPoints = true;
};

// ---- the formats -----------------------------------------------------------------------------------

/// Numbers each net that occurs; the first is 1.
inline int netNumber(QStringList& nets, const QString& net) {
    if (!nets.contains(net)) nets << net;
    return int(nets.indexOf(net)) + 1;
}
inline QPointF kept(QPointF at, bool bottom, const Way& way) {
    return way.turned || (bottom && way.bottomTurned) ? QPointF(at.x(), boardHeight - at.y()) : at;
}
inline QList<QPointF> outline(const Way& way) {
    if (!way.outline) return {};
    return {{0, 0}, {boardWidth, 0}, {boardWidth, boardHeight}, {0, boardHeight}, {0, 0}};
}
/// "400 900", or in inches.
inline QString place(QPointF at, double unit = 1, QChar between = ' ') {
    return QString::number(at.x() / unit) + between + QString::number(at.y() / unit);
}
inline const QPointF testPoint(1200, 600);  // on top, on GND

inline QByteArray brd(const Way& way) {
    QString text = "str_length:\n8 8\n\nvar_data:\n5 2 2 1 0 0\n\nFormat:\n", pins = "\nPins:\n";
    for (const QPointF at : outline(way)) text += place(at) + '\n';
    text += "\nParts:\n";
    int number = 0, count = 0;
    for (const Part& part : parts(way.onTop, way.below)) {
        ++number;
        for (const Pin& pin : part.pins)
            pins += place(kept(pin.at, part.bottom, way)) + QString(" -99 %1 %2\n").arg(number).arg(pin.net);
        text += part.name + (part.bottom ? " 10 " : " 5 ") + QString::number(count += int(part.pins.size())) + '\n';
    }
    text += QString("... 5 %1\n").arg(count + 1);
    pins += place(kept(testPoint, false, way)) + QString(" 7 %1 GND\n").arg(number + 1);
    return (text + pins + "\nNails:\n7 " + place(kept(testPoint, false, way)) + " 1 GND\n").toLatin1();
}
inline QByteArray brdEncoded(const Way& way) {
    QByteArray bytes = brd(way);
    for (char& byte : bytes)
        if (byte != '\n') byte = char(uchar(~byte) >> 2 | uchar(~byte) << 6);
    return bytes;
}

/// Its bottom is upside down by the format itself.
inline QByteArray brd2(const Way& way) {
    const auto written = [&](QPointF at, bool bottom) {
        const QPointF there = kept(at, bottom, way);
        return place(bottom ? QPointF(there.x(), boardHeight - there.y()) : there);
    };
    QStringList nets;
    QString text = QString("0\nBRDOUT: %1 %2 %3\n").arg(outline(way).size()).arg(boardWidth).arg(boardHeight), rows, pins;
    for (const QPointF at : outline(way)) text += place(at) + '\n';
    int count = 0, partCount = 0;
    for (const Part& part : parts(way.onTop, way.below)) {
        const int side = part.bottom ? 2 : 1;
        ++partCount;
        rows += QString("%1 -2147483647 -2147483647 2147483647 2147483647 %2 %3\n").arg(part.name).arg(count).arg(side);
        for (const Pin& pin : part.pins) {
            pins += written(pin.at, part.bottom) + QString(" %1 %2\n").arg(netNumber(nets, pin.net)).arg(side);
            ++count;
        }
    }
    const int ground = netNumber(nets, "GND");
    text += QString("NETS: %1\n").arg(nets.size());
    for (const QString& net : nets) text += QString("%1 %2\n").arg(netNumber(nets, net)).arg(net);
    text += QString("PARTS: %1\n").arg(partCount) + rows + QString("PINS: %1\n").arg(count) + pins;
    return (text + "NAILS: 1\n7 " + written(testPoint, false) + QString(" %1 1\n").arg(ground)).toLatin1();
}

inline QByteArray bdv(const Way& way) {
    QString text = "<<format.asc>>\r\n a heading\r\n   X   Y   Radius\r\n";
    for (const QPointF at : outline(way)) text += "  " + place(at, 1000) + " 0\r\n";
    text += "<<nails.asc>>\r\n$7  " + place(kept(testPoint, false, way), 1000) + " 1 A1 (T) #1 GND PIN .\r\n<<pins.asc>>\r\n";
    for (const Part& part : parts(way.onTop, way.below)) {
        text += QString("Part %1    (%2)\r\n").arg(part.name, part.bottom ? "B" : "T");
        int number = 0;
        for (const Pin& pin : part.pins) {
            const QString at = place(kept(pin.at, part.bottom, way), 1000);
            text += QString("   %1  %1  %2  %3  %4\r\n").arg(++number).arg(at).arg(part.bottom ? 2 : 1).arg(pin.net);
        }
    }
    return text.toLatin1();
}
inline QByteArray bdvEncoded(const Way& way) {
    QByteArray bytes;
    int line = 0;
    for (QByteArray text : bdv(way).replace("\r\n", "\n").split('\n')) {
        const int key = 159 + ++line % 127;
        for (char& byte : text) byte = char(key - uchar(byte));
        bytes += text + "\r\n";
    }
    return bytes;
}

inline QByteArray bvr1(const Way& way) {
    QString text = "BVRAW_FORMAT_1\n<<Layout>>\nX\tY\n";
    for (const QPointF at : outline(way)) text += place(at, 1000, '\t') + '\n';
    text += "<<Pin>>\nPart\tTB\tPin\tName\tX\tY\tLayer\tNet\n";
    for (const Part& part : parts(way.onTop, way.below)) {
        int number = 0;
        for (const Pin& pin : part.pins)
            text += QString("\"%1\"\t\"(%2)\"\t%3\t%3\t%4\t%5\t%6\n")
                        .arg(part.name, part.bottom ? "B" : "T")
                        .arg(++number)
                        .arg(place(kept(pin.at, part.bottom, way), 1000, '\t'))
                        .arg(part.bottom ? 2 : 1)
                        .arg(pin.net);
        text += '\n';
    }
    return (text + "<<Nail>>\nNail\tX\n7\t" + place(kept(testPoint, false, way), 1000, '\t') + "\t1\tA1\t(T)\t1\tGND\n")
        .toLatin1();
}

inline QByteArray bvr3(const Way& way) {
    QString text = "BVRAW_FORMAT_3\n";
    const auto add = [&](const Part& part) {
        text += QString("PART_NAME %1\n  PART_SIDE %2\n  PART_ORIGIN 0 0\n").arg(part.name, part.bottom ? "B" : "T");
        int number = 0;
        for (const Pin& pin : part.pins)
            text += QString("  PIN_ID x\n   PIN_NUMBER %1\n   PIN_ORIGIN %2\n   PIN_NET %3\n  PIN_END\n")
                        .arg(++number)
                        .arg(place(kept(pin.at, part.bottom, way)), pin.net);
        text += "PART_END\n";
    };
    for (const Part& part : parts(way.onTop, way.below)) add(part);
    add({"TP7", false, {{testPoint, "GND"}}});
    const QList<QPointF> corners = outline(way);
    if (corners.isEmpty()) return text.toLatin1();
    text += "OUTLINE_SEGMENTED";
    for (const int edge : {0, 2, 1, 3}) text += ' ' + place(corners[edge]) + ' ' + place(corners[edge + 1]);
    return text.toLatin1();
}

/// It never has an outline. Some of its lines go on in the next one, and one is damaged.
inline QByteArray cad(const Way& way) {
    QString text = "###Board Information\nBOARD made OFFSET x:0.0 y:0.0 ORIENTATION    0\nB_UNITS Inches\n";
    for (const Part& part : parts(way.onTop, way.below)) {
        const QString side = part.bottom ? "2" : "1";
        text += QString("COMP %1 0000 made so8 - \n  0.1 0.1 %2 0\nC_PROP (DESC,\"made\")\nC_PIN %1-9 damaged\n")
                    .arg(part.name, side);
        int number = 0;
        for (const Pin& pin : part.pins)
            text += QString("C_PIN %1-%2 %3 1 %4 0 pad - \n /%5\n")
                        .arg(part.name)
                        .arg(++number)
                        .arg(place(kept(pin.at, part.bottom, way), 1000), side, pin.net);
    }
    return text.toLatin1();
}

inline const Format formats[] = {{"brd", brd, false}, {"brdEncoded", brdEncoded, false}, {"brd2", brd2, false},
                                 {"bdv", bdv},        {"bdvEncoded", bdvEncoded},        {"bvr1", bvr1},
                                 {"bvr3", bvr3},      {"cad", cad, true, false}};

}  // namespace made
