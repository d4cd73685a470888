#include "util/ids.h"

#include <random>
#include "util/date_time.h"

namespace {

/// Seeded anew in each thread: documents and scans make ids too.
std::mt19937& rng() {
    thread_local std::mt19937 generator = [] {
        std::random_device device;
        std::seed_seq seed{device(), device(), device(), device()};
        return std::mt19937(seed);
    }();
    return generator;
}

}  // namespace

QString newId() {
    std::uniform_int_distribution<qint64> random(0, 0x7ffffffe);
    return QString::number(DateTime::now().micros(), 36) + QString::number(random(rng()), 36);
}

QString plainCode(const QString& typed) {
    return typed.toUpper().removeIf([](QChar c) { return !(c >= u'A' && c <= u'Z') && !(c >= u'0' && c <= u'9'); });
}
