#include <windows.h>
#include <winspool.h>

#include <QApplication>
#include <QDir>
#include <QProcess>
#include <QPushButton>
#include <QTemporaryDir>
#include <QThread>
#include <QTimer>

#include "reports/document_outlet.h"
#include "reports/job_documents.h"
#include "reports/print_preview.h"
#include "reports/sale_documents.h"
#include "store/app_store.h"
#include "store/demo_data.h"
#include "support/await.h"
#include "support/pdf.h"
#include "util/files.h"

namespace {

/// The papers of a shop. The label misses the one that the program asks for by a point, as drivers that measure in inches do.
constexpr char printerDescription[] = R"ppd(*PPD-Adobe: "4.3"
*FormatVersion: "4.3"
*FileVersion: "1.0"
*LanguageVersion: English
*LanguageEncoding: ISOLatin1
*PCFileName: "PAPERS.PPD"
*Product: "(Papers)"
*PSVersion: "(3010.000) 1"
*ModelName: "Papers"
*NickName: "Papers"
*LanguageLevel: "3"
*ColorDevice: True
*DefaultResolution: 300dpi
*OpenUI *PageSize: PickOne
*DefaultPageSize: A4
*PageSize A4/A4: "<</PageSize[595 842]>>setpagedevice"
*PageSize Roll/80 x 297 mm: "<</PageSize[227 842]>>setpagedevice"
*PageSize Label/Small: "<</PageSize[175 83]>>setpagedevice"
*CloseUI: *PageSize
*DefaultImageableArea: A4
*ImageableArea A4/A4: "12 12 583 830"
*ImageableArea Roll/80 x 297 mm: "0 0 227 842"
*ImageableArea Label/Small: "4 4 171 79"
*DefaultPaperDimension: A4
*PaperDimension A4/A4: "595 842"
*PaperDimension Roll/80 x 297 mm: "227 842"
*PaperDimension Label/Small: "175 83"
*DefaultFont: Courier
*Font Courier: Standard "(002.004S)" Standard ROM
)ppd";

/// A printer that asks for a file's name in a window of its own, as "Microsoft Print to PDF" does. Wine has none by itself.
void addPrinter(const wchar_t* name, const QByteArray& about) {
    const QTemporaryDir folder;
    const QString description = QDir::toNativeSeparators(folder.filePath(QString::fromWCharArray(name) + ".ppd"));
    writeFile(description, about);
    const auto text = [](const wchar_t* constant) { return const_cast<wchar_t*>(constant); };
    DRIVER_INFO_3W driver{};
    driver.cVersion = 3;
    driver.pName = text(name);
    driver.pEnvironment = text(L"Windows x64");
    driver.pDriverPath = driver.pConfigFile = text(L"wineps.drv");
    driver.pDataFile = text(reinterpret_cast<const wchar_t*>(description.utf16()));
    driver.pDefaultDataType = text(L"RAW");
    ASSERT_TRUE(AddPrinterDriverExW(nullptr, 3, reinterpret_cast<BYTE*>(&driver), APD_COPY_NEW_FILES | APD_COPY_FROM_DIRECTORY));
    PRINTER_INFO_2W printer{};
    printer.pPrinterName = printer.pDriverName = text(name);
    printer.pPortName = text(L"FILE:");
    printer.pPrintProcessor = text(L"WinPrint");
    printer.pDatatype = text(L"RAW");
    printer.pComment = printer.pLocation = printer.pShareName = printer.pSepFile = printer.pParameters = text(L"");
    const HANDLE added = AddPrinterW(nullptr, 2, reinterpret_cast<BYTE*>(&printer));
    ASSERT_TRUE(added);
    ClosePrinter(added);
}

/// One for all papers, and as the system's usual printer one that only has labels.
void addPrinters() {
    addPrinter(L"Papers", printerDescription);
    QByteArray labels;
    for (QByteArray line : QByteArray(printerDescription).split('\n'))
        if (!line.contains(" A4/") && !line.contains(" Roll/"))
            labels += line.replace(": A4", ": Label") + '\n';
    addPrinter(L"Labels", labels);
    SetDefaultPrinterW(L"Labels");
}

