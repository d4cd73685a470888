#pragma once
#include "insights/business_report.h"

/// One figure of a period by one dimension, the largest first: repairs sold, before credit notes and
/// without tax; money received; or purchases without tax. Labels that differ only in case are one row.
QList<RankedRow> breakdown(const AppStore& store, DateTime from, DateTime to, BreakdownBy by, Measure sortBy = Measure::total);
