#include "link/customer_screens.h"

/// There are no customer screens yet.
QCoro::Task<WebAnswer> answerCustomerScreen(AppStore&, WebRequest) { co_return {.status = 404}; }