/// Somebody who prints what the preview shows, and gives the printer a file's name or thinks better of it.
class Hand {
public:
    Hand(const QWidget& shop, const QString& file) : m_shop(shop), m_file(file) {
        QObject::connect(&m_timer, &QTimer::timeout, [this] { act(); });
        m_timer.start(50);
    }

private:
    void act() {
        HWND dialog = nullptr;
        const auto findDialog = [](HWND window, LPARAM found) {
            wchar_t kind[16]{};
            GetClassNameW(window, kind, 16);
            if (IsWindowVisible(window) && !wcscmp(kind, L"#32770")) *reinterpret_cast<HWND*>(found) = window;
            return TRUE;
        };
        EnumThreadWindows(GetCurrentThreadId(), findDialog, LPARAM(&dialog));
        if (!dialog) return useQtWindows();
        const HWND printers = FindWindowExW(dialog, nullptr, L"ComboBox", nullptr);
        if (printers) {
            SendMessageW(printers, CB_SELECTSTRING, WPARAM(-1), LPARAM(L"Papers"));
            SendMessageW(dialog, WM_COMMAND, MAKEWPARAM(GetDlgCtrlID(printers), CBN_SELCHANGE), LPARAM(printers));
        } else {
            SetWindowTextW(FindWindowExW(dialog, nullptr, L"Edit", nullptr), reinterpret_cast<const wchar_t*>(m_file.utf16()));
        }
        PostMessageW(dialog, WM_COMMAND, printers || !m_file.isEmpty() ? IDOK : IDCANCEL, 0);
        m_printed = true;
    }
    void useQtWindows() {
        for (QWidget* window : QApplication::topLevelWidgets()) {
            auto* preview = dynamic_cast<PrintPreview*>(window);
            if (!preview || !preview->isVisible()) continue;
            if (m_printed) return preview->reject();  // ignored while it prints
            if (std::exchange(m_pressed, true)) return;
            EXPECT_EQ(GetWindow(HWND(preview->winId()), GW_OWNER), HWND(m_shop.winId())) << "it could vanish behind the shop";
            for (auto* button : preview->findChildren<QPushButton*>())
                if (button->isDefault()) QMetaObject::invokeMethod(button, &QPushButton::click, Qt::QueuedConnection);
        }
    }

    const QWidget& m_shop;
    const QString m_file;
    QTimer m_timer;
    bool m_pressed = false, m_printed = false;
};

/// What a printer makes of the file that it got. Wine starts programs of the system below it, but doesn't wait for them.
QImage paperFrom(const QString& file) {
    const auto below = [](const QString& path) { return QDir::fromNativeSeparators(path).mid(2); };
    const QString picture = file + ".png";
    QFile::remove(picture);
    QProcess::startDetached("Z:/usr/bin/gs",
                            {"-q", "-dBATCH", "-dNOPAUSE", "-sDEVICE=png16m", "-r300", "-o", below(picture), below(file)});
    for (int tries = 0; tries < 200; ++tries, QThread::msleep(50)) {
        QFile made(picture);
        if (made.open(QIODevice::ReadOnly) && made.readAll().endsWith("IEND\xAE\x42\x60\x82")) break;
    }
    return QImage(picture);
}

TEST(Printing, EachPaperComesOutWhereThePrinterAsksForAFilesName) {
    const QTemporaryDir folder;
    const auto store = await(AppStore::openIn(folder.path()));
    loadDemoData(*store);
    const Job& job = *store->jobs().begin();
    const struct {
        const char* name;
        FinishedDocument document;
        QSize size;  // at 300 dpi
        QStringList codes;
    } papers[] = {{"sheet", JobDoc(JobDoc::intake).finish(*store, job), {2479, 3508}, {job.number}},
                  {"receipt", saleReceipt(*store, *store->sales().begin()), {946, 3508}, {}},
                  {"label", JobDoc(JobDoc::label).finish(*store, job), {729, 346}, {job.number}}};
    QWidget shop;
    shop.show();
    for (const auto& [name, document, size, codes] : papers) {
        const QString file = QDir::toNativeSeparators(QFileInfo(TEST_OUTPUT).absoluteFilePath() + "/printed-" + name + ".ps");
        QFile::remove(file);
        {
            const Hand names(shop, file);
            auto printed = DocumentOutlet::current().print(document);
            if (&name == &papers[0].name) addPrinters();  // while the first preview is open
            EXPECT_TRUE(await(std::move(printed))) << name;
        }
        const QImage paper = paperFrom(file);
        EXPECT_EQ(paper.size(), size) << name;
        EXPECT_EQ(scanQrCodes(paper), codes) << name;
        const Hand thinksBetterOfIt(shop, "");
        await(DocumentOutlet::current().print(document));  // Wine goes on and prints into nothing
    }
    await(store->close());
}

}  // namespace
