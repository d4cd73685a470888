#pragma once
#include <QImage>
#include <QString>
#include <QStringList>
#include <ostream>

/// What a reader of the PDF finds, page by page, through the tools that other programs use too.
QStringList pagesOf(const QByteArray& pdf);
/// The whole text on one line, with single spaces.
QString textOf(const QByteArray& pdf);
/// The same as people read it, line after line across the page.
QString linesOf(const QByteArray& pdf);
/// One line "Key: value" of the document's properties.
QString propertyOf(const QByteArray& pdf, const QString& key);
QImage pictureOf(const QByteArray& pdf, int page = 0, int dpi = 100);
/// Saves a page among the pictures that the tests leave for people to look at.
void keepPicture(const QImage& image, const QString& name);
void keepPages(const QByteArray& pdf, const QString& name);
/// What a scanner reads from the only code in a picture.
QString scan(const QImage& image);
/// What it reads from all QR codes there.
QStringList scanQrCodes(const QImage& image);
/// Those of `parts` that the text lacks.
QStringList missingIn(const QString& text, const QStringList& parts);

/// Lets a failed check show texts as texts.
inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }
