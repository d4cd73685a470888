#pragma once
#include "models/record_json.h"
#include "util/date_time.h"
#include "util/ids.h"

/// A service document: a stored file or a web link, for a model, a brand or every device.
struct ManualEntry {
    QString id = newId();
    QString title;
    QString brand;
    QString model;
    QString file;  ///< media file name; empty for a link
    QString url;
    DateTime addedAt = DateTime::now();

    bool isLink() const { return file.isEmpty() && !url.isEmpty(); }
    QString scope() const;  ///< "Brand Model", as far as given
    bool matches(const QString& deviceBrand, const QString& deviceModel) const;
    bool isOfModel(const QString& deviceModel) const;  ///< of this very one, not of a variant of it

    /// The form in which brands and models are compared: "iPhone 13 Pro-Max" gives "iphone 13 pro max".
    static QString norm(const QString& text);

    TL_RECORD(ManualEntry);
};

TL_RECORD_WRITER(ManualEntry);
