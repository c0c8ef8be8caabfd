// Handles for files.
//
// A table of 49 files, numbered from 1. Opening and closing are guarded, so no two threads get one handle; an open
// handle belongs to whoever uses it. Each opening of a file in memory has a handle and a place of its own; the last one
// keeps its handle while it is closed, since it keeps the file. Handles above the table are those of the file-manager
// module.
#include "Ground/file_layer.h"

#include <array>
#include <memory>
#include <mutex>

#include "Ground/file_manager.h"
#include "Ground/guard.h"
#include "Ground/memory_file.h"
#include "Ground/plain_file.h"
#include "Ground/retry.h"
#include "Ground/text.h"
#include "Platform/locks.h"
#include "zovfile.h"

namespace {

constexpr int32_t READ_BIT = 2, WRITE_BIT = 4;

struct OpenFile {
    bool taken = false;
    bool isClosed = false; // and keeps a file in memory
    int32_t mode = 0;
    std::string name;
    PlainFile plain;
    std::unique_ptr<MemoryFile> memory;

    void release()
    {
        plain.close();
        memory.reset();
        name.clear();
        taken = false;
    }
};

struct FileTable {
    platform::Mutex mutex; // guards `taken`, names and the files in memory as such
    std::array<OpenFile, FileManager::FIRST_HANDLE> files;

    // Any of its openings but one.
    OpenFile *memory_file(const std::string &name, const OpenFile *besides = nullptr)
    {
        for (OpenFile &file : files)
            if (file.memory && file.name == name && &file != besides)
                return &file;
        return nullptr;
    }

    OpenFile *take_free(const std::string &name, int32_t mode)
    {
        for (uint32_t handle = 1; handle < files.size(); ++handle)
            if (OpenFile &file = files[handle]; !file.taken) {
                file.taken = true;
                file.isClosed = false;
                file.name = name;
                file.mode = mode;
                return &file;
            }
        return nullptr;
    }

    uint32_t handle_of(const OpenFile *file) const { return static_cast<uint32_t>(file - files.data()); }
};

FileTable &table()
{
    static FileTable &files = *new FileTable;
    return files;
}

// Null for a handle that is not in use.
OpenFile *find(uint32_t handle)
{
    static FileTable &files = table();
    if (handle >= files.files.size() || !files.files[handle].taken)
        return nullptr;
    return &files.files[handle];
}

const FileManager *manager_of(uint32_t handle)
{
    return handle >= FileManager::FIRST_HANDLE ? FileManager::loaded() : nullptr;
}

ZOVERR record(ZOVERR code, const std::string &name) { return ZovSetError(code, 0, name.c_str()); }

// Null when there is no such file, and none can be made.
std::unique_ptr<MemoryFile> new_memory_file(const std::string &name, int32_t mode)
{
    auto memory = std::make_unique<MemoryFile>();
    const bool good = mode == ZOV_READ ? memory->view(name) : mode != ZOV_READ_WRITE;
    return good ? std::move(memory) : nullptr;
}

ZOVERR open_in_memory(const std::string &name, int32_t mode, uint32_t *handle)
{
    FileTable &files = table();
    std::lock_guard lock(files.mutex);
    OpenFile *file = files.memory_file(name);
    if (file && file->isClosed) {
        file->isClosed = false;
        file->mode = mode;
        file->memory->rewind();
    } else {
        const bool shared = file && !file->memory->is_view();
        auto memory = shared ? file->memory->open_again() : new_memory_file(name, mode);
        if (!memory || !(file = files.take_free(name, mode)))
            return record(ZOV_FILE_OPEN, name);
        file->memory = std::move(memory);
    }
    *handle = files.handle_of(file);
    return ZovSetError(ZOV_OK, 0, "");
}

ZOVERR open_plain(const std::string &name, int32_t mode, uint32_t *handle)
{
    FileTable &files = table();
    OpenFile *file;
    {
        std::lock_guard lock(files.mutex);
        file = files.take_free(name, mode);
    }
    if (!file)
        return record(ZOV_FILE_OPEN, name);
    ZOVERR code = with_retries([&] { return file->plain.open(name, mode); });
    if (code != ZOV_OK) {
        std::lock_guard lock(files.mutex);
        file->release();
        return record(code, name);
    }
    *handle = files.handle_of(file);
    return ZovSetError(ZOV_OK, 0, "");
}

ZOVERR open_file(const std::string &name, int32_t mode, uint32_t *handle)
{
    if (mode != ZOV_READ && mode != ZOV_WRITE_CREATE && mode != ZOV_READ_WRITE && mode != ZOV_READ_WRITE_CREATE)
        return record(ZOV_FILE_MODE, name);
    if (name[0] == '*')
        return open_in_memory(name, mode, handle);
    if (const FileManager *manager = FileManager::loaded())
        return record(with_retries([&] { return manager->open(name.c_str(), mode, handle); }), name);
    return open_plain(name, mode, handle);
}

// A failed write goes on with the bytes that are left when the host asks for another attempt.
template <class Write>
ZOVERR write_with_retries(const void *data, uint32_t count, uint32_t &done, Write write)
{
    done = 0;
    return with_retries([&] {
        uint32_t part = 0;
        ZOVERR code = write(static_cast<const uint8_t *>(data) + done, count - done, part);
        done += part;
        return code;
    });
}

} // namespace

