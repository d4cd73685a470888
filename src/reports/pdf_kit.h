#pragma once
#include <functional>

#include "models/settings.h"
#include "reports/page/document.h"

class AppStore;

/// What a document needs of the shop that hands it out.
struct DocumentShop {
    AppSettings settings;
    std::function<QString(const QString& name)> mediaFile;  ///< where a picture of the records lies

    static DocumentShop of(const AppStore& store);
    DocumentShop asOf(DateTime at) const { return {settings.asOf(at), mediaFile}; }
};

/// The shared look of all documents. A picture that is missing or cannot be read is left out.
namespace PdfKit {

/// True while the shop has no name of its own.
bool isTinkerloft(const AppSettings& settings);

/// The logo fine enough for a frame of the largest size that documents use; null: none.
QImage shopLogo(const DocumentShop& shop);
/// The dark band at the head of a page: the shop on the left, the document on the right.
page::Block header(const DocumentShop& shop, const QString& title, const QString& kind);
/// The shop's details and "Page x of y".
page::Block footer(const AppSettings& settings, page::PageNumber number);
page::Block madeWith(double size = 6.5);
/// Asks for a review, with a code to scan; nothing when the shop has no valid link.
page::Block reviewInvite(const AppSettings& settings);

/// A document of A4 pages with the kit's header and footer.
page::Document a4Document(const DocumentShop& shop, const QString& documentTitle, const QString& title, const QString& kind,
                          const page::Block& body);

}  // namespace PdfKit
