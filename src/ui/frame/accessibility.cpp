#include "ui/frame/accessibility.h"

#include "ui/kit/contrast.h"
#include "ui/kit/theme.h"

#ifdef Q_OS_WIN
#include <windows.h>

#include <QSettings>
#else
#include <QGuiApplication>
#include <QtDBus/QDBusArgument>
#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusPendingCallWatcher>
#endif

namespace ui {
namespace {

constexpr double largeText = 1.15, largest = 1.5;  // pages have room for this much
double systemScale = 1;
bool shopWantsLarge = false;

void showTextScale() { setTextScale(qBound(1.0, systemScale * (shopWantsLarge ? largeText : 1), largest)); }

void show(double scale, bool moves, bool highContrast) {
    systemScale = scale;
    showTextScale();
    setAnimated(moves);
    setHighContrast(highContrast);
}

}  // namespace

void setLargeText(bool on) {
    shopWantsLarge = on;
    showTextScale();
}

#ifdef Q_OS_WIN

void followAccessibility() {
    const QSettings texts(R"(HKEY_CURRENT_USER\Software\Microsoft\Accessibility)", QSettings::NativeFormat);
    BOOL moves = TRUE;
    SystemParametersInfoW(SPI_GETCLIENTAREAANIMATION, 0, &moves, 0);
    HIGHCONTRASTW contrast{};
    contrast.cbSize = sizeof contrast;
    SystemParametersInfoW(SPI_GETHIGHCONTRAST, sizeof contrast, &contrast, 0);
    show(texts.value("TextScaleFactor", 100).toInt() / 100.0, moves, contrast.dwFlags & HCF_HIGHCONTRASTON);
}

#else

namespace {
using Settings = QMap<QString, QVariantMap>;  // by group
}

/// Desktops answer through their portal. Without one all stays as it is.
void followAccessibility() {
    QDBusMessage question = QDBusMessage::createMethodCall("org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop",
                                                           "org.freedesktop.portal.Settings", "ReadAll");
    const QString look = "org.gnome.desktop.interface", needs = "org.gnome.desktop.a11y.interface";
    question << QStringList{look, needs};
    auto* answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(question), qApp);
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer, [=] {
        answer->deleteLater();
        if (answer->isError()) return;
        const auto groups = qdbus_cast<Settings>(answer->reply().arguments().constFirst());
        // Under X11 the desktop scales whole windows with its text.
        const bool scales = QGuiApplication::platformName().startsWith("wayland");
        show(scales ? groups[look].value("text-scaling-factor", 1.0).toDouble() : 1.0,
             groups[look].value("enable-animations", true).toBool(), groups[needs].value("high-contrast", false).toBool());
    });
}

#endif

}  // namespace ui
