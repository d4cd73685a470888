#include "ui/boards/boards.h"
#include "ui/boards/lens_canvas.h"

#ifdef TL_PDF
#include <QBuffer>
#include <QClipboard>
#include <QGuiApplication>
#include <QPainter>
#include <QPdfDocument>
#include <QPdfLink>
#include <QPdfSearchModel>
#include <QPdfSelection>

#include "boardview/board_names.h"
#include "ui/boards/pdf_turns.h"
#else
#include <QCryptographicHash>
#include <QDesktopServices>
#include <QDir>
#include <QStandardPaths>

#include "util/files.h"
#endif

namespace ui {

#ifdef TL_PDF
struct OpenedPdf {
    explicit OpenedPdf(const QByteArray& bytes) {
        source.setData(bytes);
        source.open(QIODevice::ReadOnly);
        document.load(&source);
        look.mirror();  // the y of a page points downwards
        turnTo(0);
    }
    bool isLocked() const { return document.error() == QPdfDocument::Error::IncorrectPassword; }
    void unlock(const QString& password) {
        document.setPassword(password);
        source.seek(0);
        document.load(&source);
        m_turns.reset();
    }
    void turnTo(int to) {
        page = to;
        look.bounds = QRectF(QPointF(), document.pagePointSize(page));
        if (!look.view().isEmpty()) look.fit();
    }
    /// From where Qt says that a text on this page stands to where it is seen.
    QTransform turn() const {
        if (!m_turns) m_turns = pdfTurns(source.data(), document.password().toUtf8());
        return m_turns->value(page);
    }
    QBuffer source;
    QPdfDocument document;
    Look look;
    int page = 0;

private:
    mutable std::optional<QList<QTransform>> m_turns;  ///< read when a text is first looked for
};

namespace {

struct PdfSheet {
    std::shared_ptr<OpenedPdf> pdf;
    int page = 0;
    QRectF bounds;
    QList<QPolygonF> found, marked;  // words that were searched for, and selected text
};

/// Only what can be seen is drawn, so that one can go as near as one likes.
QImage paintSheet(const PdfSheet& sheet, const BoardLens& lens, QSize size, double ratio) {
    QImage image(size * ratio, QImage::Format_RGB32);
    image.setDevicePixelRatio(ratio);
    image.fill(Qt::black);
    const QTransform way = lens.toView(size);
    const QRectF shown = way.mapRect(sheet.bounds);
    const QRect part = shown.toAlignedRect().intersected(QRect(QPoint(), size));
    if (part.isEmpty()) return image;

    const QSize drawnSize = (QSizeF(part.size()) * ratio).toSize();
    const QPoint from = ((part.topLeft() - shown.topLeft()) * ratio).toPoint();
    QPdfDocumentRenderOptions options;
    options.setScaledSize((shown.size() * ratio).toSize());
    // Qt takes right() and bottom() for its edges, which are a pixel short of them, and stretches the whole page by that.
    options.setScaledClipRect(QRect(from, drawnSize + QSize(1, 1)));
    const QImage drawn = sheet.pdf->document.render(sheet.page, drawnSize, options);

    QPainter painter(&image);
    painter.fillRect(part, Qt::white);
    painter.drawImage(QRectF(part), drawn);
    painter.setPen(Qt::NoPen);
    painter.setCompositionMode(QPainter::CompositionMode_Multiply);
    painter.setTransform(way, true);
    painter.setBrush(argb(0xFFFFE27A));
    for (const QPolygonF& area : sheet.found) painter.drawPolygon(area);
    painter.setBrush(argb(0xFFA9C7FF));
    for (const QPolygonF& area : sheet.marked) painter.drawPolygon(area);
    return image;
}

/// A drawing of one or many pages, to be read with the board beside it or alone.
class SchematicView : public Screen {
public:
    SchematicView(std::shared_ptr<OpenedPdf> pdf, const Board& board) : m_pdf(std::move(pdf)), m_names(board) {
        m_search.setDocument(&m_pdf->document);
        m_searching.callOnTimeout([this] { searchOn(); });
        shortcut(QKeySequence("PgDown"), [this] { turnTo(m_page + 1); });
        shortcut(QKeySequence("PgUp"), [this] { turnTo(m_page - 1); });
        shortcut(QKeySequence("Ctrl+F"), [this] { m_wanted.focusAll(); });
        shortcut(QKeySequence::Copy, [this] { copy(); });
        connect(&m_wanted, &TextValue::changed, this, [this](const QString& text) {
            m_hit = -1;
            m_searched = 0;
            for (QList<QPdfLink>& hits : m_hits) hits.clear();
            m_search.setSearchString(text.simplified());
            m_searching.start(0);
            rebuild();
        });
    }

