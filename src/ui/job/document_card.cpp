#include <QDir>

#include "reports/job_documents.h"
#include "reports/report_service.h"
#include "ui/pages.h"
#include "ui/shared/common.h"
#include "ui/shared/main_computer.h"
#include "ui/shared/papers.h"

namespace ui {
namespace {

QString iconOf(JobDoc document) {
    switch (document) {
        case JobDoc::intake:
            return "receipt_long";
        case JobDoc::repairForm:
            return "euro";
        case JobDoc::label:
            return "qr_code_2";
        case JobDoc::quote:
            return "request_quote";
        case JobDoc::invoice:
            return "description";
        case JobDoc::report:
            return "fact_check";
    }
    return {};
}

class DocumentCard : public ShopScreen {
public:
    DocumentCard(QString jobId, JobDoc document) : m_jobId(std::move(jobId)), m_document(document) {}
    void show(bool enabled, const QString& note) {
        m_enabled = enabled;
        m_note = note;
        rebuild();
    }

protected:
    View build() override;

private:
    using Way = Task<> (DocumentCard::*)(FinishedDocument);
    Task<> run(Way way);
    Task<> print(FinishedDocument document);
    Task<> share(FinishedDocument document) { co_await shareDocument(this, document); }
    Task<> save(FinishedDocument document);

    const QString m_jobId;
    const JobDoc m_document;
    bool m_enabled = true;
    QString m_note;
    bool m_busy = false;
    QString m_savedPath;
    DateTime m_savedAs;  // what the job was then
};

View DocumentCard::build() {
    const Job* job = store().job(m_jobId);
    const bool isSaved = !m_savedPath.isEmpty() && job && job->updatedAt == m_savedAs;
    const auto offer = [this](Way way) { return m_enabled && !m_busy ? Action([this, way] { return run(way); }) : Action(); };
    const View texts =
        Column{{Text{tr(m_document.title()), type::label.bold()}, dim(m_note.isEmpty() ? tr(m_document.description()) : m_note)},
               2}
            .expand();
    const QString print = m_document == JobDoc::label ? tr("Print label") : tr("Print / preview");
    const auto saved = [this] {
        return Row{{Icon{"check_circle", 18, color::good},
                    Text{QDir::toNativeSeparators(m_savedPath), type::small, color::dim, 2, Qt::AlignLeft, true}.expand(),
                    TextButton{tr("Show"), [this] { return ReportService::reveal(m_savedPath); }}}};
    };
    return Panel{Column{{Row{{IconBadge{iconOf(m_document), m_enabled ? color::accentSoft : color::dim, 36}, texts}, 12},
                         Wrap{{OutlinedButton{print, offer(&DocumentCard::print), "print"},
                               TextButton{tr("Share"), offer(&DocumentCard::share), "share"},
                               TextButton{tr("Save"), offer(&DocumentCard::save), "save_alt"}}},
                         when(isSaved, saved)},
                        12}};
}

/// One way out at a time: the other buttons wait, too.
Task<> DocumentCard::run(Way way) {
    const Alive here(this);
    const Caller page(this);
    m_busy = true;
    rebuild();
    try {
        if (!store().job(m_jobId)) throw ShopError(tr("This job was deleted."));
        std::optional<Job> job = *store().job(m_jobId);
        if (m_document == JobDoc::invoice) job = co_await jobWithRealInvoice(this, m_jobId);
        if (job && here) co_await (this->*way)(m_document.finish(store(), *job));
    } catch (...) {
        snack(page, documentError(std::current_exception()));
    }
    if (here) m_busy = false, rebuild();
}

Task<> DocumentCard::print(FinishedDocument document) {
    const QString jobId = m_document == JobDoc::intake ? m_jobId : QString();  // the card may go meanwhile
    if (co_await ReportService::preview(store(), document)) store().noteReceiptPrinted(jobId);
}

Task<> DocumentCard::save(FinishedDocument document) {
    const Alive here(this);
    const DateTime savedAs = store().job(m_jobId)->updatedAt;
    const QString path = co_await ReportService::saveBytes(document.pdf(), document.fileName);
    if (!here) co_return;
    m_savedPath = path;
    m_savedAs = savedAs;
}

/// The card lives on while what it is told changes.
struct Card {
    QString jobId;
    JobDoc document;
    bool offered;
    QString note;
    using Widget = DocumentCard;
    QWidget* create() const { return new DocumentCard(jobId, document); }
    void update(DocumentCard& card) const { card.show(offered, note); }
    UI_MODIFIERS
};

}  // namespace

View documentCard(const QString& jobId, JobDoc document, bool enabled, const QString& note) {
    return Card{jobId, document, enabled, note}.key(QString("%1 %2").arg(jobId).arg(int(document)));
}

Task<> printJobLabel(Caller from, QString jobId) {
    if (!store().job(jobId)) co_return;
    co_await printPaper(from, [jobId] { return JobDoc(JobDoc::label).finish(store(), *store().job(jobId)); });
}

}  // namespace ui
