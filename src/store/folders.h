#pragma once
#include <QString>
#include <functional>

// Folders that people see, unlike the data folder.

/// A folder of the program among the user's documents, made when it is missing. Throws FileError.
QString programFolder(const QString& name);
/// Where every backup goes.
QString backupsFolder();

/// The folder for a second copy of the automatic backups; empty: none is wanted.
/// Each PC has its own, so it is no setting of the shop: the program's shell knows it and says where to ask.
QString backupCopyFolder();
void setBackupCopyFolder(std::function<QString()> folder);
