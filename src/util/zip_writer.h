#pragma once
#include <zip.h>

#include <QList>
#include <atomic>
#include <exception>
#include <memory>

#include "util/files.h"

/// Something that was to go into the archive cannot be read; libzip does not say what.
class ZipSourceError : public FileError {
    using FileError::FileError;
};

/// Writes a zip straight into a file, of which only small pieces are in memory. What goes wrong is a FileError.
class ZipWriter {
public:
    enum class Packing { smaller, asItIs };

    explicit ZipWriter(FileReplacement& file, const std::atomic_bool* stop = nullptr);  ///< `stop`: give up once it is true
    ZipWriter(const ZipWriter&) = delete;

    void add(const QString& name, const QByteArray& content, Packing packing = Packing::smaller);
    void addFile(const QString& name, const QString& path);  ///< as it is
    /// Writes all that was added. Whether the file takes its place is for the caller to say.
    void finish();

private:
    static zip_int64_t call(void* self, void* data, zip_uint64_t size, zip_source_cmd_t command);
    zip_int64_t answer(void* data, zip_uint64_t size, zip_source_cmd_t command);
    void add(const QString& name, zip_source_t* source, Packing packing);

    FileReplacement& m_file;
    const std::atomic_bool* m_stop;
    zip_error_t m_error;
    std::exception_ptr m_failure;
    QList<QByteArray> m_contents;  ///< libzip reads them in finish()
    std::unique_ptr<zip_t, decltype(&zip_discard)> m_zip{nullptr, &zip_discard};
};
