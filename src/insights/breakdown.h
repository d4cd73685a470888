#pragma once
#include "insights/business_report.h"

/// One figure of a period by one dimension, the largest first: repairs sold, before credit notes and
/// without tax; money received; or purchases without tax. Customers are told apart by their record, all else by its label.
QList<RankedRow> breakdown(const AppStore& store, DateTime from, DateTime to, BreakdownBy by, Measure sortBy = Measure::total);
