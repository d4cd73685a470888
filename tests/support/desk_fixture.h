#pragma once
#include "support/ui_fixture.h"

/// An empty window from which dialogs and flows are started, with somebody in front of it.
class DeskTest : public ScreenTest {
protected:
    /// While the whole test still stands: flows that end now write into its members.
    void TearDown() override {
        ui::Navigator::of(&desk).closeAll();
        drive::settle();
    }
    /// Starts a dialog or flow; `answer` holds what it gave once it has ended.
    template <class T>
    void start(ui::Task<T> flow) {
        keep(std::move(flow));
        drive::settle();
    }
    void showDesk(QSize size = {1280, 800}) { drive::show(desk, size); }
    void click(const QString& name) { drive::click(desk, name); }
    void type(const QString& field, const QString& text) { drive::type(desk, field, text); }
    bool shows(const QString& text) { return drive::shows(desk, text); }
    /// What stands below a field: an error or a hint.
    QString noteAt(const QString& field) { return drive::find(desk, field)->accessibleDescription(); }
    /// And for what comes along with it.
    bool waitFor(const QString& text) {
        const bool isShown = drive::waitUntil([&] { return shows(text); });
        drive::settle();
        return isShown;
    }
    /// Another computer takes the data over.
    void loseTheData() {
        other = open();
        await(other->takeOver());
        await(store->checkLock());
        ASSERT_TRUE(store->savingStopped());
    }
    /// Shows what opens over the desk in the widths that matter.
    void picture(const QString& name) {
        for (const int width : {1280, 800, 600}) {
            desk.resize(width, 800);
            drive::grab(desk, QString("%1_%2").arg(name).arg(width));
        }
        desk.resize(1280, 800);
        drive::settle();
    }

    class Desk : public ui::Screen {
        ui::View build() override { return ui::Column{}; }
    } desk;
    bool ended = false;
    std::optional<QString> answer;
    std::unique_ptr<AppStore> other;

private:
    template <class T>
    ui::Flow keep(ui::Task<T> flow) {
        ended = false;
        answer.reset();
        if constexpr (std::is_assignable_v<std::optional<QString>&, T>)
            answer = co_await flow;
        else
            co_await flow;
        ended = true;
    }
};
