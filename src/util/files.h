#pragma once
#include <QByteArray>
#include <QFile>
#include <QString>
#include <filesystem>
#include <stdexcept>

/// A file operation that the system refused; what() says what and why, in UTF-8.
class FileError : public std::runtime_error {
public:
    FileError(const QString& path, const QString& reason);
    QString message() const { return QString::fromUtf8(what()); }
    bool isDenied() const { return m_denied; }  ///< for want of a right
    bool isInUse() const { return m_inUse; }    ///< another program has the file open; only Windows minds
    bool isDiskFull() const { return m_diskFull; }

private:
    bool m_denied, m_inUse, m_diskFull;
};

struct WriteOptions {
    QString temporary;       ///< where the text is written first, in the same folder; empty: a name of its own
    bool ownerOnly = false;  ///< nobody but the user who runs the program may read it
};

/// A large file that takes the place of another once all of it is written.
class FileReplacement {
public:
    explicit FileReplacement(const QString& path, const WriteOptions& options = {});
    ~FileReplacement();  ///< without commit() the old file stays as it was
    QFile& file() { return m_file; }
    void write(QByteArrayView content);
    void finish();  ///< waits until the disk has it all; commit() is quick then
    void commit();
    void commitAs(const QString& path);  ///< beside the file, which stays

private:
    const QString m_path;
    QFile m_file;
    bool m_committed = false;
};

/// Replaces a file as a whole: whoever reads it, also after a power cut, finds
/// the old content or the new. Throws FileError and then leaves the old file as it was.
void writeFile(const QString& path, const QByteArray& content, const WriteOptions& options = {});
QByteArray readFile(const QString& path);  ///< throws FileError, also when not all of it can be read
/// Adds to an open file. Throws FileError, also when only a part had room.
void writeAll(QFile& file, QByteArrayView content);
/// Waits until the disk has what was written to an open file. Throws FileError.
void syncToDisk(QFile& file);
/// The same for all files of a folder, in one go where the system can. Throws FileError.
void syncFilesIn(const QString& folder);
/// Moves a file over another, as one step within a disk. Throws FileError, also when another program
/// does not let go of one of them within two seconds.
void replaceFile(const QString& from, const QString& to);

/// The text as a name that every system accepts for a file: what is forbidden becomes "_".
QString safeFileName(const QString& name);

std::filesystem::path nativePath(const QString& path);
