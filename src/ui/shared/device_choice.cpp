#include "ui/shared/device_choice.h"

#include "models/format.h"
#include "ui/shared/customers_and_devices.h"
#include "ui/shared/shop.h"
#include "util/joined.h"

namespace ui {
namespace {

class DeviceChoice : public ScreenWith<QString> {
public:
    DeviceChoice(QString title, QStringList ids, QString another)
        : m_title(std::move(title)), m_ids(std::move(ids)), m_another(std::move(another)) {
        focusIn("another");  // an Enter by habit takes nobody's device
    }

protected:
    View build() override {
        const auto row = [this](const QString& id) {
            const Device* device = store().device(id);
            if (!device) return View();
            const Customer* owner = store().customer(device->customerId);
            const QList<const Job*> jobs = store().jobsOfDevice(id);
            const DateTime lastHere = jobs.isEmpty() ? device->createdAt : jobs.first()->createdAt;
            const QString visit = tr("Last here {date}", {{"date", fmtDate(lastHere)}});
            return View(ListTile{.title = joined({owner ? owner->name : QString(), device->title()}),
                                 .subtitle = joined({device->serial, visit}),
                                 .leading = Icon{iconOf(device->type), 22, color::dim},
                                 .onClick = [this, id] { finish(id); }}
                            .key(id));
        };
        return DialogFrame{m_title,
                           Column{each(m_ids, row), 2},
                           {TextButton{tr("Cancel"), [this] { close(); }},
                            OutlinedButton{m_another, [this] { finish({}); }}.key("another")},
                           440};
    }

private:
    const QString m_title;
    const QStringList m_ids;
    const QString m_another;
};

}  // namespace

Task<std::optional<QString>> chooseDevice(Caller from, QString title, QStringList ids, QString another) {
    co_return co_await showDialog<DeviceChoice>(from, title, ids, another);
}

}  // namespace ui
