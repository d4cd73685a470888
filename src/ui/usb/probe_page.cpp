#include "ui/usb/probe_page.h"

#include "messaging/updates.h"
#include "reports/report_service.h"
#include "ui/shared/common.h"
#include "ui/shared/files.h"
#include "util/worker.h"

namespace ui {

View ProbePage::build() {
    const auto answered = [&] {
        const auto isAnswer = [](const auto& entry) {
            return entry.second == ProbeOutcome::ok || entry.second == ProbeOutcome::stopped;
        };
        return dim(tr("{done} of {total} commands answered. The ones without an answer are noted in the file.",
                      {{"done", int(std::ranges::count_if(m_outcomes, isAnswer))}, {"total", m_commands.size()}}));
    };
    Views commands;
    for (int i = 0; i < m_commands.size(); ++i) commands.push_back(command(i));
    return PageFrame{
        .title = tr("Probe this phone"),
        .body = Column{
            {dim(tr("Reads the diagnostic information the phone gives about itself and saves it as one zip file. Send the file "
                    "to {email}, "
                    "so this model can be supported better. Serial numbers, IMEI, network addresses, Wi-Fi network names, e-mail "
                    "addresses, "
                    "phone numbers, account names and the name of the phone are replaced by X before the file is saved.",
                    {{"email", supportAddress()}})),
             dim(tr("Nothing on the phone is changed, and no photos, messages or app data are read. The log part of the file may "
                    "still "
                    "contain the names of apps on the phone and other text they wrote to the log.")),
             Text{m_device.name + " · " + m_device.os, type::label}, buttons(),
             when(m_result && m_savedPath.isEmpty(), [&] { return dim(tr("Save the file first.")); }),
             when(m_result.has_value(), answered),
             when(!m_savedPath.isEmpty(),
                  [&] {
                      return selectable(tr("Saved to {path}", {{"path", QDir::toNativeSeparators(m_savedPath)}}), type::small);
                  }),
             Column{commands, 0}},
            12}};
}

View ProbePage::buttons() {
    const Action run = [this] { start(); };
    if (!m_result) return Wrap{{Button{m_running ? tr("Reading…") : tr("Start{#button}"), m_running ? Action() : run}}};
    const Action show = [this] { return deliverFiles({m_savedPath}); };
    return Wrap{{Button{tr("Save the file"), [this] { return save(); }, "save"},
                 OutlinedButton{tr("Show"), m_savedPath.isEmpty() ? Action() : show, "folder"}, TextButton{tr("Run again"), run}},
                10};
}

View ProbePage::command(int index) const {
    struct Look {
        const char* icon;
        QColor color;
        QString text;
    };
    const ProbeCommand& asked = m_commands[index];
    const auto look = [&]() -> Look {
        const auto outcome = m_outcomes.find(index);
        if (outcome == m_outcomes.end())
            return {"radio_button_unchecked", color::dim,
                    m_current == index ? tr("Reading…")
                    : m_running        ? tr("Waiting")
                                       : QString()};
        switch (outcome->second) {
            case ProbeOutcome::ok:
                return {"check_circle", color::good, tr("Done")};
            case ProbeOutcome::stopped:
                return {"check_circle", color::good, tr("Done, stopped after {n} seconds", {{"n", asked.timeoutSeconds}})};
            case ProbeOutcome::failed:
                return {"remove_circle_outline", color::dim, tr("No answer")};
            case ProbeOutcome::missing:
                break;
        }
        return {"error_outline", color::warn, tr("Tool not found")};
    }();
    const View icon = m_current == index ? View(ProgressRing{.size = 18}) : View(Icon{look.icon, 18, look.color});
    return Column{
        {Divider{0}, Row{{icon, oneLine(asked.fileName.chopped(4), type::small).expand(), dim(look.text)}, 10}.pad(0, 7, 0, 7)},
        0}
        .key(asked.fileName);
}

Flow ProbePage::start() {
    if (std::exchange(m_running, true)) co_return;
    const Alive here(this);
    m_result.reset();
    m_savedPath.clear();
    m_outcomes.clear();
    rebuild();
    const auto onStep = [this, here](int index, std::optional<ProbeOutcome> outcome) {
        if (!here) return;
        m_current = outcome ? std::nullopt : std::optional(index);
        if (outcome) m_outcomes[index] = *outcome;
        rebuild();
    };
    try {
        const ProbeResult result = co_await runProbe(m_device, m_cancel, onStep);
        m_result = result;
    } catch (...) {
        snack(this, friendlyError(std::current_exception()));
    }
    m_running = false;
    m_current.reset();
    rebuild();
}

Task<> ProbePage::save() {
    const Alive here(this);
    const Caller page(this);
    try {
        const QString path =
            co_await onWorker([result = *m_result, folder = ReportService::exportsDir()] { return result.writeZip(folder); });
        if (here) m_savedPath = path, rebuild();
        snack(page, tr("Saved to {path}", {{"path", QDir::toNativeSeparators(path)}}));
    } catch (...) {
        snack(page, tr("Save failed: {error}", {{"error", friendlyError(std::current_exception())}}));
    }
}

}  // namespace ui
