#include "util/zip_writer.h"

namespace {

/// Of 1 to 9: a shop's data take half the time of the usual 6, and a megabyte or two more.
constexpr int deflateLevel = 3;

}  // namespace

ZipWriter::ZipWriter(FileReplacement& file, const std::atomic_bool* stop) : m_file(file), m_stop(stop) {
    zip_error_init(&m_error);
    zip_error_t error;
    zip_error_init(&error);
    zip_source_t* source = zip_source_function_create(&ZipWriter::call, this, &error);
    m_zip.reset(source ? zip_open_from_source(source, ZIP_CREATE | ZIP_TRUNCATE, &error) : nullptr);
    if (m_zip) return;
    const QString reason = zip_error_strerror(&error);
    zip_source_free(source);
    throw FileError(file.file().fileName(), reason);
}

void ZipWriter::add(const QString& name, const QByteArray& content, Packing packing) {
    m_contents << content;
    add(name, zip_source_buffer(m_zip.get(), content.constData(), zip_uint64_t(content.size()), 0), packing);
}

void ZipWriter::addFile(const QString& name, const QString& path) {
    const std::u8string native = nativePath(path).u8string();
    add(name, zip_source_file(m_zip.get(), reinterpret_cast<const char*>(native.c_str()), 0, -1), Packing::asItIs);
}

void ZipWriter::add(const QString& name, zip_source_t* source, Packing packing) {
    const zip_int32_t method = packing == Packing::smaller ? ZIP_CM_DEFLATE : ZIP_CM_STORE;
    const zip_int64_t index = source ? zip_file_add(m_zip.get(), name.toUtf8(), source, ZIP_FL_ENC_UTF_8) : -1;
    if (index >= 0 && zip_set_file_compression(m_zip.get(), zip_uint64_t(index), method, deflateLevel) == 0) return;
    const QString reason = zip_strerror(m_zip.get());
    if (index < 0) zip_source_free(source);
    throw FileError(name, reason);
}

void ZipWriter::finish() {
    if (zip_close(m_zip.get()) == 0) {
        std::ignore = m_zip.release();
        return;
    }
    if (m_failure) std::rethrow_exception(m_failure);
    throw ZipSourceError(m_file.file().fileName(), zip_strerror(m_zip.get()));
}

zip_int64_t ZipWriter::call(void* self, void* data, zip_uint64_t size, zip_source_cmd_t command) {
    ZipWriter& writer = *static_cast<ZipWriter*>(self);
    try {
        return writer.answer(data, size, command);
    } catch (...) {
        writer.m_failure = std::current_exception();
        zip_error_set(&writer.m_error, ZIP_ER_WRITE, 0);
        return -1;
    }
}

zip_int64_t ZipWriter::answer(void* data, zip_uint64_t size, zip_source_cmd_t command) {
    QFile& file = m_file.file();
    switch (command) {
        case ZIP_SOURCE_SUPPORTS:
            return ZIP_SOURCE_SUPPORTS_WRITABLE;
        case ZIP_SOURCE_STAT:
            zip_error_set(&m_error, ZIP_ER_READ, ENOENT);  // there is no archive yet
            return -1;
        case ZIP_SOURCE_ERROR:
            return zip_error_to_data(&m_error, data, size);
        case ZIP_SOURCE_WRITE:
            if (m_stop && *m_stop) throw FileError(file.fileName(), "The program ends");
            m_file.write({static_cast<const char*>(data), qsizetype(size)});
            return zip_int64_t(size);
        case ZIP_SOURCE_TELL_WRITE:
            return file.pos();
        case ZIP_SOURCE_SEEK_WRITE: {
            const zip_int64_t to =
                zip_source_seek_compute_offset(quint64(file.pos()), quint64(file.size()), data, size, &m_error);
            return to >= 0 && file.seek(to) ? 0 : -1;
        }
        case ZIP_SOURCE_BEGIN_WRITE:
        case ZIP_SOURCE_COMMIT_WRITE:
        case ZIP_SOURCE_ROLLBACK_WRITE:
        case ZIP_SOURCE_FREE:
            return 0;
        default:
            zip_error_set(&m_error, ZIP_ER_OPNOTSUPP, 0);
            return -1;
    }
}
