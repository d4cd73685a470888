#include "models/format.h"
#include "ui/job/job_actions.h"
#include "ui/kit/into.h"
#include "ui/shared/common.h"
#include "ui/shared/record_form.h"

namespace ui {
namespace {

class CalloutDialog : public ShopScreen {
public:
    explicit CalloutDialog(QString jobId) : m_jobId(std::move(jobId)) {
        connect(&m_distance, &TextValue::changed, this, &Screen::rebuild);
    }

protected:
    View build() override;

private:
    static const AppSettings& settings() { return store().settings(); }
    double distance() const { return qMax(0.0, parseNum(m_distance.text())); }
    /// As the job counts tax.
    double priced(double price) const {
        const Job* job = store().job(m_jobId);
        return job ? store().priceForJob(*job, price) : price;
    }
    double total() const { return (m_fee ? priced(settings().calloutFee) : 0) + distance() * priced(settings().mileageRate); }
    void add();

    const QString m_jobId;
    bool m_fee = settings().calloutFee > 0;
    TextValue m_distance;
};

View CalloutDialog::build() {
    const QString title = tr("Call-out and travel");
    const View cancel = TextButton{tr("Cancel"), [this] { close(); }};
    const bool hasFee = settings().calloutFee > 0, hasRate = settings().mileageRate > 0;
    if (!hasFee && !hasRate)
        return DialogFrame{title, Text{tr("Set your call-out fee and travel rate in Settings › Repairs first.")}, {cancel}, 420};

    const QString unit = settings().miles ? tr("mi") : tr("km");
    const auto feeBox = [this] {
        return CheckBox{tr("Call-out fee ({amount})", {{"amount", fmtMoney(priced(settings().calloutFee))}}), m_fee,
                        into(this, m_fee)};
    };
    const auto distanceField = [&] {
        return Field{.value = &m_distance,
                     .label = tr("Distance there and back ({unit})", {{"unit", unit}}),
                     .input = Input::Number,
                     .help = tr("{rate} per {unit}", {{"rate", fmtMoney(priced(settings().mileageRate))}, {"unit", unit}}),
                     .autofocus = true};
    };
    return DialogFrame{
        title,
        Column{{when(hasFee, feeBox), when(hasRate, distanceField),
                Text{tr("Adds {amount} as labour lines.", {{"amount", fmtMoney(total())}}), type::body, color::dim}},
               12},
        {cancel, Button{tr("Add"), total() > 0 ? Action([this] { add(); }) : Action()}},
        420};
}

void CalloutDialog::add() {
    if (total() <= 0) return;
    const Job* job = store().job(m_jobId);
    const QString refusal = job ? frozenLinesText(*job) : tr("This job was deleted.");
    if (!refusal.isEmpty()) return snack(this, refusal);
    store().addCallout(m_jobId, m_fee, distance());
    close();
}

}  // namespace

Task<> showCalloutDialog(Caller from, QString jobId) { co_await showDialog<CalloutDialog>(from, jobId); }

}  // namespace ui
