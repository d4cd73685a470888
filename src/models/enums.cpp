#include "models/enums.h"

#include "l10n/l10n.h"

#define TL_ENUM(E, ...)                                  \
    std::span<const EnumText> textsOf(E) {               \
        static constexpr EnumText texts[] = __VA_ARGS__; \
        return texts;                                    \
    }

using L = QLatin1String;

TL_ENUM(JobStatus, {{L("intake"), TL_TEXT("Checked in")},
                    {L("diagnosing"), TL_TEXT("Diagnosis")},
                    {L("awaitingApproval"), TL_TEXT("Waiting for customer")},
                    {L("repairing"), TL_TEXT("In repair")},
                    {L("testing"), TL_TEXT("In repair")},
                    {L("ready"), TL_TEXT("Ready to collect")},
                    {L("collected"), TL_TEXT("Collected")},
                    {L("cancelled"), TL_TEXT("Cancelled")}})
TL_ENUM(UnlockKind, {{L("notAsked")}, {L("none")}, {L("code")}, {L("pattern")}})
TL_ENUM(PayState, {{L("none"), TL_TEXT("Not invoiced")},
                   {L("unpaid"), TL_TEXT("Unpaid")},
                   {L("partial"), TL_TEXT("Part paid")},
                   {L("paid"), TL_TEXT("Paid")},
                   {L("deposit"), TL_TEXT("Deposit")}})
TL_ENUM(CheckStatus, {{L("pass"), TL_TEXT("Pass")},
                      {L("warn"), TL_TEXT("Attention")},
                      {L("fail"), TL_TEXT("Fail")},
                      {L("notTested"), TL_TEXT("Not tested")},
                      {L("info"), TL_TEXT("Info")}})
TL_ENUM(ReadingKind, {{L("diode"), TL_TEXT("Diode")},
                      {L("voltage"), TL_TEXT("Voltage")},
                      {L("resistance"), TL_TEXT("Resistance")},
                      {L("capacitance"), TL_TEXT("Capacitance")},
                      {L("acVoltage"), TL_TEXT("AC voltage")}})
TL_ENUM(BoardSide, {{L("top")}, {L("bottom")}, {L("both")}})
TL_ENUM(Settlement, {{L("none")}, {L("refund")}, {L("credit")}})

TL_ENUM(CustomerKind, {{L("private"), TL_TEXT("Private")}, {L("business"), TL_TEXT("Business")}})
TL_ENUM(DeviceType, {{L("phone"), TL_TEXT("Phone")},
                     {L("tablet"), TL_TEXT("Tablet")},
                     {L("laptop"), TL_TEXT("Laptop")},
                     {L("desktop"), TL_TEXT("Desktop / all-in-one")},
                     {L("audio"), TL_TEXT("Amplifier / hi-fi")},
                     {L("turntable"), TL_TEXT("Turntable")},
                     {L("djGear"), TL_TEXT("DJ equipment")},
                     {L("console"), TL_TEXT("Games console")},
                     {L("wearable"), TL_TEXT("Wearable")},
                     {L("camera"), TL_TEXT("Camera / lens")},
                     {L("drone"), TL_TEXT("Drone")},
                     {L("scooter"), TL_TEXT("E-scooter / e-bike")},
                     {L("other"), TL_TEXT("Other")}})
TL_ENUM(DeviceOs, {{L("windows"), TL_TEXT("Windows")},
                   {L("macos"), TL_TEXT("macOS")},
                   {L("android"), TL_TEXT("Android")},
                   {L("ios"), TL_TEXT("iOS")},
                   {L("ipados"), TL_TEXT("iPadOS")},
                   {L("linux"), TL_TEXT("Linux")},
                   {L("chromeos"), TL_TEXT("ChromeOS")},
                   {L("other"), TL_TEXT("Other / firmware")},
                   {L("none"), TL_TEXT("None{#system}")}})

TL_ENUM(ItemKind, {{L("service"), TL_TEXT("Service")}, {L("part"), TL_TEXT("Part")}})
TL_ENUM(ExpenseCategory, {{L("stock"), TL_TEXT("Parts and stock")},
                          {L("tools"), TL_TEXT("Tools and equipment")},
                          {L("premises"), TL_TEXT("Rent and premises")},
                          {L("shipping"), TL_TEXT("Shipping and postage")},
                          {L("software"), TL_TEXT("Software and subscriptions")},
                          {L("marketing"), TL_TEXT("Marketing")},
                          {L("office"), TL_TEXT("Office and supplies")},
                          {L("vehicle"), TL_TEXT("Travel and vehicle")},
                          {L("other"), TL_TEXT("Other costs")}})
TL_ENUM(OrderStatus, {{L("draft"), TL_TEXT("Draft")},
                      {L("sent"), TL_TEXT("Sent")},
                      {L("partly"), TL_TEXT("Partly received")},
                      {L("received"), TL_TEXT("Received{#order}")},
                      {L("cancelled"), TL_TEXT("Cancelled{#order}")}})

