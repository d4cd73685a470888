#pragma once
#include "reports/finished_document.h"

class AppStore;
struct BusinessReport;  // insights/business_report.h

/// The figures of a period for the owner and the accountant.
FinishedDocument businessReportPaper(const AppStore& store, const BusinessReport& report);
