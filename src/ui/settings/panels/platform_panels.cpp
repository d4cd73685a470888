#include "diagnostics/diagnostics_engine.h"
#include "ui/settings/inputs.h"
#include "ui/settings/panels.h"

namespace ui {
namespace {

struct Platform {
    const char* name;
    const char* description;
};
constexpr Platform platforms[] = {
    {"Windows", TL_TEXT("Deep scan via PowerShell (drives, battery wear, security, updates, drivers). Admin rights add "
                        "BitLocker status.")},
    {"Linux", TL_TEXT("Scan of memory, drives, battery and updates.")},
    {"Android", TL_TEXT("Read over USB: battery, storage, RAM, security patch, bootloader and root indicators.")},
    {"iOS / iPadOS", TL_TEXT("Read over USB: battery, storage, activation and sales type.")},
    {TL_TEXT("Any device"),
     TL_TEXT("Manual checklist per device type, screen and touch tests, repair templates, PDF reports.")},
};

}  // namespace

View aiPrivacyPanel() {
    return Panel{
        dim(::tr("A question sends your open jobs and unpaid invoices to Anthropic, with customer names, devices, "
                 "technician names and your shop's figures. Reading a receipt sends the receipt."))};
}

View platformsPanel() {
    return settingsCard(
        ::tr("Platform capabilities"),
        {
            Text{::tr("This copy is running on {platform}.", {{"platform", DiagnosticsEngine::platform()}}), type::label},
            each(platforms,
                 [](const Platform& platform) {
                     return Row{{Text{::tr(platform.name), type::body.semibold()}.width(qRound(100 * textScale())),
                                 dim(::tr(platform.description)).expand()},
                                12,
                                Cross::Start};
                 }),
        });
}

}  // namespace ui
