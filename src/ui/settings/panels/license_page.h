#pragma once
#include "ui/kit/kit.h"

namespace ui {

/// Something made by others that the program ships, and the terms on which it may.
struct ThirdPartyLicense {
    QString name;
    QString terms;      ///< in short
    QStringList files;  ///< of the program's resources, which hold the full text

    QString text() const;
};
const std::vector<ThirdPartyLicense>& thirdPartyLicenses();

/// The program's mark beside its name and version.
View programMark(int size);

/// The components by name; each opens its full text.
class LicensePage : public Screen {
protected:
    View build() override;
};

}  // namespace ui
