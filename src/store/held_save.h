#pragma once
#include "store/data_folder.h"

/// A save that another program kept from replacing the data file. It stays beside that, and the next start goes on from it.
/// Where somebody else changed the data first, it lies in the backups together with the data file that it was to replace: by
/// that one knows what was done since. Like all of the data folder, workers handle it.
class HeldSave {
public:
    HeldSave() = default;                                       ///< none
    HeldSave(const QString& dataFile, const QString& writeId);  ///< of the data file with this id
    /// Reads it in place of the data file, if there is one of that.
    static HeldSave takeInto(LoadedData& loaded, const QString& dataFile);

    bool isNone() const { return m_path.isEmpty(); }
    const QString& path() const { return m_path; }
    void keepFormer(const QString& dataFile) const;  ///< as it is now. Throws FileError
    void remove() const;

    // In the backups.
    /// All but this one go there: somebody else's work came before them.
    void putOthersAside(const QString& dataFile) const;
    static QList<HeldSave> aside();
    std::pair<ShopData, ShopData> read() const;  ///< what it was to replace, and what it holds. Throws FileError or JsonError
    void settle() const;                         ///< it stays there, but nobody is told of it any more

    bool operator==(const HeldSave&) const = default;

private:
    explicit HeldSave(const QString& path) : m_path(path) {}
    QString former() const { return m_path + ".before"; }

    QString m_path;
};

/// How backups of work begin that could not be saved.
inline const QString kUnsavedBackup = "tinkerloft-not-saved-";
/// Their names, but for the held saves, which are told by themselves.
QStringList backupsOfUnsaved();
