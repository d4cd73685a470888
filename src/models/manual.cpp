#include "models/manual.h"

#include "models/record_codec.h"
#include "util/joined.h"

template <>
struct Codec<ManualEntry> {
    static ManualEntry blank() { return {.id = {}, .addedAt = {}}; }
    static constexpr auto fields = std::tuple(field("id", &ManualEntry::id, StoredId), field("title", &ManualEntry::title),
                                              field("brand", &ManualEntry::brand), field("model", &ManualEntry::model),
                                              field("file", &ManualEntry::file, OmitDefault | Media),
                                              field("url", &ManualEntry::url), field("addedAt", &ManualEntry::addedAt));
};
TL_CODEC(ManualEntry)

QString ManualEntry::scope() const { return joined({brand, model}, " "); }

QString ManualEntry::norm(const QString& text) {
    QString norm = text.toLower();
    for (QChar& c : norm)
        if (!((c >= u'a' && c <= u'z') || (c >= u'0' && c <= u'9') || c == u'+')) c = u' ';
    return norm.simplified();
}

bool ManualEntry::isOfModel(const QString& deviceModel) const {
    const QString own = norm(model);
    return !own.isEmpty() && own == norm(deviceModel);
}

bool ManualEntry::matches(const QString& deviceBrand, const QString& deviceModel) const {
    const QString ownBrand = norm(brand), ownModel = norm(model), wanted = norm(deviceModel);
    if (!ownBrand.isEmpty() && ownBrand != norm(deviceBrand)) return false;
    // A model's name stands for its variants, and a variant for a device that was recorded without.
    return ownModel.isEmpty() || wanted == ownModel || wanted.startsWith(ownModel + ' ') || ownModel.startsWith(wanted + ' ');
}
