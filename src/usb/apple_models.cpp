/*
 * Turns the product type that an Apple device reports, such as "iPhone14,5", into the name it is
 * sold under, here "iPhone 13". One function walks a fixed table from top to bottom and, for a
 * type the table lacks, falls back to a text built from what is known of the device.
 */
#include "usb/ios_reader.h"

#include "l10n/l10n.h"

namespace {

// One entry may serve several product types, set apart by single spaces. A type belongs in one
// entry only, since the first entry that lists it wins.
const struct {
    const char *model, *productTypes;
} models[] = {
    {"iPhone 6", "iPhone7,2"},
    {"iPhone 6 Plus", "iPhone7,1"},
    {"iPhone 6s", "iPhone8,1"},
    {"iPhone 6s Plus", "iPhone8,2"},
    {"iPhone SE (1st gen)", "iPhone8,4"},
    {"iPhone 7", "iPhone9,1 iPhone9,3"},
    {"iPhone 7 Plus", "iPhone9,2 iPhone9,4"},
    {"iPhone 8", "iPhone10,1 iPhone10,4"},
    {"iPhone 8 Plus", "iPhone10,2 iPhone10,5"},
    {"iPhone X", "iPhone10,3 iPhone10,6"},
    {"iPhone XS", "iPhone11,2"},
    {"iPhone XS Max", "iPhone11,4 iPhone11,6"},
    {"iPhone XR", "iPhone11,8"},
    {"iPhone 11", "iPhone12,1"},
    {"iPhone 11 Pro", "iPhone12,3"},
    {"iPhone 11 Pro Max", "iPhone12,5"},
    {"iPhone SE (2nd gen)", "iPhone12,8"},
    {"iPhone 12 mini", "iPhone13,1"},
    {"iPhone 12", "iPhone13,2"},
    {"iPhone 12 Pro", "iPhone13,3"},
    {"iPhone 12 Pro Max", "iPhone13,4"},
    {"iPhone 13 mini", "iPhone14,4"},
    {"iPhone 13", "iPhone14,5"},
    {"iPhone 13 Pro", "iPhone14,2"},
    {"iPhone 13 Pro Max", "iPhone14,3"},
    {"iPhone SE (3rd gen)", "iPhone14,6"},
    {"iPhone 14", "iPhone14,7"},
    {"iPhone 14 Plus", "iPhone14,8"},
    {"iPhone 14 Pro", "iPhone15,2"},
    {"iPhone 14 Pro Max", "iPhone15,3"},
    {"iPhone 15", "iPhone15,4"},
    {"iPhone 15 Plus", "iPhone15,5"},
    {"iPhone 15 Pro", "iPhone16,1"},
    {"iPhone 15 Pro Max", "iPhone16,2"},
    {"iPhone 16", "iPhone17,3"},
    {"iPhone 16 Plus", "iPhone17,4"},
    {"iPhone 16 Pro", "iPhone17,1"},
    {"iPhone 16 Pro Max", "iPhone17,2"},
    {"iPhone 16e", "iPhone17,5"},
    {"iPhone 17 Pro", "iPhone18,1"},
    {"iPhone 17 Pro Max", "iPhone18,2"},
    {"iPhone 17", "iPhone18,3"},
    {"iPhone Air", "iPhone18,4"},
    {"iPad (5th gen)", "iPad6,11 iPad6,12"},
    {"iPad (6th gen)", "iPad7,5 iPad7,6"},
    {"iPad (7th gen)", "iPad7,11 iPad7,12"},
    {"iPad (8th gen)", "iPad11,6 iPad11,7"},
    {"iPad (9th gen)", "iPad12,1 iPad12,2"},
    {"iPad (10th gen)", "iPad13,18 iPad13,19"},
    {"iPad mini (6th gen)", "iPad14,1 iPad14,2"},
    {"iPad Air (4th gen)", "iPad13,1 iPad13,2"},
    {"iPad Air (5th gen)", "iPad13,16 iPad13,17"},
    {"iPad Air 11\" (M2)", "iPad14,8 iPad14,9"},
    {"iPad Air 13\" (M2)", "iPad14,10 iPad14,11"},
    {"iPad Pro 11\" (M4)", "iPad16,3 iPad16,4"},
    {"iPad Pro 13\" (M4)", "iPad16,5 iPad16,6"},
};

}  // namespace

QString appleModelName(const QString& productType, const QString& deviceClass) {
    // The types are split and compared as whole words. A plain search within the text would find
    // "iPad13,1" at the start of "iPad13,18" and answer "iPad (10th gen)" instead of "iPad Air
    // (4th gen)".
    for (const auto& [model, types] : models)
        if (QString(types).split(' ').contains(productType)) return model;
    // An unlisted type stays visible beside its class: "iPad" with the type "iPad99,1" reads "iPad
    // (iPad99,1)".
    if (!deviceClass.isEmpty()) return deviceClass + " (" + productType + ')';
    return productType.isEmpty() ? tr("Apple device") : productType;
}
