#include <QCoroProcess>
#include <QCoroSignal>
#include <QDesktopServices>
#include <QDir>
#include <QPrinter>
#include <QStandardPaths>
#include <QUrl>

#include "l10n/l10n.h"
#include "reports/document_outlet.h"
#include "reports/print_pages.h"
#include "reports/print_preview.h"

namespace {

#ifndef Q_OS_WIN
struct ToolResult {
    bool ok = false;
    QString output;
};

QCoro::Task<ToolResult> run(QString program, QStringList arguments) {
    const QString path = QStandardPaths::findExecutable(program);
    if (path.isEmpty()) co_return ToolResult{};
    QProcess process;
    process.start(path, arguments);
    co_await qCoro(process).waitForFinished(-1);
    const bool ok = process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0;
    co_return ToolResult{ok, QString::fromUtf8(process.readAllStandardOutput()).trimmed()};
}

/// Others open a message too, but leave the file out without a word.
bool takesAttachments(const QString& mailProgram) {
    static const QStringList known = {"thunderbird", "evolution", "kmail", "geary", "claws-mail", "sylpheed", "betterbird"};
    return std::any_of(known.begin(), known.end(),
                       [&](const QString& name) { return mailProgram.contains(name, Qt::CaseInsensitive); });
}
#endif

class SystemOutlet : public DocumentOutlet {
public:
    QCoro::Task<bool> print(FinishedDocument document) override {
        QPrinter printer(QPrinter::HighResolution);
        printer.setDocName(document.fileName);
        preparePrinter(printer, document.paper);
        // It has no parent: that could be gone, and take the dialog with it, before the user is done.
        PrintPreview dialog(printer, document);
        dialog.setWindowModality(Qt::ApplicationModal);
        dialog.show();
        co_return co_await qCoro(&dialog, &QDialog::finished) == QDialog::Accepted;
    }

#ifdef Q_OS_WIN
    // There is no mail program here that is sure to take a file: the user gets to see it.
    QCoro::Task<bool> share(QString) override { co_return false; }

    QCoro::Task<> reveal(QString path) override {
        const QDir windows(qEnvironmentVariable("SystemRoot", "C:\\Windows"));
        // It may stay for as long as its window.
        QProcess::startDetached(windows.filePath("explorer.exe"), {"/select,", QDir::toNativeSeparators(path)});
        co_return;
    }
#else
    QCoro::Task<bool> share(QString path) override { return mail(std::move(path), {}); }

    QCoro::Task<bool> mail(QString path, QUrl message) override {
        const ToolResult mailProgram = co_await run("xdg-mime", {"query", "default", "x-scheme-handler/mailto"});
        if (!takesAttachments(mailProgram.output)) co_return false;
        QStringList arguments{"--attach", path};
        if (!message.isEmpty()) arguments << QString::fromLatin1(message.toEncoded());
        const ToolResult handedOver = co_await run("xdg-email", arguments);
        co_return handedOver.ok;
    }

    QCoro::Task<> reveal(QString path) override {
        // A comma would end the file's address in the list that the tool expects.
        const QString address = QString::fromLatin1(QUrl::fromLocalFile(path).toEncoded()).replace(u',', "%2C");
        const ToolResult shown = co_await run(
            "dbus-send", {"--session", "--print-reply", "--dest=org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                          "org.freedesktop.FileManager1.ShowItems", "array:string:" + address, "string:"});
        if (!shown.ok) QDesktopServices::openUrl(QUrl::fromLocalFile(QFileInfo(path).path()));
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
