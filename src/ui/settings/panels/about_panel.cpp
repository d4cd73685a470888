#include <QUrl>

#include "messaging/updates.h"
#include "ui/settings/inputs.h"
#include "ui/settings/panels.h"
#include "ui/settings/panels/license_page.h"
#include "ui/shared/links.h"

namespace ui {
namespace {

QUrl supportMail() { return QUrl("mailto:" + supportAddress() + "?subject=Tinkerloft%20" + ownVersion()); }

class AboutPanel : public Screen {
protected:
    View build() override {
        return settingsCard(
            tr("About"),
            {
                programMark(44),
                Wrap{{
                    OutlinedButton{tr("Website"), [this] { openLink(this, QUrl(makerSite())); }, "public"},
                    OutlinedButton{tr("Contact support"), [this] { openLink(this, supportMail()); }, "mail"},
                    OutlinedButton{tr("Third-party licences"), [this] { return pushPage<LicensePage>(this); }, "gavel"},
                }},
            });
    }
};

}  // namespace

View aboutPanel() { return part<AboutPanel>(); }

}  // namespace ui
