#include <QApplication>
#include <QCoroProcess>
#include <QCoroSignal>
#include <QDesktopServices>
#include <QDir>
#include <QPrinter>
#include <QStandardPaths>
#include <QUrl>
#include <QWindow>

#include "l10n/l10n.h"
#include "reports/document_outlet.h"
#include "reports/print_pages.h"
#include "reports/print_preview.h"
#include "reports/usual_printers.h"
#include "util/tool_process.h"

namespace {

#ifndef Q_OS_WIN
/// What a tool of the desktop answers; nothing when it is missing, fails or hangs.
QCoro::Task<std::optional<QString>> ask(QString tool, QStringList arguments) {
    const QString path = QStandardPaths::findExecutable(tool);
    ToolProcess process;
    if (path.isEmpty() || !co_await process.start(path, arguments)) co_return std::nullopt;
    co_await process.end(std::chrono::seconds(30));
    const ToolResult result = process.result();
    co_return result.code == 0 ? std::optional(result.out.trimmed()) : std::nullopt;
}

/// Opens a message in the mail program. One that wasn't running yet keeps the tool waiting until it is closed, perhaps in
/// the evening: by then the message has long been sent.
QCoro::Task<bool> openMessage(QStringList arguments) {
    auto* tool = new QProcess;  // nobody's: it goes on when this program ends
    tool->setStandardOutputFile(QProcess::nullDevice());
    tool->setStandardErrorFile(QProcess::nullDevice());
    tool->start("xdg-email", arguments);
    co_await qCoro(tool).waitForFinished(std::chrono::seconds(3));
    if (tool->state() != QProcess::NotRunning) {
        // By name: the typed form leaves a table of this signal's arguments here. QCoro, built by another compiler, would take
        // it for its own, find it half filled and crash at the next tool that ends.
        QObject::connect(tool, SIGNAL(finished(int, QProcess::ExitStatus)), tool, SLOT(deleteLater()));
        co_return true;
    }
    tool->deleteLater();
    co_return tool->error() == QProcess::UnknownError && tool->exitCode() == 0;  // that is, no error
}

/// Others open a message too, but leave the file out without a word.
bool takesAttachments(const QString& mailProgram) {
    static const QStringList known = {"thunderbird", "evolution", "kmail", "geary", "claws-mail", "sylpheed", "betterbird"};
    return std::any_of(known.begin(), known.end(),
                       [&](const QString& name) { return mailProgram.contains(name, Qt::CaseInsensitive); });
}
#endif

/// The one that the user works in, also while they look into another program's.
QWindow* usedWindow() {
    const QWidget* used = QApplication::activeWindow();
    for (const QWidget* window : QApplication::topLevelWidgets())
        if (!used && window->isVisible() && window->windowType() == Qt::Window) used = window;
    return used ? used->windowHandle() : nullptr;
}

class SystemOutlet : public DocumentOutlet {
public:
    QCoro::Task<bool> print(FinishedDocument document) override {
        QPrinter printer(QPrinter::HighResolution);
        printer.setDocName(document.fileName);
        UsualPrinters usual;
        if (const QString name = usual.of(document.paper); !name.isEmpty()) printer.setPrinterName(name);
        preparePrinter(printer, document.paper);
        // It has no parent: that could be gone, and take the dialog with it, before the user is done.
        PrintPreview dialog(printer, document);
        dialog.setWindowModality(Qt::ApplicationModal);
        // But it stays above the window that it blocks, which nobody could use or close otherwise.
        dialog.winId();
        dialog.windowHandle()->setTransientParent(usedWindow());
        dialog.show();
        if (co_await qCoro(&dialog, &QDialog::finished) != QDialog::Accepted) co_return false;
        // One paper that was kept as a file says nothing of where the next receipt goes.
        if (!asksForFileName(printer)) usual.remember(document.paper, printer.printerName());
        co_return true;
    }

#ifdef Q_OS_WIN
    // There is no mail program here that is sure to take a file: the user gets to see it.
    QCoro::Task<bool> share(QString, QUrl) override { co_return false; }

    QCoro::Task<> reveal(QString path) override {
        // It may stay for as long as its window.
        QProcess::startDetached(systemProgram("explorer.exe"), {"/select,", QDir::toNativeSeparators(path)});
        co_return;
    }
#else
    QCoro::Task<bool> share(QString path, QUrl message) override {
        const std::optional<QString> mailProgram = co_await ask("xdg-mime", {"query", "default", "x-scheme-handler/mailto"});
        if (!takesAttachments(mailProgram.value_or(""))) co_return false;
        QStringList arguments{"--attach", path};
        if (!message.isEmpty()) arguments << QString::fromLatin1(message.toEncoded());
        co_return co_await openMessage(arguments);
    }

    QCoro::Task<> reveal(QString path) override {
        // A comma would end the file's address in the list that the tool expects.
        const QString address = QString::fromLatin1(QUrl::fromLocalFile(path).toEncoded()).replace(u',', "%2C");
        const std::optional<QString> shown = co_await ask(
            "dbus-send", {"--session", "--print-reply", "--dest=org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                          "org.freedesktop.FileManager1.ShowItems", "array:string:" + address, "string:"});
        if (!shown) QDesktopServices::openUrl(QUrl::fromLocalFile(QFileInfo(path).path()));
    }
#endif
};

DocumentOutlet* replacement = nullptr;

}  // namespace

DocumentOutlet& DocumentOutlet::current() {
    static SystemOutlet system;
    return replacement ? *replacement : system;
}

void DocumentOutlet::replace(DocumentOutlet* outlet) { replacement = outlet; }
