#pragma once
#include <QMap>
#include <QString>
#include <functional>

/// The number that a member gives a document until the main computer gives the real one.
QString temporaryNumber(const QString& pcId, int counter);
/// `text` with temporary numbers replaced by what `real` returns for them; an empty text leaves one as it is. Those of this PC
/// are known in any case, those of others unless they look like a real number of the series "T".
QString withRealNumbers(const QString& text, const QString& pcId, const std::function<QString(const QString&)>& real);

/// The real numbers that the main computer gave in place of members' temporary ones. An empty folder: kept in memory only.
class NumberMap {
public:
    static constexpr const char* fileName = "shop_numbers.json";
    explicit NumberMap(const QString& folder = {});  ///< throws FileError when a damaged file cannot be copied aside

    QString find(const QString& pcId, const QString& temporary) const;  ///< empty: none yet
    /// Waits for the disk, so that the same number is found again whatever happens next. Throws FileError.
    void add(const QString& pcId, const QMap<QString, QString>& real);

private:
    const QString m_path;
    QMap<QString, QString> m_real;  ///< by the PC's id and the temporary number
};
