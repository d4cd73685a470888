#include "ui/settings/settings_page.h"

#include <QAccessible>

#include "ui/settings/panels.h"

namespace ui {
namespace {

/// The groups that stand together in the list, each from the first to before the last.
constexpr std::pair<int, int> blocks[] = {{0, 3}, {3, 5}, {5, 7}};
constexpr int tile = 34;
QString wantedSetting;  ///< where the page opens next; empty: at the beginning

View groupIcon(const SettingsGroup& group) {
    const auto paint = [icon = group.icon, color = group.color](QPainter& painter, QSizeF size) {
        drawSurface(painter, QRectF({}, size), 9, color);
        drawIcon(painter, QRectF({}, size).adjusted(7, 7, -7, -7), icon, color::text);
    };
    return Canvas{{tile, tile}, paint, group.icon};
}

/// Lines between rows begin where their titles do.
View rows(Views groups) {
    Views lined;
    for (View& group : groups) {
        if (!lined.empty()) lined.push_back(Divider{0}.pad(12 + tile + 14, 0, 0, 0));
        lined.push_back(std::move(group));
    }
    return Panel{Column{std::move(lined), 0}, {6, 6, 6, 6}};
}

PageHeader heading() {
    return {.title = ::tr("Settings"), .subtitle = ::tr("Business details, reports, team and data"), .toolbar = true};
}

}  // namespace

View settingsPage() { return part<SettingsPage>(); }

SettingsPage::SettingsPage() {
    connect(&m_query, &TextValue::changed, this, &Screen::rebuild);
    settingsRequest().onChange(this, [this] { takeRequest(); });
    takeRequest();
}

void openSetting(SettingsTopic topic, const QString& name) {
    wantedSetting = name;
    settingsRequest().set(topic);
    shellGoTo().set(Destination::settings);
}

void SettingsPage::takeRequest() {
    const std::optional<SettingsTopic> wanted = settingsRequest().take();
    if (!wanted) return;
    open(int(*wanted));
    if (!wantedSetting.isEmpty()) showSetting(std::exchange(wantedSetting, {}));
}

void SettingsPage::open(std::optional<int> group) {
    m_open = group;
    rebuild();
}

/// Opens a group of the list, at what the search found in it.
void SettingsPage::choose(int group) {
    open(group);
    const QString query = m_query.trimmed();
    const auto found = query.isEmpty() ? std::nullopt : settingsGroups()[size_t(group)].found(query);
    if (found) showSetting(found->section(" · ", 0, 0));
}

/// Enter in the search field.
void SettingsPage::chooseFirst() {
    const QString query = m_query.trimmed();
    const std::vector<SettingsGroup> groups = settingsGroups();
    const auto first = std::ranges::find_if(groups, [&](const SettingsGroup& group) { return group.found(query).has_value(); });
    if (!query.isEmpty() && first != groups.end()) choose(int(first - groups.begin()));
}

/// Scrolls to the setting that the search found, once its group is open. One that isn't there now, such as the token of a
/// service that nobody chose, belongs to what its group names before it.
void SettingsPage::showSetting(const QString& name) {
    const auto widgetNamed = [this](const QString& text) -> QWidget* {
        for (QWidget* widget : findChildren<QWidget*>()) {
            if (!widget->isVisibleTo(this) || around<ClickableWidget>(widget)) continue;  // the list names it too
            const QAccessibleInterface* shown = QAccessible::queryAccessibleInterface(widget);
            if (shown && shown->text(QAccessible::Name).startsWith(text)) return widget;
        }
        return nullptr;
    };
    const auto show = [this, name, widgetNamed] {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
        const QStringList words = settingsGroups()[size_t(m_open.value_or(0))].words;
        QWidget* found = widgetNamed(name);
        for (qsizetype before = words.indexOf(name) - 1; !found && before >= 0; --before) found = widgetNamed(words[before]);
        if (!found) return;
        if (const auto* panel = around<PanelWidget>(found)) ui::reveal(panel);  // with what belongs to it, if there is room
        ui::reveal(found);
    };
    QMetaObject::invokeMethod(this, show, Qt::QueuedConnection);
}

View SettingsPage::build() {
    if (!store().can(Permission::prices)) return restricted();
    const std::vector<SettingsGroup> groups = settingsGroups();
    const int shown = m_open.value_or(0);
    if (!isWide(this)) return m_open ? details(groups[size_t(shown)], shown) : list(groups);
    const int forLargerText = qRound(120 * (textScale() - 1));
    return Row{{list(groups).width((window()->width() >= 1200 ? 380 : 300) + forLargerText),
                Canvas{{1, 1},
                       [](QPainter& painter, QSizeF size) {
                           painter.fillRect({{}, size}, color::line);
                       }}
                    .width(1),
                details(groups[size_t(shown)], shown).expand()},
               0,
               Cross::Fill};
}

View SettingsPage::restricted() {
    const QString notice = tr("Other settings need the permission \"{permission}\". Ask the owner.",
                              {{"permission", label(Permission::prices)}});
    return Scroll{
        Column{{heading(), languagePanel(),
                Panel{Row{{Icon{"lock", 20, color::dim}, Text{notice, type::body, color::dim}.expand()}, 12}}, aboutPanel()},
               16}
            .pad(pagePadding(this).left())}
        .key("restricted");
}

View SettingsPage::list(const std::vector<SettingsGroup>& groups) {
    const QString query = m_query.trimmed();
    const auto submit = [this] { chooseFirst(); };
    Views content{heading(), Field{.value = &m_query, .label = tr("Search settings"), .icon = "search", .onSubmit = submit}};
    if (query.isEmpty()) {
        for (const auto& [first, end] : blocks) {
            Views block;
            for (int i = first; i < end; ++i) block.push_back(row(groups[size_t(i)], i, groups[size_t(i)].subtitle));
            content.push_back(rows(std::move(block)));
        }
    } else {
        Views found;
        for (int i = 0; i < int(groups.size()); ++i)
            if (const auto matches = groups[size_t(i)].found(query)) found.push_back(row(groups[size_t(i)], i, *matches));
        content.push_back(found.empty()
                              ? View(Text{tr("No settings match \"{query}\".", {{"query", query}}), type::body, color::dim})
                              : rows(std::move(found)));
    }
    return Scroll{Column{std::move(content), 16}.pad(pagePadding(this).left())}.key("groups");
}

View SettingsPage::row(const SettingsGroup& group, int index, const QString& subtitle) {
    const View texts = Column{{Text{group.title, type::label.sized(15)}, dim(subtitle)}, 2};
    const View content =
        Row{{groupIcon(group), View(texts).expand(), Icon{"chevron_right", 20, color::dim}}, 14}.pad(12, 10, 12, 10);
    const bool shown = isWide(this) && index == m_open.value_or(0);
    return Clickable{content, [this, index] { choose(index); }, group.title, 12, shown}.key(QString::number(index));
}

View SettingsPage::details(const SettingsGroup& group, int index) {
    const bool wide = isWide(this);
    const auto back = [this] { open({}); };
    const View page = Scroll{
        Column{{when(!wide,
                     [&] {
                         const View text = Row{{Icon{"chevron_left"}, Text{tr("Settings"), type::label}}, 4}.pad(0, 6, 12, 6);
                         return Clickable{text, back, tr("Settings"), 8}.align(Qt::AlignLeft);  // flush with the title
                     }),
                PageHeader{.title = group.title, .subtitle = group.subtitle, .toolbar = !wide}, group.panels()},
               16}
            .pad(pagePadding(this).left())
            .maxWidth(qRound(1000 * textScale()))};  // a switch stays near its words
    return Keys{page, wide ? decltype(Keys::keys){} : decltype(Keys::keys){{Qt::Key_Escape, back}}}.key(
        QString("group-%1").arg(index));
}

}  // namespace ui
