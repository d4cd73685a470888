#pragma once
#include <QList>

#include "models/enums.h"
#include "models/ordered_map.h"
#include "models/record_json.h"
#include "util/date_time.h"
#include "util/ids.h"

/// A part or labour line of a job, a counter sale or a purchase.
struct LineItem {
    QString description;
    double qty = 0;
    double unitPrice = 0;
    bool isPart = true;
    QString itemId;  ///< the price-list item whose stock moves with the line
    double unitCost = 0;
    QString serial;
    QString fee;  ///< which of the program's own it was before somebody worded it anew

    /// What a repair by post is charged by itself; nobody quotes or declines it.
    bool isReturnShipping() const;
    bool isDiagnosisFee() const;  ///< what is charged when the customer said no
    QString feeName() const;      ///< of these, in English; empty: neither

    TL_RECORD(LineItem);
};

struct Payment {
    QString id = newId();
    DateTime at = DateTime::now();
    double amount = 0;
    QString method;
    QString note;
    double rounding = 0;  ///< the payment settles amount + rounding
    std::optional<double> points = 0;  ///< loyalty points that it earned; none only in files of earlier versions
    std::optional<DateTime> bookedAt;  ///< when it was given the date of another day
    std::optional<double> due;  ///< what the job cost and nobody had paid when it was entered; none while that wasn't known

    /// Of the entry that takes it back, where its own day was counted.
    QString idOfReturn() const { return id + QStringLiteral("-back"); }

    TL_RECORD(Payment);
};

/// One entry of a job's log.
struct NoteEntry {
    DateTime at = DateTime::now();
    QString author;
    QString text;
    bool internal = true;  ///< not for the customer's eyes
    bool system = false;   ///< written by the program

    TL_RECORD(NoteEntry);
};

struct JobPhoto {
    QString file;  ///< media file name
    QString caption;
    bool goodBoard = false;
    DateTime at = DateTime::now();

    TL_RECORD(JobPhoto);
};

struct RepairStep {
    QString label;
    bool done = false;

    TL_RECORD(RepairStep);
};

/// One tested item of a checklist or a device scan.
struct CheckResult {
    QString key;  ///< "a." automated, "m." from the checklist, "c." added by hand
    QString category;
    QString label;  ///< English source text, shown through trLabel
    CheckStatus status = CheckStatus::notTested;
    QString detail;
    int weight = 2;  ///< in the health score
    bool automated = false;
    bool byHand = false;  ///< an automated one that somebody answered, as a scan can't tell everything

    bool isCustom() const { return key.startsWith(u"c."); }

    TL_RECORD(CheckResult);
};

/// What a live scan of a phone or PC found; never stored as such.
struct ScanResult {
    QString platform;
    OrderedMap<QString> profile;
    QList<CheckResult> checks;
    DateTime at = DateTime::now();
};

/// Where one measures on a board, as far as it is known: "U1.3 · VCC".
QString boardPlace(const QString& part, const QString& pin, const QString& net);

/// A measurement on the circuit board.
struct BoardReading {
    QString id = newId();
    QString net;
    QString part;
    QString pin;
    ReadingKind kind = ReadingKind::diode;
    QString value;  ///< a number in the kind's unit, or any typed text
    QString expected;
    QString note;
    QString by;
    bool goodBoard = false;
    DateTime at = DateTime::now();

    QString where() const { return boardPlace(part, pin, net); }
    QString display() const;  ///< the value with its unit

    TL_RECORD(BoardReading);
};

/// A note on the board picture, in the board's own coordinates.
struct BoardNote {
    QString id = newId();
    double x = 0, y = 0, w = 0, h = 0;
    QString text;
    BoardSide side = BoardSide::top;
    QString board = {};  ///< knows its file again; empty in notes of earlier versions, which may be of any

    TL_RECORD(BoardNote);
};

TL_RECORD_WRITER(LineItem);
TL_RECORD_WRITER(Payment);
TL_RECORD_WRITER(NoteEntry);
TL_RECORD_WRITER(JobPhoto);
TL_RECORD_WRITER(RepairStep);
TL_RECORD_WRITER(CheckResult);
TL_RECORD_WRITER(BoardReading);
TL_RECORD_WRITER(BoardNote);
