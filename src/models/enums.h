#pragma once
#include <QLatin1String>
#include <QString>
#include <span>

// The choices that records store by name. `nameOf` gives the stored name, `label`
// the translated text for people, `enumOf` reads a stored name back, and
// `valuesOf` lists a kind's values in their declared order. A value whose name
// is a C++ keyword ends in "_" here and is stored without it.

enum class JobStatus { intake, diagnosing, awaitingApproval, repairing, testing, ready, collected, cancelled };
enum class UnlockKind { notAsked, none, code, pattern };
enum class PayState { none, unpaid, partial, paid, deposit };
enum class CheckStatus { pass, warn, fail, notTested, info };
enum class ReadingKind { diode, voltage, resistance, capacitance, acVoltage };
enum class BoardSide { top, bottom, both };
enum class Settlement { none, refund, credit };

enum class CustomerKind { private_, business };
enum class DeviceType {
    phone,
    tablet,
    laptop,
    desktop,
    audio,
    turntable,
    djGear,
    console,
    wearable,
    camera,
    drone,
    scooter,
    other
};
enum class DeviceOs { windows, macos, android, ios, ipados, linux_, chromeos, other, none };

enum class ItemKind { service, part };
enum class ExpenseCategory { stock, tools, premises, shipping, software, marketing, office, vehicle, other };
enum class OrderStatus { draft, sent, partly, received, cancelled };

enum class Permission { reports, prices, delete_, refunds, counter, invoices, discounts };
enum class TodayView { owner, bench, counter };
enum class DateStyle { dmyDot, dmySlash, dmyDash, mdySlash, ymdDash };
enum class NumberStyle { commaDot, dotComma, spaceComma, apostropheDot };
enum class LabelSize { brother62x29, dymo89x36, small57x32, zebra4x2 };
enum class ReceiptFormat { roll80, roll58, a4 };
enum class AutoBackup { off, daily, weekly };
enum class MessageKind { received, quote, ready, reminder, delay, collect, review, custom };
enum class LinkRole { solo, main, member };

enum class BreakdownBy { deviceType, technician, repair, customerKind, customer, paymentMethod, expenseCategory, supplier };
enum class Measure { total, count, average };
enum class ReportPeriod { thisMonth, lastMonth, thisQuarter, lastQuarter, thisYear, lastYear, custom };

/// The stages that an open job goes through. Testing is a part of repairing.
inline constexpr JobStatus jobStages[] = {JobStatus::intake, JobStatus::diagnosing, JobStatus::awaitingApproval,
                                          JobStatus::repairing, JobStatus::ready};
/// Position in the five steps of the stage bar, 0 to 5.
int step(JobStatus status);
/// Neither collected nor cancelled.
bool isOpen(JobStatus status);
/// "mV", "V", "Ω" or "nF": the unit in which readings of this kind are stored.
QString unit(ReadingKind kind);
/// Draft, sent or partly received.
bool isOpen(OrderStatus status);

/// "31.12.2026" and "1.234,56", as the format pickers show them.
QString example(DateStyle style);
QString example(NumberStyle style);
QString groupSeparator(NumberStyle style);
QString decimalMark(NumberStyle style);

struct SizeMm {
    double width, height;
};
SizeMm sizeMm(LabelSize size);

/// What belongs to a value beside its number: the stored name and the English label.
struct EnumText {
    QLatin1String name;
    const char* label = "";
};
#define TL_DECLARE_TEXTS(E) std::span<const EnumText> textsOf(E);
#define TL_STORED_ENUMS(X)                                                                                                     \
    X(JobStatus)                                                                                                               \
    X(UnlockKind)                                                                                                              \
    X(PayState) X(CheckStatus) X(ReadingKind) X(BoardSide) X(Settlement) X(CustomerKind) X(DeviceType) X(DeviceOs) X(ItemKind) \
        X(ExpenseCategory) X(OrderStatus) X(Permission) X(TodayView) X(DateStyle) X(NumberStyle) X(LabelSize) X(ReceiptFormat) \
            X(AutoBackup) X(MessageKind) X(LinkRole) X(BreakdownBy) X(Measure) X(ReportPeriod)
TL_STORED_ENUMS(TL_DECLARE_TEXTS)
#undef TL_DECLARE_TEXTS

template <class E>
concept StoredEnum = requires(E e) { textsOf(e); };

template <StoredEnum E>
QString nameOf(E value) {
    return textsOf(value)[size_t(value)].name;
}

QString translatedLabel(const EnumText& text);
template <StoredEnum E>
QString label(E value) {
    return translatedLabel(textsOf(value)[size_t(value)]);
}

/// The value stored under exactly this name, else the fallback.
template <StoredEnum E>
E enumOf(QStringView name, E fallback) {
    const auto texts = textsOf(fallback);
    for (size_t i = 0; i < texts.size(); ++i)
        if (name == texts[i].name) return E(i);
    return fallback;
}

template <StoredEnum E>
QList<E> valuesOf() {
    QList<E> values;
    for (size_t i = 0; i < textsOf(E{}).size(); ++i) values << E(i);
    return values;
}
