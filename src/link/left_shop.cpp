#include "link/left_shop.h"

#include <QDir>

#include "models/json_read.h"
#include "util/files.h"
#include "util/json.h"
#include "util/json_writer.h"

static QString pathIn(const QString& folder) { return QDir(folder).filePath("shop_unsent.json"); }

void LeftShop::keep(const QString& folder) const {
    JsonWriter out;
    out.beginObject();
    out.key("shopId").value(shopId);
    if (!edits.isEmpty()) out.key("edits").raw(std::string_view(edits));
    out.key("media").value(media);
    out.endObject();
    writeFile(pathIn(folder), out.take(), {.ownerOnly = true});
}

LeftShop LeftShop::keptIn(const QString& folder) {
    QFile file(pathIn(folder));
    if (!file.open(QFile::ReadOnly)) return {};
    try {
        const boost::json::value stored = parseJson(std::string_view(file.readAll()));
        const boost::json::object& left = stored.as_object();
        const boost::json::value* edits = left.if_contains("edits");
        return {models::text(left.if_contains("shopId")), edits ? jsonText(*edits) : QByteArray(),
                models::texts(left.if_contains("media"))};
    } catch (const std::exception& error) {
        qWarning("shop link: %s: %s", qUtf8Printable(file.fileName()), error.what());
        return {};
    }
}

void LeftShop::forget(const QString& folder) { QFile::remove(pathIn(folder)); }