void ZovFileLayerStart() { FileManager::load(); }

void ZovFileLayerStop()
{
    {
        FileTable &files = table();
        std::lock_guard lock(files.mutex);
        for (OpenFile &file : files.files)
            if (file.memory)
                file.release();
    }
    FileManager::unload();
}

bool remove_memory_file(const std::string &name)
{
    FileTable &files = table();
    std::lock_guard lock(files.mutex);
    const bool exists = files.memory_file(name);
    while (OpenFile *file = files.memory_file(name))
        file->release();
    return exists;
}

void rename_memory_file(const std::string &from, const std::string &to)
{
    FileTable &files = table();
    std::lock_guard lock(files.mutex);
    while (OpenFile *old = files.memory_file(to)) {
        old->name.clear(); // whoever reads it may go on
        if (old->isClosed)
            old->release();
    }
    while (OpenFile *file = files.memory_file(from))
        file->name = to;
}

ZOVERR ZovOpen(const char *name, int32_t mode, uint32_t *handle)
{
    if (!name || !handle)
        return ZovSetError(ZOV_NULL_POINTER, 0, "");
    *handle = 0;
    return guarded([&] { return open_file(name, mode, handle); });
}

ZOVERR ZovOpenAtOffset(uint32_t handle, int32_t offset, uint32_t *view)
{
    if (!view)
        return ZovSetError(ZOV_NULL_POINTER, 0, "");
    *view = 0;
    const FileManager *manager = FileManager::loaded();
    return ZovSetError(manager ? manager->openAtOffset(handle, offset, view) : ZOV_MODULE_NOT_FOUND, 0, "");
}

ZOVERR ZovRead(uint32_t handle, void *buffer, uint32_t count, uint32_t *done)
{
    uint32_t unused;
    uint32_t &got = done ? *done : unused;
    got = 0;
    if (!buffer && count)
        return ZOV_NULL_POINTER;
    OpenFile *file = find(handle);
    if (!file) {
        const FileManager *manager = manager_of(handle);
        return ZovSetError(manager ? manager->read(handle, buffer, count, &got) : ZOV_FILE_READ, 0, nullptr);
    }
    ZOVERR code = !(file->mode & READ_BIT) ? ZOV_FILE_READ
                  : file->memory           ? file->memory->read(buffer, count, got)
                                           : file->plain.read(buffer, count, got);
    return code == ZOV_OK ? code : record(code, file->name);
}

