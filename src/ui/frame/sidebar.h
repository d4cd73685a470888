#pragma once
#include "ui/pages.h"
#include "ui/shop.h"

namespace ui {

/// The way to every destination, in groups, with the numbers of jobs that want attention.
class Sidebar : public ShopScreen {
public:
    /// As a drawer of the narrow layout it has taller rows and tells who works here.
    /// `close` is called when the user has chosen; empty: the sidebar stays.
    explicit Sidebar(bool drawer, std::function<void()> close) : m_drawer(drawer), m_close(std::move(close)) {}

protected:
    View build() override;
    void paintEvent(QPaintEvent* event) override;

private:
    struct Item;
    View searchField();
    View checkInButton();
    Views groups();
    View pageRow(Destination page);
    View jobsRow(const struct JobList& list);
    View row(Item item);
    View footer();
    void close() const {
        if (m_close) m_close();
    }

    const bool m_drawer;
    const std::function<void()> m_close;
};

}  // namespace ui
