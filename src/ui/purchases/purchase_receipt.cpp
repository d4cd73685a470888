#include <QBuffer>
#include <QDesktopServices>
#include <QFileInfo>
#include <QUrl>

#include "ui/purchases/purchase_dialog.h"
#include "ui/shared/common.h"
#include "ui/shared/files.h"
#include "ui/shared/thumbnail.h"
#include "util/files.h"
#include "util/turn.h"
#include "util/worker.h"

namespace ui {
namespace {

constexpr int thumbnailSide = 74;

/// The kind of file that a receipt is kept as.
QString extensionOf(const QString& fileName) {
    const QString ending = QFileInfo(fileName).suffix().toLower();
    return QStringList{"pdf", "png", "webp", "heic"}.contains(ending) ? ending : QStringLiteral("jpg");
}

QString mimeTypeOf(const QString& extension) {
    return extension == "png" || extension == "webp" ? "image/" + extension : QStringLiteral("image/jpeg");
}

Task<> openReceipt(Caller from, QString mediaName) {
    const QString path = store().mediaFile(mediaName);
    try {
        if (!QFile::exists(path)) throw FileError(path, "File not found");
        if (!QDesktopServices::openUrl(QUrl::fromLocalFile(path))) co_await deliverFiles({path});  // no program shows it
    } catch (...) {
        snack(from, ::tr("Could not open the receipt: {error}", {{"error", friendlyError(std::current_exception())}}));
    }
}

}  // namespace

// ---- what is shown -----------------------------------------------------------------------------

QString PurchaseDialog::receiptKind() const {
    return m_receipt->file ? m_receipt->file->extension : QFileInfo(m_form.photo).suffix().toLower();
}

View PurchaseDialog::receiptRow() {
    const auto read = [&] {
        return OutlinedButton{m_reading ? tr("Reading…") : tr("Read with AI"), unlessReading([this] { this->read(); }),
                              "auto_awesome"};
    };
    const auto open = [this] {
        return TextButton{tr("Open"), [this] { return openReceipt(this, m_form.photo); }, "open_in_new"};
    };
    const auto remove = [&] { return TextButton{tr("Remove"), unlessReading([this] { dropReceipt(); })}; };
    return Row{{thumbnail(), Wrap{{OutlinedButton{hasReceipt() ? tr("Replace file") : tr("Attach receipt"),
                                                  unlessReading([this] { return attach(false); }), "attach_file"},
                                   when(hasReceipt() && aiEnabled(store().settings()), read),
                                   when(m_reading, [] { return ProgressRing{.size = 20}; }),
                                   when(!m_receipt->file && hasReceipt(), open), when(hasReceipt(), remove)}}
                                 .expand()},
               14};
}

View PurchaseDialog::thumbnail() {
    const QString kind = receiptKind();
    const char* icon = !hasReceipt()                       ? "receipt_long"
                       : kind == "pdf"                     ? "picture_as_pdf"
                       : m_receipt->file || kind == "heic" ? "image"
                                                           : "broken_image";
    const auto ground = [](QPainter& painter, QSizeF size) {
        drawSurface(painter, QRectF({}, size), 12, color::input, color::line);
    };
    const auto picture = [this] { return Image{.bytes = m_thumbnail, .fit = Fit::Cover, .radius = 12}; };
    return Stack{{Canvas{{thumbnailSide, thumbnailSide}, ground}, Icon{icon, 28, color::dim}.align(Qt::AlignCenter),
                  when(hasReceipt() && !m_thumbnail.isEmpty(), picture)}}
        .width(thumbnailSide)
        .height(thumbnailSide);
}

Flow PurchaseDialog::showThumbnail() {
    if (receiptKind() == "pdf") co_return;
    const QString path = store().mediaFile(m_form.photo);
    const QByteArray made = co_await onWorker([file = m_receipt->file, path]() -> QByteArray {
        QBuffer chosen;
        QFile stored(path);
        if (file) chosen.setData(file->bytes);
        QIODevice& picture = file ? static_cast<QIODevice&>(chosen) : stored;
        return picture.open(QIODevice::ReadOnly) ? thumbnailOf(picture, 3 * thumbnailSide) : QByteArray();
    });
    m_thumbnail = made;
    rebuild();
}

// ---- choosing and reading ------------------------------------------------------------------------

Task<> PurchaseDialog::attach(bool thenRead) {
    const Alive here(this);
    const QPointer<QWidget> window = this->window();
    const std::shared_ptr<Receipt> receipt = m_receipt;
    const Turn reading(receipt->coming);
    try {
        const std::optional<PickedFile> picked =
            co_await pickFile(this, {tr("Receipt (image or PDF)"), {"jpg", "jpeg", "png", "pdf", "heic", "webp"}});
        if (!picked) co_return;
        receipt->file = {picked->bytes, extensionOf(picked->name)};
        if (!here) co_return;
        m_thumbnail.clear();
        rebuild();
        showThumbnail();
        if (thenRead || (m_form.lines.isEmpty() && m_form.amount.isBlank())) read();
    } catch (...) {
        snack(window, tr("Could not add the receipt: {error}", {{"error", friendlyError(std::current_exception())}}));
    }
}

void PurchaseDialog::dropReceipt() {
    m_receipt->file.reset();
    m_form.photo.clear();
    m_thumbnail.clear();
    rebuild();
}

Flow PurchaseDialog::read() {
    const QString extension = receiptKind();
    if (m_reading || !hasReceipt() || !aiEnabled(store().settings())) co_return;
    if (extension == "heic") {
        m_readingNote = tr("HEIC photos cannot be read. Choose a JPEG or PDF, or enter it by hand.");
        co_return rebuild();
    }
    m_reading = true;
    m_readingNote.clear();
    rebuild();
    QString problem;
    try {
        const QByteArray bytes = m_receipt->file ? m_receipt->file->bytes : co_await readWhole(store().mediaFile(m_form.photo));
        const ReceiptScan scan = co_await readReceipt(store().settings(), bytes, mimeTypeOf(extension), extension == "pdf");
        m_form.apply(scan);
        if (m_form.isForeign() && m_form.rate.isBlank())
            problem = tr("Enter the exchange rate for {currency}.", {{"currency", m_form.currency()}});
    } catch (...) {
        problem = friendlyError(std::current_exception());
    }
    m_readingNote = problem;
    m_reading = false;
    rebuild();
}

}  // namespace ui
