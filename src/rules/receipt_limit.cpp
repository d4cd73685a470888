#include "rules/receipt_limit.h"

#include <QHash>

double receiptLimitIn(const QString& countryCode) {
    static const QHash<QString, double> limits{{"AT", 400},  {"AU", 1000}, {"BE", 100}, {"CH", 400}, {"CZ", 10'000},
                                               {"DE", 250},  {"DK", 3000}, {"ES", 400}, {"FI", 400}, {"FR", 150},
                                               {"GB", 250},  {"IE", 100},  {"IT", 400}, {"LU", 100}, {"NL", 100},
                                               {"NO", 1000}, {"PL", 450},  {"PT", 100}, {"SE", 4000}};
    return limits.value(countryCode, 0);
}
