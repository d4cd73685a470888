/*
 * Tells which members apart from the main computer may hold unknown work of a day, and carries
 * their list through a message as parallel lists.
 */
#include "link/apart_pcs.h"

#include "models/json_read.h"

QStringList apartOn(DateTime day, const QList<ApartPc>& pcs) {
    QStringList names;
    // One closed on Tuesday evening is left out for Tuesday but named for Wednesday.
    for (const ApartPc& pc : pcs)
        if (!pc.closedAt || *pc.closedAt < day.startOfDay()) names << pc.name;
    return names;
}

void writeApart(JsonWriter& json, const char* names, const QList<ApartPc>& pcs) {
    QStringList open, closed;
    QList<qint64> closedAt;
    for (const ApartPc& pc : pcs) {
        (pc.closedAt ? closed : open) << pc.name;
        // Goes in the same order as the closed names, since apartIn() pairs them by index.
        if (pc.closedAt) closedAt << pc.closedAt->micros();
    }
    json.key(names).value(open);
    json.key("closed").value(closed);
    write(json.key("closedAt"), closedAt);
}

QList<ApartPc> apartIn(const Message& message, const char* names) {
    QList<ApartPc> pcs;
    for (const QString& name : models::texts(message.find(names))) pcs << ApartPc{name, {}};
    const QStringList closed = models::texts(message.find("closed"));
    const QList<qint64> closedAt = message.numbers("closedAt");
    // A name without a time, or a time without a name, is dropped.
    for (qsizetype i = 0; i < std::min(closed.size(), closedAt.size()); ++i)
        pcs << ApartPc{closed[i], DateTime::fromMicros(closedAt[i])};
    return pcs;
}