    /// What is selected beside it, once for each time that it changes or is asked for.
    void lookFor(const QString& name, int asked) {
        const std::pair beside(name, asked);
        if (std::exchange(m_beside, beside) == beside || name.isEmpty()) return;
        if (m_wanted.text() != name)
            m_wanted.setText(name);
        else if (m_hit >= 0)
            showHit(m_hit);
    }

protected:
    View build() override {
        const int pages = m_pdf->document.pageCount();
        if (m_pdf->isLocked()) return lock();
        if (!pages) return Text{tr("This PDF cannot be shown."), type::body, color::dim}.align(Qt::AlignCenter);
        const auto goTo = [&](int page) { return page < 0 || page >= pages ? Action() : Action([this, page] { turnTo(page); }); };
        const QString found = m_wanted.isBlank()       ? QString()
                              : m_searching.isActive() ? QStringLiteral("…")
                                                       : QStringLiteral("%1 / %2").arg(m_hit + 1).arg(allHits().size());
        const auto select = [this] {
            m_selects = !m_selects;
            rebuild();
        };
        return Column{{Wrap{{IconButton{"chevron_left", tr("Previous page"), goTo(m_page - 1)},
                             Text{QStringLiteral("%1 / %2").arg(m_page + 1).arg(pages), type::small},
                             IconButton{"chevron_right", tr("Next page"), goTo(m_page + 1)},
                             IconButton{"zoom_in", tr("Zoom in"), [this] { m_look.zoom(1.4); }},
                             IconButton{"zoom_out", tr("Zoom out"), [this] { m_look.zoom(1 / 1.4); }},
                             IconButton{"fit_screen", tr("Show all"), [this] { m_look.fit(); }},
                             Field{.value = &m_wanted,
                                   .label = tr("Search the text"),
                                   .icon = "search",
                                   .trailing = dim(found),
                                   .onChanged = [this](const QString&) { m_isTyped = true; },
                                   .onSubmit = [this] { submit(); },
                                   .isWhole = true}
                                 .width(230),
                             Chip{tr("Select text"), m_selects, select},
                             // It has its place from the start, or the text would move under the hand that marks.
                             when(m_selects || !m_markedText.isEmpty(),
                                  [this] {
                                      const Action copies = [this] { copy(); };
                                      return IconButton{"content_copy", tr("Copy"), m_markedText.isEmpty() ? Action() : copies};
                                  })},
                            6,
                            4}
                           .pad(10, 4, 10, 6),
                       canvas().expand()},
                      0};
    }

private:
    View lock() {
        return Column{{Text{tr("This PDF asks for a password."), type::section},
                       Field{.value = &m_password,
                             .label = tr("Password"),
                             .input = Input::Password,
                             .onSubmit = [this] { unlock(); },
                             .autofocus = true},
                       Button{tr("Open"), [this] { unlock(); }}},
                      12}
            .width(320)
            .align(Qt::AlignCenter);
    }
    void unlock() {
        m_pdf->unlock(m_password.text());
        if (m_pdf->isLocked()) return m_password.setError(tr("This password is wrong."));
        turnTo(0);
        focusIn("sheet");
    }
    View canvas() {
        PdfSheet sheet{.pdf = m_pdf, .page = m_page, .bounds = m_look.bounds, .marked = m_markedAreas};
        QList<QPdfLink> lit = m_page < m_searched ? m_search.resultsOnPage(m_page) : QList<QPdfLink>();
        // Marked twice, the one that is shown is told from its like: C1 from C10 to C19.
        if (const QPdfLink shown = allHits().value(m_hit); shown.page() == m_page) lit << shown;
        for (const QPdfLink& hit : lit)
            for (const QRectF& area : hit.rectangles()) sheet.found << m_pdf->turn().map(QPolygonF(area));
        const auto painter = std::make_shared<const LensPainter>(
            [sheet](const BoardLens& lens, QSize size, double ratio) { return paintSheet(sheet, lens, size, ratio); });
        const auto mark = [this](const QRectF& area) {
            const QTransform turn = m_pdf->turn(), back = turn.inverted();
            const QPdfSelection marked =
                m_pdf->document.getSelection(m_page, back.map(area.topLeft()), back.map(area.bottomRight()));
            m_markedText = marked.text();
            m_markedAreas.clear();
            for (const QPolygonF& part : marked.bounds()) m_markedAreas << turn.map(part);
            rebuild();
        };
        return LensCanvas{.look = &m_look, .painter = painter, .onMark = m_selects ? Handler<QRectF>(mark) : Handler<QRectF>()}
            .name(tr("Schematic"))
            .key("sheet");
    }
    void turnTo(int page) {
        if (page < 0 || page >= m_pdf->document.pageCount()) return;
        m_pdf->turnTo(page);
        m_markedText.clear();
        m_markedAreas.clear();
        rebuild();
    }
    /// "C5", not a part of "C512" or of the path "/IO/C5". The numbers of its own pins may stand right before it.
    bool isWanted(QString word) const {
        const QString wanted = m_search.searchString();
        static const QRegularExpression pins("^[0-9]+");
        if (wanted.front().isLetter()) word.remove(pins);
        return word.compare(wanted, Qt::CaseInsensitive) == 0;
    }
    /// No letter or digit stands right before or behind it.
    static bool standsAlone(const QPdfLink& hit, const QList<QRectF>& letters) {
        QRectF word;
        for (const QRectF& part : hit.rectangles()) word |= part;
        const bool isTurned = word.width() < word.height();
        const double size = std::min(word.width(), word.height()), gap = size / 2, edge = size / 4;
        const QRectF line = isTurned ? word.adjusted(edge, -gap, -edge, gap) : word.adjusted(-gap, edge, gap, -edge);
        const QRectF own = word.adjusted(-0.1, -0.1, 0.1, 0.1);
        return std::ranges::none_of(letters, [&](const QRectF& other) { return line.intersects(other) && !own.contains(other); });
    }
    /// A hit at this place in the page's text, in which each word has a blank on either side.
    bool isWhole(const QPdfLink& hit, const QString& text, qsizetype at, const QList<QRectF>& letters) const {
        const qsizetype behind = at + m_search.searchString().size(), start = text.lastIndexOf(' ', at) + 1;
        if (isWanted(text.sliced(start, text.indexOf(' ', behind) - start))) return true;
        // A small "C7" runs into what was drawn next, as in "C7R12". "C7_1" is one name.
        return !text[at - 1].isPunct() && !text[behind].isPunct() && standsAlone(hit, letters);
    }
    enum Rank { Whole, Ball, Within };  ///< in this order the hits are shown
    /// The nth hit is the nth place in the page's text. The context that Qt gives may be a neighbour's.
    void takeHits(int page) {
        const QList<QPdfLink> hits = m_search.resultsOnPage(page);
        if (hits.isEmpty()) return;
        const QPdfSelection all = m_pdf->document.getAllText(page);
        QList<QRectF> letters;
        for (const QPolygonF& part : all.bounds()) letters << part.boundingRect();
        const QString wanted = m_search.searchString(), text = ' ' + all.text().simplified() + ' ';
        const QStringList words = m_names.isAmbiguous(wanted) ? text.split(' ') : QStringList();
        qsizetype at = 0;
        for (const QPdfLink& hit : hits) {
            at = text.indexOf(wanted, at, Qt::CaseInsensitive);
            Rank rank = at >= 0 && isWhole(hit, text, at, letters) ? Whole : Within;
            if (rank == Whole && !words.isEmpty() && m_names.isBall(words, text.first(at).count(' '))) rank = Ball;
            m_hits[rank] << hit;
            if (at >= 0) at += wanted.size();
        }
    }
    QList<QPdfLink> allHits() const { return m_hits[Whole] + m_hits[Ball] + m_hits[Within]; }
    /// Asks page after page, for as long as no hand notices. By itself the model takes ten pages a second.
    void searchOn() {
        const int pages = m_wanted.isBlank() ? 0 : m_pdf->document.pageCount();
        QElapsedTimer clock;
        clock.start();
        while (m_searched < pages && clock.elapsed() < 15) takeHits(m_searched++);
        const bool ends = m_searched >= pages;
        if (ends) m_searching.stop();
        if (m_hit < 0 && (ends || !m_hits[Whole].isEmpty()))
            showHit(0);
        else if (ends)
            rebuild();
    }
    /// The first Enter ends the name that was typed, and its first hit is shown or comes by itself. Each further one goes on.
    void submit() {
        const bool isTyped = std::exchange(m_isTyped, false);
        if (!isTyped || m_hit >= 0) showHit(m_hit + !isTyped);
    }
    void showHit(int hit) {
        const QList<QPdfLink> hits = allHits();
        if (hits.isEmpty()) return rebuild();
        m_hit = int(hit % hits.size());
        const QPdfLink& found = hits[m_hit];
        if (found.page() != m_page) turnTo(found.page());
        if (!found.rectangles().isEmpty()) goTo(m_pdf->turn().mapRect(found.rectangles().first()));
        rebuild();
    }
    /// Near enough to be read.
    void goTo(const QRectF& word) {
        constexpr double letters = 16;
        BoardLens lens = m_look.lens();
        lens.scale = std::max(lens.scale, letters * textScale() / std::min(word.width(), word.height()));
        m_look.setLens(lens);
        m_look.goTo(word);
    }
    void copy() {
        if (m_markedText.isEmpty()) return;
        QGuiApplication::clipboard()->setText(m_markedText);
        snack(this, tr("Copied"));
    }

