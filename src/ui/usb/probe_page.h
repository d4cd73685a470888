#pragma once
#include <map>

#include "ui/kit/kit.h"
#include "usb/phone_probe.h"

namespace ui {

/// Asks a phone for everything that helps to support its model, and saves it for the program's maker.
/// Leaving the page stops the questions.
class ProbePage : public Screen {
public:
    explicit ProbePage(UsbDevice device) : m_device(std::move(device)), m_commands(probeCommandsFor(m_device)) {}
    ~ProbePage() override { m_cancel->cancel(); }

protected:
    View build() override;

private:
    View buttons();
    View command(int index) const;
    Flow start();
    Task<> save();

    const UsbDevice m_device;
    const QList<ProbeCommand> m_commands;
    const std::shared_ptr<ProbeCancel> m_cancel = std::make_shared<ProbeCancel>();
    std::map<int, ProbeOutcome> m_outcomes;
    std::optional<int> m_current;  ///< the command that runs
    bool m_running = false;
    std::optional<ProbeResult> m_result;
    QString m_savedPath;
};

}  // namespace ui
