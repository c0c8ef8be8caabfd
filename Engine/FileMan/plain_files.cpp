// Streams in files, storages in folders.
//
// Small reads take from a block that is read ahead, where nobody else may write meanwhile. Writes go to the system at
// once: what a host has written outlives it, and other programs see it. The position is the handle's own, so that a forked
// child that reads does not move its parent's.
#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <thread>
#include <utility>

#include "FileMan/manager.h"
#include "Platform/files.h"
#include "Platform/folders.h"
#include "Platform/successor.h"

namespace {

using platform::Entry;

struct CNormalFileHandle : CFileHandle {
    using CFileHandle::CFileHandle;
    ~CNormalFileHandle() override
    {
        if (file >= 0)
            platform::close_file(file);
    }

    int file = -1;          // none for a folder
    int64_t position = 0;   // -1 for a pipe or a device without positions
    bool hasClones = false; // which may write while others keep out

    // Bytes from the position on: [next, end) of the block.
    std::unique_ptr<char[]> ahead;
    uint32_t next = 0, end = 0;
};

constexpr uint32_t AHEAD = 64 << 10;

std::string without_end(const std::string &folder)
{
    return folder.size() > 1 ? folder.substr(0, folder.size() - 1) : folder;
}

class CNormalFile : public CFMFile {
public:
    CNormalFile() : CFMFile("CNormalFile") {}

    HandlePtr Open(const CFMPath &path, uint32_t mode, const ErrorPtr &errors) override
    {
        if (mode & FM_CREATE_PATH)
            MakeFolders(path, *errors);
        auto element = std::make_shared<CNormalFileHandle>(*this, path.Text(), mode, path.Kind(), errors);
        if (path.IsStream())
            openFile(*element, path.FileName(), mode, *errors, "OpenStream");
        else
            openFolder(path, mode, *errors);
        return element;
    }

    void Close(CFileHandle &element) override
    {
        if (element.isLocked && element.maker.is_here()) // a forked child may have a copy
            platform::unlock_file(mine(element).file);
        if (const int file = std::exchange(mine(element).file, -1); file >= 0)
            check(platform::close_file(file) == 0, element, "Close");
    }

    bool IsExistingStream(const CFMPath &path) override { return platform::entry_at(path.FileName()) == Entry::FILE; }
    bool IsExistingStorage(const CFMPath &path) override
    {
        return platform::entry_at(path.FileName()) == Entry::FOLDER;
    }

    void Remove(const CFMPath &path, bool force, CFMError &record) override
    {
        if (path.IsStream())
            removeFile(path.FileName(), force, true, record, "Remove");
        else
            removeTree(path.FileName(), force, record);
    }

    void Replace(const CFMPath &path, CFMError &record, const Fill &fill) override
    {
        MakeFolders(path, record);
        CNormalFileHandle stream(*this, path.Text(), FM_READ_WRITE | FM_CREATE, path.Kind(), borrowed(record));
        platform::Successor next(path.FileName());
        check(next.begin(), stream, "OpenStream");
        openFile(stream, next.name(), stream.mode, record, "OpenStream");
        fill(stream);
        Close(stream);
        check(next.take_place(), stream, "Copy");
    }

    bool MoveStream(const CFMPath &to, const CFMPath &from) override
    {
        const std::string source = from.FileName(), target = to.FileName();
        const auto can_go = [](const std::string &path) {
            return platform::is_plain_file(path) && !platform::is_link(path) && !platform::is_write_protected(path);
        };
        return can_go(source) &&
               (can_go(target) || (!platform::is_link(target) && platform::entry_at(target) == Entry::NONE)) &&
               platform::put_in_place(source, target);
    }

