#pragma once
#include <QString>
#include <functional>

/// Where this user's shop lies. Earlier versions named the folder after the maker and the product, as Windows' file
/// properties show them: who comes from one finds the shop as it was.
QString dataFolder();

// Folders that people see.

/// A folder of the program among the user's documents, made when it is missing. Where Windows protects these, or they lie on
/// a server that is off, it isn't there; writing into it tells so, and one can still choose another.
QString programFolder(const QString& name);
/// Where every backup goes.
QString backupsFolder();

/// The folder for a second copy of the automatic backups; empty: none is wanted.
/// Each PC has its own, so it is no setting of the shop: the program's shell knows it and says where to ask.
QString backupCopyFolder();
void setBackupCopyFolder(std::function<QString()> folder);
