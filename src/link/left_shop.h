#pragma once
#include <QStringList>

/// What a PC had done for its shop and could not send before it was taken out. It comes along when the PC joins that shop again.
struct LeftShop {
    QString shopId;
    QByteArray edits;   ///< as MemberSync::unsent() has them; none: every record was sent
    QStringList media;  ///< files that the main computer didn't get

    bool isEmpty() const { return edits.isEmpty() && media.isEmpty(); }
    void keep(const QString& folder) const;  ///< throws FileError
    static LeftShop keptIn(const QString& folder);
    static void forget(const QString& folder);
};
