#pragma once
#include <QString>

struct AppSettings;
struct BusinessReport;  // insights/business_report.h

/// The same figures as on the printed report, as a CSV text.
QString businessReportCsv(const BusinessReport& report, const AppSettings& settings);
