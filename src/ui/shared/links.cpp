#include "ui/shared/links.h"

#include <QDesktopServices>

#include "ui/kit/kit.h"

namespace ui {

bool openLink(Caller from, const QUrl& url) {
    static const QStringList schemes{"http", "https", "mailto", "tel", "sms"};
    if (schemes.contains(url.scheme()) && QDesktopServices::openUrl(url)) return true;
    snack(from, ::tr("Could not open {url}", {{"url", url.toString()}}));
    return false;
}

}  // namespace ui
