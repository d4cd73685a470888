#pragma once
#include <QCoroTask>
#include <boost/json.hpp>

/// What the PC on which the program runs tells of itself: system, memory, drives, battery, protection. Every system has
/// a reader of its own for it; all give the same names, and leave out what they cannot know. Throws ShopError.
QCoro::Task<boost::json::object> readPcFacts();

/// The object in what a system's tool printed. Throws ShopError when there is none.
boost::json::object factsIn(const QString& output, const QString& errors);

/// What PowerShell is asked, and the facts in its answers.
QString windowsScript();
boost::json::object windowsFacts(const boost::json::object& answers);