    uint32_t Read(CFileHandle &handle, void *buffer, uint32_t count) override
    {
        CNormalFileHandle &stream = mine(handle);
        char *const target = static_cast<char *>(buffer);
        uint32_t done = takeAhead(stream, target, count);
        if (done < count && count < AHEAD && handle.mode & (FM_DENY_WRITE | FM_EXCLUSIVE) && !stream.hasClones) {
            if (!stream.ahead)
                stream.ahead = std::make_unique_for_overwrite<char[]>(AHEAD);
            stream.next = 0;
            stream.end = readFile(stream, stream.ahead.get(), AHEAD);
            done += takeAhead(stream, target + done, count - done);
        } else if (done < count) {
            const uint32_t rest = readFile(stream, target + done, count - done);
            moveBy(stream, rest);
            done += rest;
        }
        return done;
    }

    uint32_t Write(CFileHandle &handle, const void *data, uint32_t count) override
    {
        CNormalFileHandle &stream = mine(handle);
        dropAhead(stream);
        const bool isAppended = handle.mode & FM_APPEND;
        size_t done;
        const bool isWritten = platform::write_file(stream.file, data, count, isAppended ? -1 : stream.position, done);
        const int reason = errno;
        if (isAppended)
            stream.position = platform::seek_in_file(stream.file, 0, 1);
        else
            moveBy(stream, done);
        errno = reason;
        check(isWritten, handle, "Write");
        return uint32_t(done);
    }

    uint64_t Seek(CFileHandle &stream, int64_t offset, uint32_t origin) override
    {
        if (origin > 2)
            return 0;
        CNormalFileHandle &handle = mine(stream);
        const int64_t start = origin == 1 ? handle.position : origin == 2 ? platform::file_size(handle.file) : 0;
        const bool isPossible = handle.position >= 0 && start >= 0 && start + offset >= 0;
        if (!isPossible)
            errno = handle.position < 0 ? ESPIPE : EINVAL;
        check(isPossible, stream, "Seek");
        if (start + offset != handle.position)
            dropAhead(handle);
        return uint64_t(handle.position = start + offset);
    }

    uint64_t GetSize(CFileHandle &stream) override
    {
        const int64_t size = platform::file_size(mine(stream).file);
        check(size >= 0, stream, "GetSize");
        return uint64_t(size);
    }

    void SetStreamSize(CFileHandle &stream, uint64_t size) override
    {
        dropAhead(mine(stream));
        check(platform::resize_file(mine(stream).file, int64_t(size)), stream, "SetStreamSize");
        if (Tell(stream) != size)
            Seek(stream, 0, 2);
    }

    HandlePtr Clone(CFileHandle &stream, const ErrorPtr &errors) override
    {
        auto clone = std::make_shared<CNormalFileHandle>(*this, stream.name, stream.mode, stream.kind, errors);
        openFile(*clone, CFMPath(stream.name).FileName(), stream.mode & ~FM_CREATES, *stream.errors, "Clone");
        Seek(*clone, int64_t(Tell(stream)), 0);
        dropAhead(mine(stream)); // from now on another one may write
        clone->hasClones = mine(stream).hasClones = true;
        return clone;
    }

    void Commit(CFileHandle &element) override
    {
        if (element.kind & FM_STREAM)
            check(platform::sync_file(mine(element).file), element, "Commit");
    }

