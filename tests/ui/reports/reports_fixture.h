#pragma once
#include <QCoroTimer>

#include "models/format.h"
#include "reports/document_outlet.h"
#include "support/busy_month.h"
#include "support/kit_driver.h"
#include "ui/pages.h"
#include "ui/shared/shop.h"

/// The Reports page on 25 March 2026, as the shell shows it.
class ReportsTest : public BusyMonth, public DocumentOutlet {
protected:
    ReportsTest() {
        DocumentOutlet::replace(this);
        ui::setStore(store.get());
    }
    ~ReportsTest() override {
        shell.reset();
        drive::settle();
        ui::setStore(nullptr);
        DocumentOutlet::replace(nullptr);
    }

    void open(QSize size = {1280, 800}) {
        shell = std::make_unique<Shell>();
        drive::show(*shell, size);
    }
    void click(const QString& name) { drive::click(*shell, name); }
    bool shows(const QString& text) { return drive::shows(*shell, text); }
    bool waitFor(const QString& text) {
        return drive::waitUntil([&] { return shows(text); });
    }
    /// The whole page, however long, at a window's width.
    void picture(const QString& name, int width) {
        shell->resize(width, 600);
        drive::settle();
        shell->resize(width, 3600);
        drive::grab(*shell, QString("%1_%2").arg(name).arg(width));
        shell->resize(1280, 800);
        drive::settle();
    }

    // A printer that may jam, and a file manager that does not open.
    QCoro::Task<bool> print(FinishedDocument document) override {
        printed << document.fileName;
        co_await QCoro::sleepFor(std::chrono::milliseconds(1));
        if (jams) throw std::runtime_error("jam");
        co_return true;
    }
    QCoro::Task<bool> share(QString path, QUrl) override {
        shared << path;
        co_return true;
    }
    QCoro::Task<> reveal(QString) override {
        throw std::runtime_error("no file manager");
        co_return;
    }

    class Shell : public ui::Screen {
        ui::View build() override { return ui::reportsPage(); }
    };
    std::unique_ptr<Shell> shell;
    QStringList printed, shared;
    bool jams = false;
};
