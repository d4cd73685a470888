#include "ui/settings/panels/license_page.h"

#include <QFile>

#include "messaging/updates.h"

namespace ui {
namespace {

/// Debian's files write an empty line as a dot.
QString readText(const QString& name) {
    QFile file(":/" + name);
    if (!file.open(QIODevice::ReadOnly)) qFatal("%s is missing in the program", qUtf8Printable(name));
    static const QRegularExpression dot("^ \\.$", QRegularExpression::MultilineOption);
    return QString::fromUtf8(file.readAll()).remove(dot);
}

class LicenseText : public Screen {
public:
    explicit LicenseText(const ThirdPartyLicense* license) : m_license(*license) {}

protected:
    View build() override {
        return PageFrame{.title = m_license.name, .body = lazyRows(m_paragraphs, [](const QString& paragraph) {
                                                      return selectable(paragraph, type::small);
                                                  })};
    }

private:
    const ThirdPartyLicense& m_license;
    const QStringList m_paragraphs = m_license.text().split("\n\n", Qt::SkipEmptyParts);
};

}  // namespace

QString ThirdPartyLicense::text() const {
    QStringList texts;
    for (const QString& file : files) texts << readText(file);
    return texts.join("\n\n");
}

const std::vector<ThirdPartyLicense>& thirdPartyLicenses() {
    static const QString apache = "licenses/Apache-2.0", lgpl = "licenses/LGPL-3", gpl = "licenses/GPL-3";
    static const std::vector<ThirdPartyLicense> licenses{
        {"Android Debug Bridge", "Apache License 2.0", {apache, "licenses/adb"}},
        {"Boost.JSON", "Boost Software License 1.0", {"assets/licenses/BSL-1.0.txt"}},
        {"curl", "curl License", {"licenses/libcurl4"}},
        {"HIDAPI", "BSD 3-Clause License", {"licenses/libhidapi-hidraw0"}},
        {"Inter", "SIL Open Font License 1.1", {"licenses/fonts-inter"}},
        {"libimobiledevice, libplist, libusbmuxd",
         "GNU Lesser General Public License 2.1",
         {"licenses/LGPL-2.1", "licenses/libimobiledevice6", "licenses/libplist3", "licenses/libusbmuxd6"}},
        {"libzip", "BSD 3-Clause License", {"licenses/libzip4"}},
        {"Material Icons", "Apache License 2.0", {apache, "licenses/fonts-material-design-icons-iconfont"}},
        {"OpenSSL", "Apache License 2.0", {apache, "licenses/libssl3"}},
        {"QCoro", "MIT License", {"licenses/libqcoro6core0"}},
        {"qpdf", "Apache License 2.0", {apache, "licenses/libqpdf29"}},
        {"Qt", "GNU Lesser General Public License 3", {lgpl, gpl, "licenses/libqt6core6", "licenses/libqt6svg6"}},
        {"zlib", "zlib License", {"licenses/zlib1g"}},
        {"ZXing-C++", "Apache License 2.0", {apache, "licenses/libzxing2"}},
    };
    return licenses;
}

View programMark(int size) {
    return Row{{Image{.file = ":/assets/brand/mark.png"}.width(size).height(size),
                Column{{Text{"Tinkerloft Technician Console", type::label.bold()},
                        dim(::tr("Version {version}", {{"version", ownVersion()}}))},
                       2}
                    .expand()},
               12};
}

View LicensePage::build() {
    const auto row = [this](const ThirdPartyLicense& license) {
        return ListTile{.title = license.name,
                        .subtitle = license.terms,
                        .trailing = Icon{"chevron_right", 22, color::dim},
                        .onClick = [this, &license] { return pushPage<LicenseText>(this, &license); }};
    };
    return PageFrame{.title = tr("Third-party licences"),
                     .body = Column{{programMark(56).pad(12), Column{each(thirdPartyLicenses(), row), 0}}, 12}};
}

}  // namespace ui
