#include "models/enums.h"

#include "l10n/l10n.h"

#define TL_TEXTS(E, ...)                                 \
    std::span<const EnumText> textsOf(E) {               \
        static constexpr EnumText texts[] = __VA_ARGS__; \
        return texts;                                    \
    }

using L = QLatin1String;

TL_TEXTS(JobStatus, {{L("intake"), "Checked in"},
                     {L("diagnosing"), "Diagnosis"},
                     {L("awaitingApproval"), "Waiting for customer"},
                     {L("repairing"), "In repair"},
                     {L("testing"), "In repair"},
                     {L("ready"), "Ready to collect"},
                     {L("collected"), "Collected"},
                     {L("cancelled"), "Cancelled"}})
TL_TEXTS(UnlockKind, {{L("notAsked")}, {L("none")}, {L("code")}, {L("pattern")}})
TL_TEXTS(PayState, {{L("none"), "Not invoiced"}, {L("unpaid"), "Unpaid"}, {L("partial"), "Part paid"}, {L("paid"), "Paid"}})
TL_TEXTS(
    CheckStatus,
    {{L("pass"), "Pass"}, {L("warn"), "Attention"}, {L("fail"), "Fail"}, {L("notTested"), "Not tested"}, {L("info"), "Info"}})
TL_TEXTS(ReadingKind, {{L("diode"), "Diode"},
                       {L("voltage"), "Voltage"},
                       {L("resistance"), "Resistance"},
                       {L("capacitance"), "Capacitance"},
                       {L("acVoltage"), "AC voltage"}})
TL_TEXTS(BoardSide, {{L("top")}, {L("bottom")}, {L("both")}})
TL_TEXTS(Settlement, {{L("none")}, {L("refund")}, {L("credit")}})

TL_TEXTS(CustomerKind, {{L("private"), "Private"}, {L("business"), "Business"}})
TL_TEXTS(DeviceType, {{L("phone"), "Phone"},
                      {L("tablet"), "Tablet"},
                      {L("laptop"), "Laptop"},
                      {L("desktop"), "Desktop / all-in-one"},
                      {L("audio"), "Amplifier / hi-fi"},
                      {L("turntable"), "Turntable"},
                      {L("djGear"), "DJ equipment"},
                      {L("console"), "Games console"},
                      {L("wearable"), "Wearable"},
                      {L("camera"), "Camera / lens"},
                      {L("drone"), "Drone"},
                      {L("scooter"), "E-scooter / e-bike"},
                      {L("other"), "Other"}})
TL_TEXTS(DeviceOs, {{L("windows"), "Windows"},
                    {L("macos"), "macOS"},
                    {L("android"), "Android"},
                    {L("ios"), "iOS"},
                    {L("ipados"), "iPadOS"},
                    {L("linux"), "Linux"},
                    {L("chromeos"), "ChromeOS"},
                    {L("other"), "Other / firmware"},
                    {L("none"), "None"}})

TL_TEXTS(ItemKind, {{L("service"), "Service"}, {L("part"), "Part"}})
TL_TEXTS(ExpenseCategory, {{L("stock"), "Parts and stock"},
                           {L("tools"), "Tools and equipment"},
                           {L("premises"), "Rent and premises"},
                           {L("shipping"), "Shipping and postage"},
                           {L("software"), "Software and subscriptions"},
                           {L("marketing"), "Marketing"},
                           {L("office"), "Office and supplies"},
                           {L("vehicle"), "Travel and vehicle"},
                           {L("other"), "Other costs"}})
TL_TEXTS(OrderStatus, {{L("draft"), "Draft"},
                       {L("sent"), "Sent"},
                       {L("partly"), "Partly received"},
                       {L("received"), "Received"},
                       {L("cancelled"), "Cancelled"}})

TL_TEXTS(Permission, {{L("reports"), "See reports, purchases and margins"},
                      {L("prices"), "Change prices and settings"},
                      {L("delete"), "Delete customers, devices, jobs and payments"},
                      {L("refunds"), "Refund sales and close the day"},
                      {L("counter"), "Sell at the counter"},
                      {L("invoices"), "Issue invoices"},
                      {L("discounts"), "Give discounts below the price list"}})
TL_TEXTS(TodayView, {{L("owner")}, {L("bench")}, {L("counter")}})
TL_TEXTS(DateStyle, {{L("dmyDot")}, {L("dmySlash")}, {L("dmyDash")}, {L("mdySlash")}, {L("ymdDash")}})
TL_TEXTS(NumberStyle, {{L("commaDot")}, {L("dotComma")}, {L("spaceComma")}, {L("apostropheDot")}})
TL_TEXTS(LabelSize, {{L("brother62x29"), "62 × 29 mm (Brother DK-11209)"},
                     {L("dymo89x36"), "89 × 36 mm (Dymo 99012)"},
                     {L("small57x32"), "57 × 32 mm"},
                     {L("zebra4x2"), "4 × 2 in (102 × 51 mm)"}})
TL_TEXTS(ReceiptFormat,
         {{L("roll80"), "80 mm receipt printer"}, {L("roll58"), "58 mm receipt printer"}, {L("a4"), "A4 / Letter"}})
TL_TEXTS(AutoBackup, {{L("off")}, {L("daily")}, {L("weekly")}})
TL_TEXTS(MessageKind, {{L("received"), "Device received"},
                       {L("quote"), "Quote to approve"},
                       {L("ready"), "Ready to collect"},
                       {L("reminder"), "Payment reminder"},
                       {L("delay"), "Repair delayed"},
                       {L("collect"), "Collection reminder"},
                       {L("review"), "Ask for a review"},
                       {L("custom"), "Other message"}})
TL_TEXTS(LinkRole, {{L("solo")}, {L("main")}, {L("member")}})

TL_TEXTS(BreakdownBy, {{L("deviceType"), "Device type"},
                       {L("technician"), "Technician"},
                       {L("repair"), "Repair"},
                       {L("customerKind"), "Customer type"},
                       {L("customer"), "Customer"},
                       {L("paymentMethod"), "Payment method"},
                       {L("expenseCategory"), "Expense category"},
                       {L("supplier"), "Supplier"}})
TL_TEXTS(Measure, {{L("total"), "Total"}, {L("count"), "Count"}, {L("average"), "Average"}})
TL_TEXTS(ReportPeriod, {{L("thisMonth"), "This month"},
                        {L("lastMonth"), "Last month"},
                        {L("thisQuarter"), "This quarter"},
                        {L("lastQuarter"), "Last quarter"},
                        {L("thisYear"), "This year"},
                        {L("lastYear"), "Last year"},
                        {L("custom"), "Custom"}})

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
