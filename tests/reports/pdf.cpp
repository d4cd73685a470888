#include "pdf.h"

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

}  // namespace

QStringList pagesOf(const QByteArray& pdf) {
    QStringList pages = QString::fromUtf8(run("pdftotext", {"-layout"}, pdf, {"-"})).split('\f');
    pages.removeLast();
    return pages;
}

QString textOf(const QByteArray& pdf) { return QString::fromUtf8(run("pdftotext", {}, pdf, {"-"})).simplified(); }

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

QString scan(const QImage& image) {
    const QImage grey = image.convertToFormat(QImage::Format_Grayscale8);
    const ZXing::ImageView view(grey.constBits(), grey.width(), grey.height(), ZXing::ImageFormat::Lum, int(grey.bytesPerLine()));
    return QString::fromStdWString(ZXing::ReadBarcode(view).text());
}