    const std::shared_ptr<OpenedPdf> m_pdf;
    const BoardNames m_names;
    Look& m_look = m_pdf->look;
    const int& m_page = m_pdf->page;
    QPdfSearchModel m_search;
    QString m_markedText;
    QList<QPolygonF> m_markedAreas;
    TextValue m_wanted, m_password;
    QTimer m_searching;
    int m_searched = 0;                ///< so many pages
    QList<QPdfLink> m_hits[3];         ///< by their rank
    int m_hit = -1;                    ///< of all
    std::pair<QString, int> m_beside;  ///< what was selected there last, and how often it was asked for
    bool m_isTyped = false;            ///< since the last Enter
    bool m_selects = false;
};

struct Schematic {
    std::shared_ptr<OpenedPdf> pdf;
    const Board& board;
    QString selected;
    int asked;
    using Widget = SchematicView;
    QWidget* create() const { return new SchematicView(pdf, board); }
    void update(SchematicView& w) const {
        w.lookFor(selected, asked);
        w.rebuild();
    }
    UI_MODIFIERS
};

class SchematicPage : public Screen {
public:
    SchematicPage(OpenedFile file, QString deviceId) : m_file(std::move(file)), m_deviceId(std::move(deviceId)) {
        focusIn("sheet");
    }

protected:
    View build() override {
        return PageFrame{.title = m_file.title,
                         .body = schematicView(m_pdf, m_noBoard),
                         .actions = {keepButton(m_file, m_deviceId)},
                         .picture = true};
    }

private:
    const OpenedFile m_file;
    const QString m_deviceId;
    const Board m_noBoard;
    const std::shared_ptr<OpenedPdf> m_pdf = openPdf(m_file.bytes);
};

}  // namespace

bool canShowPdf() { return true; }
bool isReadablePdf(const QByteArray& bytes) {
    const OpenedPdf pdf(bytes);
    return pdf.isLocked() || pdf.document.pageCount() > 0;
}
/// A worker may be the last to let go of it, and then it goes on the UI thread.
std::shared_ptr<OpenedPdf> openPdf(const QByteArray& bytes) {
    return {new OpenedPdf(bytes), [](OpenedPdf* pdf) { QMetaObject::invokeMethod(qApp, [pdf] { delete pdf; }); }};
}
View schematicView(const std::shared_ptr<OpenedPdf>& pdf, const Board& board, const QString& selected, int asked) {
    return Schematic{pdf, board, selected, asked}.key(QString::number(quintptr(pdf.get())));
}

Task<> openSchematic(Caller from, OpenedFile file, OpenedFor whom) {
    co_await pushPage<SchematicPage>(from, file, whom.deviceId);
}

#else  // the system's own program shows it

bool canShowPdf() { return false; }
bool isReadablePdf(const QByteArray& bytes) { return bytes.left(1024).contains("%PDF-"); }
std::shared_ptr<OpenedPdf> openPdf(const QByteArray&) { return {}; }
View schematicView(const std::shared_ptr<OpenedPdf>&, const Board&, const QString&, int) { return {}; }

Task<> openSchematic(Caller from, OpenedFile file, OpenedFor) {
    static const QDir folder = [] {
        QDir left(QStandardPaths::writableLocation(QStandardPaths::CacheLocation) + "/schematics");
        left.removeRecursively();  // of earlier runs; what that program still has open stays
        return left;
    }();
    // By its content: one that the program has open already can't be written again.
    const QDir own(folder.filePath(QCryptographicHash::hash(file.bytes, QCryptographicHash::Sha1).toHex().left(16)));
    const QString path = own.filePath(safeFileName(file.title) + ".pdf");
    if (!QFile::exists(path)) {
        own.mkpath(".");
        writeFile(path, file.bytes);
    }
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(path))) snack(from, ::tr("No program on this computer opens PDF files."));
    co_return;
}
#endif

}  // namespace ui
