#include "ui/shared/logo_picker.h"

#include <QBuffer>
#include <QFile>
#include <QImageReader>

#include "ui/shared/common.h"
#include "ui/shared/files.h"
#include "ui/shared/paper_card.h"

namespace ui {
namespace {

/// Width by height of a picture that can be read whole.
std::optional<double> aspectOf(const QByteArray& bytes) {
    QBuffer buffer(const_cast<QByteArray*>(&bytes));
    QImageReader reader(&buffer);
    reader.setAutoTransform(true);  // as the documents show it
    const QImage picture = reader.read();
    if (picture.isNull()) return {};
    return double(picture.width()) / picture.height();
}

}  // namespace

View LogoPicker::build() {
    const QString file = store().logo();
    const bool hasLogo = QFile::exists(file);
    const View logo = hasLogo ? Image{.file = file}.key(file) : Text{tr("No logo"), type::small, color::dimOnPaper};
    return Row{
        {
            paperCard(View(logo).align(Qt::AlignCenter), {8, 6, 8, 6}).width(132).height(64).align(Qt::AlignTop),
            Column{{
                       Text{tr("Logo on documents"), type::label},
                       dim(tr("Shown at the top of invoices, quotes, receipts and reports. PNG or JPG.")),
                       Wrap{{
                                OutlinedButton{hasLogo ? tr("Change logo") : tr("Choose logo"), [this] { choose(); }, "image"},
                                when(hasLogo,
                                     [&] {
                                         return TextButton{tr("Remove"), [this] { remove(); }};
                                     }),
                            }}
                           .pad(0, 6, 0, 0),
                       when(!m_error.isEmpty(),
                            [&] {
                                return Text{m_error, type::small, color::error};
                            }),
                   },
                   2}
                .expand(),
        },
        16};
}

Flow LogoPicker::choose() {
    QString error;
    try {
        error = co_await takeLogo();
    } catch (...) {
        error = tr("Could not save the logo: {error}", {{"error", friendlyError(std::current_exception())}});
    }
    m_error = error;
    rebuild();
}

Task<QString> LogoPicker::takeLogo() {
    const std::optional<PickedFile> file = co_await pickFile(this, {tr("Logo (PNG or JPG)"), {"png", "jpg", "jpeg"}});
    if (!file) co_return QString();
    const std::optional<double> aspect = aspectOf(file->bytes);
    if (!aspect) co_return tr("This image could not be read. Use a PNG or JPG file.");
    const bool png = file->name.endsWith(".png", Qt::CaseInsensitive);
    co_await store().setLogo(file->bytes, png ? "png" : "jpg", *aspect);
    co_return QString();
}

void LogoPicker::remove() { store().removeLogo(); }

}  // namespace ui