    // Five attempts, with pauses that together take somewhat more than twice the time given.
    void Lock(CFileHandle &stream, uint32_t milliseconds) override
    {
        for (uint32_t left = 5; !platform::try_lock_file(mine(stream).file); --left) {
            const int reason = errno;
            if (left == 0)
                Fail(*stream.errors, MapErrno(reason), text("Lock"));
            std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds / left));
        }
    }

    void Unlock(CFileHandle &stream) override { platform::unlock_file(mine(stream).file); }

    std::vector<CFoundElement> EnumElements(CFileHandle &storage, const std::string &pattern) override
    {
        const std::string folder = CFMPath(storage.name).FileName();
        std::vector<CFoundElement> elements;
        for (const std::string &name : platform::find_files(folder + pattern))
            elements.push_back({name, kindOf(folder + name)});
        if (elements.empty()) { // noted, but no failure
            storage.errors->set_m_Id(FM_FAILED);
            storage.errors->set_m_Str(text("FirstElement").c_str());
        }
        return elements;
    }

    bool IsExistingElement(CFileHandle &storage, const std::string &name) override
    {
        if (platform::has_wildcard(name))
            return !EnumElements(storage, name).empty();
        return platform::entry_at(pathIn(storage, name)) != Entry::NONE;
    }

    // Folders only while they are empty.
    void RemoveElement(CFileHandle &storage, const std::string &name, bool force) override
    {
        const std::string path = pathIn(storage, name);
        if (platform::entry_at(path) == Entry::NONE && !platform::is_link(path))
            Fail(*storage.errors, FM_FAILED, text("RemoveElement"));
        if (kindOf(path) == FM_STREAM)
            removeFile(path, force, false, *storage.errors, "RemoveElement");
        else
            check(platform::remove_empty_folder(path), storage, "RemoveElement");
    }

    void MoveElementTo(CFileHandle &target, const std::string &newName, CFileHandle &storage,
                       const std::string &name) override
    {
        const std::string from = pathIn(storage, name), to = pathIn(target, newName);
        if (platform::rename_to_new(from, to))
            return;
        check(errno == EXDEV, storage, "Move"); // onto another disk: copy, then remove
        if (kindOf(from) == FM_STREAM) {
            check(platform::copy_file(from, to, false), storage, "Move");
            removeFile(from, true, false, *storage.errors, "Move");
        } else {
            check(platform::make_folder(to), storage, "Move");
            copyTree(from + '/', to + '/', *storage.errors);
            removeTree(from + '/', true, *storage.errors);
        }
    }

    void CopyTo(CFileHandle &target, CFileHandle &source) override
    {
        const std::string from = platform::real_path(CFMPath(source.name).FileName());
        const std::string to = platform::real_path(CFMPath(target.name).FileName());
        if (to.compare(0, from.size(), from) == 0)
            Fail(*source.errors, FM_ACCESS_DENIED, text("CopyTo"));
        copyTree(from, to, *source.errors);
    }

