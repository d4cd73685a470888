#pragma once
#include <QCoroTask>
#include <QStringList>

class AppStore;

/// The shop's records as spreadsheets, for the accountant and for whoever moves on to another program. They need the
/// right to see reports.
struct Spreadsheet {
    QString fileName;
    QString csv;
};
QList<Spreadsheet> buildSpreadsheets(const AppStore& store);

/// Writes them into a new folder within this one, named after the moment. The paths of the files; throws FileError.
QCoro::Task<QStringList> writeSpreadsheets(const AppStore& store, QString directory);
