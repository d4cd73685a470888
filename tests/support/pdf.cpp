#include "support/pdf.h"

#include <ZXing/ReadBarcode.h>
#include <gtest/gtest.h>

#include <QProcess>
#include <QTemporaryDir>

namespace {

QByteArray run(const QString& tool, const QStringList& options, const QByteArray& pdf, const QStringList& afterFile = {}) {
    const QTemporaryDir dir;
    QFile file(dir.filePath("document.pdf"));
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(pdf);
    file.close();
    QProcess process;
    process.start(tool, options + QStringList{file.fileName()} + afterFile);
    EXPECT_TRUE(process.waitForFinished()) << qPrintable(tool);
    EXPECT_EQ(process.exitCode(), 0) << process.readAllStandardError().toStdString();
    return process.readAllStandardOutput();
}

ZXing::ImageView viewOf(const QImage& grey) {
    return {grey.constBits(), grey.width(), grey.height(), ZXing::ImageFormat::Lum, int(grey.bytesPerLine())};
}

}  // namespace

QStringList pagesOf(const QByteArray& pdf) {
    QStringList pages = QString::fromUtf8(run("pdftotext", {"-layout"}, pdf, {"-"})).split('\f');
    pages.removeLast();
    return pages;
}

QString textOf(const QByteArray& pdf) { return QString::fromUtf8(run("pdftotext", {}, pdf, {"-"})).simplified(); }

QString linesOf(const QByteArray& pdf) { return pagesOf(pdf).join(' ').simplified(); }

QString propertyOf(const QByteArray& pdf, const QString& key) {
    for (const QString& line : QString::fromUtf8(run("pdfinfo", {}, pdf)).split('\n'))
        if (line.startsWith(key + ':')) return line.mid(key.size() + 1).trimmed();
    return {};
}

QImage pictureOf(const QByteArray& pdf, int page, int dpi) {
    const QString number = QString::number(page + 1);
    return QImage::fromData(run("pdftoppm", {"-png", "-r", QString::number(dpi), "-f", number, "-l", number}, pdf));
}

void keepPicture(const QImage& image, const QString& name) {
    EXPECT_TRUE(image.save(QString(TEST_OUTPUT) + '/' + name + ".png"));
}

void keepPages(const QByteArray& pdf, const QString& name) {
    for (int page = 0; page < propertyOf(pdf, "Pages").toInt(); ++page)
        keepPicture(pictureOf(pdf, page), name + '-' + QString::number(page + 1));
}

QString scan(const QImage& image) {
    const QImage grey = image.convertToFormat(QImage::Format_Grayscale8);
    return QString::fromStdWString(ZXing::ReadBarcode(viewOf(grey)).text());
}

QStringList scanQrCodes(const QImage& image) {
    const QImage grey = image.convertToFormat(QImage::Format_Grayscale8);
    QStringList texts;
    for (const ZXing::Result& code :
         ZXing::ReadBarcodes(viewOf(grey), ZXing::DecodeHints().setFormats(ZXing::BarcodeFormat::QRCode)))
        texts << QString::fromStdWString(code.text());
    return texts;
}

QStringList missingIn(const QString& text, const QStringList& parts) {
    QStringList missing;
    for (const QString& part : parts)
        if (!text.contains(part)) missing << part;
    return missing;
}