private:
    static CNormalFileHandle &mine(CFileHandle &element) { return static_cast<CNormalFileHandle &>(element); }

    static uint32_t takeAhead(CNormalFileHandle &stream, char *target, uint32_t count)
    {
        count = std::min(count, stream.end - stream.next);
        if (count)
            std::memcpy(target, stream.ahead.get() + stream.next, count);
        stream.next += count;
        moveBy(stream, count);
        return count;
    }

    uint32_t readFile(CNormalFileHandle &stream, char *target, uint32_t count) const
    {
        size_t done;
        check(platform::read_file(stream.file, target, count, stream.position, done), stream, "Read");
        return uint32_t(done);
    }

    static void dropAhead(CNormalFileHandle &stream) { stream.next = stream.end = 0; }
    static void moveBy(CNormalFileHandle &stream, size_t count)
    {
        if (stream.position >= 0)
            stream.position += int64_t(count);
    }

    void check(bool succeeded, CFileHandle &element, const char *operation) const
    {
        if (!succeeded)
            fail(*element.errors, operation);
    }

    // 14 for a file that another program has locked, as for an open.
    [[noreturn]] void fail(CFMError &record, const char *operation) const
    {
        Fail(record, errno == EWOULDBLOCK ? FM_SHARE_VIOLATION : MapErrno(errno), text(operation));
    }

    static std::string pathIn(const CFileHandle &storage, const std::string &name)
    {
        return CFMPath(storage.name).FileName() + name;
    }

    // Links to folders are not followed when a folder is removed or copied.
    static uint16_t kindOf(const std::string &path)
    {
        return platform::entry_at(path) == Entry::FOLDER && !platform::is_link(path) ? FM_STORAGE : FM_STREAM;
    }

    void openFile(CNormalFileHandle &stream, const std::string &path, uint32_t mode, CFMError &record,
                  const char *operation) const
    {
        const bool create = mode & FM_CREATES;
        const platform::Open access = mode & FM_APPEND   ? platform::Open::APPEND
                                      : mode & FM_WRITES ? platform::Open::READ_WRITE
                                                         : platform::Open::READ;
        const int file = platform::open_file(path, access, create);
        const int64_t size = file < 0 ? 0 : platform::file_size(file);
        if (file >= 0 && (!create || size <= 0 || platform::resize_file(file, 0))) {
            stream.file = file;
            stream.position = size < 0 ? -1 : 0;
            return;
        }
        const int reason = errno;
        if (file >= 0)
            platform::close_file(file);
        Fail(record, MapErrno(reason), text(operation));
    }

    void openFolder(const CFMPath &path, uint32_t mode, CFMError &record) const
    {
        const std::string folder = path.FileName();
        if (mode & FM_CREATES) {
            if (!platform::make_folder(folder))
                Fail(record, MapErrno(errno), text("OpenStorage -- ") + without_end(folder));
        } else if (const Entry entry = platform::entry_at(without_end(folder)); entry != Entry::FOLDER) {
            Fail(record, entry == Entry::NONE ? FM_NOT_FOUND : FM_FAILED, text("OpenStorage"));
        }
    }

    void removeFile(const std::string &path, bool force, bool mayBeMissing, CFMError &record,
                    const char *operation) const
    {
        if (!force && !platform::is_link(path) && platform::is_write_protected(path))
            Fail(record, FM_ACCESS_DENIED, text(operation));
        if (!platform::remove_unlocked(path) && !(mayBeMissing && errno == ENOENT))
            fail(record, operation);
    }

    void removeTree(const std::string &folder, bool force, CFMError &record) const
    {
        if (platform::is_link(without_end(folder))) {
            removeFile(without_end(folder), force, false, record, "Remove directory");
            return;
        }
        for (const std::string &name : platform::find_files(folder + "*"))
            if (const std::string path = folder + name; kindOf(path) == FM_STORAGE)
                removeTree(path + '/', force, record);
            else
                removeFile(path, force, true, record, "Remove file");
        if (!platform::remove_empty_folder(folder))
            Fail(record, MapErrno(errno), text("Remove directory"));
    }

    void copyTree(const std::string &from, const std::string &to, CFMError &record) const
    {
        for (const std::string &name : platform::find_files(from + "*")) {
            const std::string source = from + name, target = to + name;
            bool done = true;
            if (platform::is_link(source)) {
                done = platform::copy_link(source, target);
            } else if (kindOf(source) == FM_STREAM) {
                done = platform::copy_file(source, target, true);
            } else {
                if (platform::entry_at(target) != Entry::FOLDER)
                    done = platform::make_folder(target);
                if (done)
                    copyTree(source + '/', target + '/', record);
            }
            if (!done)
                fail(record, "Copy");
        }
    }
};

} // namespace

void MakeFolders(const CFMPath &path, CFMError &record)
{
    for (size_t count = 1; count < path.Nodes().size(); ++count) {
        if (path.Nodes()[count - 1].kind != CFMPathNode::DIRECTORY)
            continue;
        const std::string folder = without_end(CFMPath(path.Written(count)).FileName());
        const Entry entry = platform::entry_at(folder);
        if (entry == Entry::FILE)
            Fail(record, FM_EXISTS, "CNormalFile::OpenStorage");
        if (entry == Entry::NONE && !platform::make_folder(folder) && errno != EEXIST)
            Fail(record, MapErrno(errno), "CNormalFile::OpenStorage -- " + folder);
    }
}

CFMFile &PlainFiles()
{
    static CFMFile &files = *new CNormalFile;
    return files;
}