TL_ENUM(Permission, {{L("reports"), TL_TEXT("See reports, purchases and margins")},
                     {L("prices"), TL_TEXT("Change prices and settings")},
                     {L("delete"), TL_TEXT("Delete customers, devices, jobs and payments")},
                     {L("refunds"), TL_TEXT("Refund sales and close the day")},
                     {L("counter"), TL_TEXT("Sell at the counter")},
                     {L("invoices"), TL_TEXT("Issue invoices")},
                     {L("discounts"), TL_TEXT("Give discounts below the price list")}})
TL_ENUM(TodayView, {{L("owner")}, {L("bench")}, {L("counter")}})
TL_ENUM(DateStyle, {{L("dmyDot")}, {L("dmySlash")}, {L("dmyDash")}, {L("mdySlash")}, {L("ymdDash")}})
TL_ENUM(NumberStyle, {{L("commaDot")}, {L("dotComma")}, {L("spaceComma")}, {L("apostropheDot")}})
TL_ENUM(LabelSize, {{L("brother62x29"), "62 × 29 mm (Brother DK-11209)"},
                    {L("dymo89x36"), "89 × 36 mm (Dymo 99012)"},
                    {L("small57x32"), "57 × 32 mm"},
                    {L("zebra4x2"), "4 × 2 in (102 × 51 mm)"}})
TL_ENUM(ReceiptFormat, {{L("roll80"), TL_TEXT("80 mm receipt printer")},
                        {L("roll58"), TL_TEXT("58 mm receipt printer")},
                        {L("a4"), TL_TEXT("A4 / Letter")}})
TL_ENUM(AutoBackup, {{L("off")}, {L("daily")}, {L("weekly")}})
TL_ENUM(MessageKind, {{L("received"), TL_TEXT("Device received")},
                      {L("quote"), TL_TEXT("Quote to approve")},
                      {L("ready"), TL_TEXT("Ready to collect")},
                      {L("reminder"), TL_TEXT("Payment reminder")},
                      {L("delay"), TL_TEXT("Repair delayed")},
                      {L("collect"), TL_TEXT("Collection reminder")},
                      {L("review"), TL_TEXT("Ask for a review")},
                      {L("custom"), TL_TEXT("Other message")}})
TL_ENUM(LinkRole, {{L("solo")}, {L("main")}, {L("member")}})

TL_ENUM(BreakdownBy, {{L("deviceType"), TL_TEXT("Device type")},
                      {L("technician"), TL_TEXT("Technician")},
                      {L("repair"), TL_TEXT("Repair")},
                      {L("customerKind"), TL_TEXT("Customer type")},
                      {L("customer"), TL_TEXT("Customer")},
                      {L("paymentMethod"), TL_TEXT("Payment method")},
                      {L("expenseCategory"), TL_TEXT("Expense category")},
                      {L("supplier"), TL_TEXT("Supplier")}})
TL_ENUM(Measure, {{L("total"), TL_TEXT("Total")}, {L("count"), TL_TEXT("Count")}, {L("average"), TL_TEXT("Average")}})
TL_ENUM(ReportPeriod, {{L("thisMonth"), TL_TEXT("This month")},
                       {L("lastMonth"), TL_TEXT("Last month")},
                       {L("thisQuarter"), TL_TEXT("This quarter")},
                       {L("lastQuarter"), TL_TEXT("Last quarter")},
                       {L("thisYear"), TL_TEXT("This year")},
                       {L("lastYear"), TL_TEXT("Last year")},
                       {L("custom"), TL_TEXT("Custom")}})

QString translatedLabel(const EnumText& text) { return tr(QString::fromUtf8(text.label)); }

int step(JobStatus status) {
    static constexpr int steps[] = {0, 1, 2, 3, 3, 4, 5, 5};
    return steps[size_t(status)];
}

bool isOpen(JobStatus status) { return status != JobStatus::collected && status != JobStatus::cancelled; }

bool isOpen(OrderStatus status) { return status != OrderStatus::received && status != OrderStatus::cancelled; }

QString unit(ReadingKind kind) {
    static const QString units[] = {"mV", "V", "Ω", "nF", "V"};
    return units[size_t(kind)];
}

QString example(DateStyle style) {
    static const QString examples[] = {"31.12.2026", "31/12/2026", "31-12-2026", "12/31/2026", "2026-12-31"};
    return examples[size_t(style)];
}

namespace {
struct NumberMarks {
    QString example, group, decimal;
};
const NumberMarks& marks(NumberStyle style) {
    static const NumberMarks all[] = {
        {"1,234.56", ",", "."}, {"1.234,56", ".", ","}, {"1 234,56", QChar(0xA0), ","}, {"1'234.56", "'", "."}};
    return all[size_t(style)];
}
}  // namespace

QString example(NumberStyle style) { return marks(style).example; }
QString groupSeparator(NumberStyle style) { return marks(style).group; }
QString decimalMark(NumberStyle style) { return marks(style).decimal; }

SizeMm sizeMm(LabelSize size) {
    static constexpr SizeMm sizes[] = {{62, 29}, {89, 36}, {57, 32}, {102, 51}};
    return sizes[size_t(size)];
}