ZOVERR ZovWrite(uint32_t handle, const void *data, uint32_t count, uint32_t *done)
{
    uint32_t unused;
    uint32_t &put = done ? *done : unused;
    put = 0;
    OpenFile *file = find(handle);
    if (!file) {
        const FileManager *manager = manager_of(handle);
        return ZovSetError(!manager ? ZOV_FILE_WRITE
                                    : write_with_retries(data, count, put,
                                                         [&](const void *from, uint32_t rest, uint32_t &part) {
                                                             return manager->write(handle, from, rest, &part);
                                                         }),
                           0, nullptr);
    }
    ZOVERR code;
    if (!(file->mode & WRITE_BIT))
        code = ZOV_FILE_WRITE;
    else if (file->memory)
        code = file->memory->write(data, count, put);
    else
        code = write_with_retries(data, count, put, [&](const void *from, uint32_t rest, uint32_t &part) {
            return file->plain.write(from, rest, part);
        });
    return code == ZOV_OK ? code : record(code, file->name);
}

ZOVERR ZovWriteString(uint32_t handle, const char *text)
{
    return text ? ZovWrite(handle, text, static_cast<uint32_t>(strlen(text)), nullptr) : ZOV_NULL_POINTER;
}

ZOVERR ZovSeek(uint32_t handle, int32_t offset, int32_t origin)
{
    OpenFile *file = find(handle);
    if (!file) {
        const FileManager *manager = manager_of(handle);
        return manager ? manager->seek(handle, offset, origin) : ZovSetError(ZOV_FILE_SEEK, 0, nullptr);
    }
    ZOVERR code = file->memory ? file->memory->seek(offset, origin) : file->plain.seek(offset, origin);
    return code == ZOV_OK ? code : record(code, file->name);
}

ZOVERR ZovTell(uint32_t handle, uint32_t *position)
{
    if (!position)
        return ZOV_NULL_POINTER;
    OpenFile *file = find(handle);
    if (!file) {
        const FileManager *manager = manager_of(handle);
        return manager ? manager->tell(handle, position) : ZOV_FILE_TELL;
    }
    if (!file->memory)
        return file->plain.tell(*position);
    *position = file->memory->position();
    return ZOV_OK;
}

ZOVERR ZovGetFileSize(uint32_t handle, uint32_t *size)
{
    if (!size)
        return ZOV_NULL_POINTER;
    OpenFile *file = find(handle);
    if (!file) {
        const FileManager *manager = manager_of(handle);
        return manager ? manager->size(handle, size) : ZOV_FILE_SEEK;
    }
    if (!file->memory)
        return file->plain.size(*size);
    *size = file->memory->size();
    return ZOV_OK;
}

int32_t ZovEOF(uint32_t handle)
{
    uint32_t position, size;
    return ZovTell(handle, &position) != ZOV_OK || ZovGetFileSize(handle, &size) != ZOV_OK || position >= size;
}

ZOVERR ZovClose(uint32_t handle)
{
    OpenFile *file = find(handle);
    if (!file) {
        const FileManager *manager = manager_of(handle);
        return manager ? manager->close(handle) : ZOV_OK;
    }
    const ZOVERR code = file->plain.close();
    if (code != ZOV_OK)
        record(code, file->name);
    FileTable &files = table();
    std::lock_guard lock(files.mutex);
    const bool keepsFile = file->memory && !file->memory->is_view() && !file->name.empty();
    file->isClosed = keepsFile && !files.memory_file(file->name, file);
    if (!file->isClosed)
        file->release();
    return code;
}

ZOVERR ZovGetMemFilePtr(uint32_t handle, void **data, uint32_t *size)
{
    OpenFile *file = find(handle);
    if (data && size && manager_of(handle) && FileManager::streams.memory)
        return FileManager::streams.memory(handle, data, size);
    if (!data || !size || !file || !file->memory)
        return ZOV_FILE_ACCESS;
    *data = file->memory->data();
    *size = file->memory->size();
    return ZOV_OK;
}

ZOVERR ZovGetMemFilePtr(const char *name, void **data, uint32_t *size)
{
    FileTable &files = table();
    std::lock_guard lock(files.mutex);
    OpenFile *file = name ? files.memory_file(name) : nullptr;
    return file ? ZovGetMemFilePtr(files.handle_of(file), data, size) : ZOV_FILE_ACCESS;
}
