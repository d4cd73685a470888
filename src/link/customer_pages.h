#pragma once
#include <QHash>

#include "models/settings.h"

// The pages that customers see in a browser, as HTML. All that comes from people is shown as text.

using CheckInForm = QHash<QString, QString>;

QString boardPage(const AppSettings& settings);
QString screenPage(const AppSettings& settings);
/// With an error the form comes back as it was filled in.
QString checkInPage(const AppSettings& settings, const QString& error = {}, const CheckInForm& form = {});
QString thanksPage(const AppSettings& settings);
