#pragma once
#include "insights/today.h"
#include "ui/shared/shop.h"

/// The cards of the Today page. They are made anew with the page and keep nothing themselves.
namespace ui {

struct Today {
    const TodayModel& model;
    DateTime now;
    QWidget* page;  ///< from which the cards open pages and dialogs
};

// ---- what the cards have in common (card_parts.cpp) --------------------------------------

struct Heading {
    QString title;
    View info = {};
    View button = {};
};
constexpr int cardSide = 18;  ///< from a card's edge to its texts
View card(Heading heading, Views content);
/// A row of a card; a click anywhere beside its own buttons runs `onTap`.
View cardRow(View content, Action onTap = {}, const QString& label = {});
/// A button without a frame whose text stands in line with the card's others.
View cardButton(const QString& label, Action onClick, const QString& icon = {});
inline Text dimText(QString text) { return {std::move(text), type::small.sized(13.5), color::dim}; }
/// Rings the customer; disabled without a phone number.
View callButton(QWidget* page, const QString& customerId, bool isNarrow = false);
View avatar(const QString& person);

/// Shows the Jobs page with this filter.
void showJobs(const QString& filter);
/// Leads to what a card has no room for; nothing when there is none.
View moreInJobs(qsizetype count, const QString& filter);

// ---- the top (top.cpp) ----------------------------------------------------------------------

View searchBar(QWidget* page);
View mainActions(QWidget* page, Action collect);
View greeting(DateTime now);
View viewSwitch(TodayView view);
View headlineRow(const QList<Headline>& headlines, int width);
/// Whether the person who works here has yet to see what this version brings.
bool whatsNewDue();

// ---- the cards ------------------------------------------------------------------------------

// `width` is the card's own.
View needsCard(const Today& today, int width);
View selfCheckInCard(const Today& today, int width);
View receiptsToSendCard(const Today& today);  ///< nothing while there are none
View gettingStartedCard(const Today& today);
View readyCard(const Today& today, int width);
View stagesCard(const Today& today, int width);
View waitingCard(const Today& today);
View checklistCard(const Today& today);
View activityCard(const Today& today);

View benchesCard(const Today& today);
View myBenchCard(const Today& today);
View myQueueCard(const Today& today);
View unassignedCard(const Today& today);

enum class MoneySeries { money, repairs };
/// Only for people who may see reports.
View moneyCard(const Today& today, MoneySeries shown, Handler<MoneySeries> onChanged);

}  // namespace ui
