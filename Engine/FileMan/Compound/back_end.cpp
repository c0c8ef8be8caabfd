// Streams and storages in compound files: "x.stg|storage|stream".
//
// cfb.h keeps the file whole. Here it is told when a state is worth keeping: after every change to a storage, when
// a written stream is committed or closed, and after a new content came in place of an old one.
#include <algorithm>
#include <atomic>
#include <optional>

#include "FileMan/Compound/cfb.h"
#include "FileMan/manager.h"
#include "FileMan/names.h"

namespace {

// An open storage or stream. The calls for streams use stream and those for storages use storage
// without looking whether it is set, so a handle must go to the calls of its own kind.
struct CCompoundFileHandle : CFileHandle {
    using CFileHandle::CFileHandle;

    // Clones and elements opened from a storage hold the same file, so a commit through one handle
    // keeps the changes of the others too.
    std::shared_ptr<cfb::File> file;
    std::optional<cfb::Storage> storage; // one of the two
    std::optional<cfb::Stream> stream;
    uint64_t position = 0;
    // Set by writes and resizes of a stream, cleared by Commit(); Close() commits only when it is
    // set. Changes to storages do without it, as they are committed at once.
    bool isChanged = false;
};

_FM_ERROR MapError(cfb::Failure failure)
{
    switch (failure) {
    case cfb::Failure::NOT_FOUND: return FM_NOT_FOUND;
    case cfb::Failure::EXISTS:
    case cfb::Failure::FOREIGN: return FM_EXISTS; // the file is no compound file
    case cfb::Failure::ACCESS: return FM_ACCESS_DENIED;
    case cfb::Failure::BUSY: return FM_SHARE_VIOLATION;
    case cfb::Failure::NAME: return FM_INVALID_NAME;
    case cfb::Failure::DISK_FULL: return FM_FULL;
    case cfb::Failure::READ: return FM_READ_FAILED;
    case cfb::Failure::WRITE: return FM_WRITE_FAILED;
    default: return FM_FAILED;
    }
}

// Writing goes first, so a mode with both kinds of flags gives WRITE. WaitForOthers() uses this as
// well and so opens the file in the same way as the operation to come.
cfb::File::Use use_for(uint32_t mode)
{
    using Use = cfb::File::Use;
    return mode & FM_WRITES ? Use::WRITE : mode & FM_DENY_WRITE ? Use::SHARE : Use::READ;
}

class CCompoundFile : public CFMFile {
public:
    CCompoundFile() : CFMFile("CCompoundFile") {}

    HandlePtr Open(const CFMPath &path, uint32_t mode, const ErrorPtr &errors) override
    {
        if (mode & FM_CREATE_PATH)
            MakeFolders(path, *errors);
        // Made before the file is opened, as openRoot() and openIn() need its key, mode and error
        // record.
        auto element = std::make_shared<CCompoundFileHandle>(*this, path.Text(), mode, path.Kind(), errors);
        const bool isRoot = path.Nodes().back().kind == CFMPathNode::FILE_NAME;
        mapped(*errors,
               isRoot            ? "OpenRootStorage"
               : path.IsStream() ? "OpenStream"
                                 : "OpenStorage",
               [&] {
                   if (isRoot) {
                       openRoot(*element, path, mode);
                   } else {
                       element->file = openFile(path, mode, *errors);
                       // Storages on the way to the element are opened, not made, so a missing one
                       // fails here.
                       cfb::Storage parent = parentOf(*element->file, path);
                       openIn(parent, path.Nodes().back().name, *element);
                   }
               });
        return element;
    }

    void Close(CFileHandle &handle) override
    {
        CCompoundFileHandle &element = mine(handle);
        // The handle lets go of everything before the commit, so it is empty even when the commit
        // fails; the local pointer keeps the file alive until then.
        const std::shared_ptr<cfb::File> file = std::move(element.file);
        element.storage.reset();
        element.stream.reset();
        if (element.isChanged && element.maker.is_here())
            mapped(*element.errors, "Close", [&] { file->commit(); });
    }

    bool IsExistingStream(const CFMPath &path) override { return exists(path); }
    bool IsExistingStorage(const CFMPath &path) override { return exists(path); }

    void Remove(const CFMPath &path, bool force, CFMError &record) override
    {
        if (isRoot(path)) {
            PlainFiles().Remove(CFMPath(path.FileName()), force, record);
            return;
        }
        mapped(record, "RemoveElement", [&] {
            const std::shared_ptr<cfb::File> file = openFile(path, FM_READ_WRITE, record);
            cfb::Storage parent = parentOf(*file, path);
            removeFrom(parent, path.Nodes().back().name);
            file->commit();
        });
    }

    // The new content grows beside the old one.
    void Replace(const CFMPath &path, CFMError &record, const Fill &fill) override
    {
        mapped(record, "OpenStream", [&] {
            const std::shared_ptr<cfb::File> file = openFile(path, FM_READ_WRITE, record, false);
            cfb::Storage parent = parentOf(*file, path);
            const std::u16string name = AnsiToWide(path.Nodes().back().name);
            const std::u16string work = workName(parent);
            // Tested before the work stream exists, so that a refusal leaves nothing to take away.
            refuseStorage(parent, name);
            CCompoundFileHandle stream(*this, path.Text(), FM_READ_WRITE, path.Kind(), borrowed(record));
            stream.file = file;
            stream.stream = parent.create_stream(work);
            try {
                fill(stream);
                // The old stream goes only after fill() has come to its end. If fill() throws, the
                // work stream is destroyed and nothing is committed, so the old content stays.
                if (parent.find(name))
                    parent.destroy(name);
                parent.rename(work, name);
            } catch (...) {
                parent.destroy(work);
                throw;
            }
            file->commit();
        });
    }

    uint32_t Read(CFileHandle &handle, void *buffer, uint32_t count) override
    {
        CCompoundFileHandle &stream = mine(handle);
        return mapped(*handle.errors, "Read", [&] {
            const size_t done = stream.stream->read(stream.position, buffer, count);
            stream.position += done;
            return uint32_t(done);
        });
    }

    uint32_t Write(CFileHandle &handle, const void *data, uint32_t count) override
    {
        CCompoundFileHandle &stream = mine(handle);
        return mapped(*handle.errors, "Write", [&] {
            // In append mode each write goes to the present end, wherever Seek() left the
            // position.
            if (stream.mode & FM_APPEND)
                stream.position = stream.stream->size();
            // Set before the write, so that Close() commits even after one that failed part way.
            stream.isChanged = true;
            stream.stream->write(stream.position, data, count);
            stream.position += count;
            return count;
        });
    }

    uint64_t Seek(CFileHandle &handle, int64_t offset, uint32_t origin) override
    {
        CCompoundFileHandle &stream = mine(handle);
        // Origin 1 counts from the position, 2 from the end, others from the start. At position 10
        // with origin 1, an offset of -4 gives 6, while -11 gives -1 and is refused. A position
        // behind the end is accepted.
        const int64_t start = origin == 1 ? int64_t(stream.position) : origin == 2 ? int64_t(GetSize(handle)) : 0;
        if (start + offset < 0)
            Fail(*handle.errors, FM_INVALID_PARAMETER, text("Seek"));
        return stream.position = uint64_t(start + offset);
    }

    uint64_t GetSize(CFileHandle &handle) override
    {
        return mapped(*handle.errors, "GetSize", [&] { return mine(handle).stream->size(); });
    }

    void SetStreamSize(CFileHandle &handle, uint64_t size) override
    {
        CCompoundFileHandle &stream = mine(handle);
        mapped(*handle.errors, "SetStreamSize", [&] {
            stream.isChanged = true;
            stream.stream->resize(size);
            // A position of 80 comes back to 50 when the stream is cut to 50; growing leaves it
            // alone.
            stream.position = std::min(stream.position, size);
        });
    }

    HandlePtr Clone(CFileHandle &handle, const ErrorPtr &errors) override
    {
        const CCompoundFileHandle &stream = mine(handle);
        // The clone gets a position of its own, which then moves independently. Its isChanged is
        // false: what was written before is still committed by the first handle.
        auto clone = std::make_shared<CCompoundFileHandle>(*this, stream.name, stream.mode, stream.kind, errors);
        clone->file = stream.file;
        clone->stream = stream.stream;
        clone->position = stream.position;
        return clone;
    }

    void Commit(CFileHandle &handle) override
    {
        CCompoundFileHandle &element = mine(handle);
        mapped(*handle.errors, "Commit", [&] { element.file->commit(); });
        // Reached only after a commit that worked, as mapped() throws otherwise; a failed one
        // leaves the mark set for Close().
        element.isChanged = false;
    }

    // Straight from the storage, but for copies and longer ways. What is in a storage that was opened for reading stays
    // as it is.
    HandlePtr OpenElement(CFileHandle &storage, const std::string &name, uint32_t kind, uint32_t mode) override
    {
        const char *const operation = kind & FM_STREAM ? "OpenStream" : "OpenStorage";
        // The mode of the storage's handle decides: one opened for reading yields no elements for
        // writing.
        if (mode & FM_WRITES)
            checkWritable(storage, operation);
        if (mode & (FM_IN_COPY | FM_TRANSACTED | FM_COPY_ON_WRITE) || !IsPlainElementName(name))
            return CFMFile::OpenElement(storage, name, kind, mode);
        checkFlags(mode, *storage.errors);
        auto element =
            std::make_shared<CCompoundFileHandle>(*this, ElementName(storage, name, kind), mode, FM_COMPOUND | kind,
                                                  storage.errors, KeyInStorage(storage, name, kind));
        // Has to be set before openIn(), which commits through it when the element is new.
        element->file = mine(storage).file;
        mapped(*storage.errors, operation, [&] { openIn(*mine(storage).storage, name, *element); });
        return element;
    }

    std::vector<CFoundElement> EnumElements(CFileHandle &handle, const std::string &pattern) override
    {
        return mapped(*handle.errors, "EnumFirstElement", [&] {
            std::vector<CFoundElement> elements;
            for (const cfb::Entry &entry : mine(handle).storage->list())
                if (const std::string name = WideToAnsi(entry.name); MatchName(name, pattern))
                    elements.push_back({name, uint16_t(entry.isStorage ? FM_STORAGE : FM_STREAM)});
            return elements;
        });
    }

    bool IsExistingElement(CFileHandle &handle, const std::string &name) override
    {
        // A pattern is answered from the list, an exact name by find(); storages and streams both
        // count.
        if (platform::has_wildcard(name))
            return !EnumElements(handle, name).empty();
        return mapped(*handle.errors, "IsExistingElement",
                      [&] { return mine(handle).storage->find(AnsiToWide(name)).has_value(); });
    }

    void RemoveElement(CFileHandle &handle, const std::string &name, bool) override
    {
        change(handle, "RemoveElement", [&](cfb::Storage &storage) { removeFrom(storage, name); });
    }

    void MoveElementTo(CFileHandle &target, const std::string &newName, CFileHandle &handle,
                       const std::string &name) override
    {
        change(handle, "MoveElementTo", [&](cfb::Storage &storage) {
            storage.move_element(AnsiToWide(name), *mine(target).storage, AnsiToWide(newName));
            // The target is committed first and the source afterwards by change(). Between two
            // files, a stop halfway thus leaves the element in both rather than in neither.
            mine(target).file->commit();
        });
    }

    void RenameElement(CFileHandle &handle, const std::string &oldName, const std::string &newName) override
    {
        change(handle, "RenameElement",
               [&](cfb::Storage &storage) { storage.rename(AnsiToWide(oldName), AnsiToWide(newName)); });
    }

    void CopyTo(CFileHandle &target, CFileHandle &source) override
    {
        change(target, "CopyTo", [&](cfb::Storage &storage) {
            const std::u16string name = workName(storage);
            // Copying into a work storage first keeps a failure from leaving the target half
            // filled. Then merge() moves the elements up: with "a|s1" in the source and "a|s2" in
            // the target, the target ends with both streams in "a".
            cfb::Storage work = copyBeside(*mine(source).storage, storage, name);
            merge(work, storage);
            // Storages that were merged are left behind in the work storage and go with it.
            storage.destroy(name);
        });
    }

    // A file that is to be new comes whole from its source's.
    void ReplaceStorage(const CFMPath &path, CFileHandle &source) override
    {
        mapped(*source.errors, "CopyTo", [&] {
            if (isRoot(path) && !cfb::File::is_compound(path.FileName())) {
                // The bytes are copied from the disk, so changes still in memory must get there
                // first.
                mine(source).file->commit();
                const CFMPath whole(CFMPath(source.name).FileName());
                const HandlePtr bytes = PlainFiles().Open(whole, FM_READ | FM_DENY_NONE, source.errors);
                PlainFiles().Replace(CFMPath(path.FileName()), *source.errors,
                                     [&](CFileHandle &target) { CopyContent(target, *bytes); });
                return;
            }
            const std::shared_ptr<cfb::File> file = openFile(path, FM_READ_WRITE, *source.errors, false);
            cfb::Storage parent = isRoot(path) ? file->root() : parentOf(*file, path);
            const std::u16string work = workName(parent);
            cfb::Storage content = copyBeside(*mine(source).storage, parent, work);
            if (isRoot(path)) {
                // The root cannot be renamed into place like a storage below it. So its old
                // elements are destroyed, all but the work storage, and the new ones are moved up.
                for (const cfb::Entry &old : parent.list())
                    if (old.name != work)
                        parent.destroy(old.name);
                merge(content, parent);
                parent.destroy(work);
            } else {
                removeFrom(parent, path.Nodes().back().name);
                parent.rename(work, AnsiToWide(path.Nodes().back().name));
            }
            file->commit();
        });
    }

private:
    // The cast is unchecked: the handle must have been made by this class.
    static CCompoundFileHandle &mine(CFileHandle &handle) { return static_cast<CCompoundFileHandle &>(handle); }
    static bool isRoot(const CFMPath &path) { return path.Nodes().back().kind == CFMPathNode::FILE_NAME; }

    // For what is not complete yet. One that is there already was left by a process that was killed.
    static std::u16string workName(cfb::Storage &parent)
    {
        // Atomic, since several threads may ask at once. The count starts again at 1 in every
        // process, so "~new 1" of an earlier one can still be in the file and is removed.
        static std::atomic<unsigned> number{0};
        const std::string name = "~new " + std::to_string(++number);
        removeFrom(parent, name);
        return AnsiToWide(name);
    }

    // Whatever fails until all is copied leaves the parent as it was.
    static cfb::Storage copyBeside(const cfb::Storage &source, cfb::Storage &parent, const std::u16string &name)
    {
        cfb::Storage work = parent.create_storage(name);
        try {
            source.copy_to(work);
        } catch (...) {
            parent.destroy(name);
            throw;
        }
        return work;
    }

    // Moves all elements; storages that are there already are merged, streams replaced.
    static void merge(cfb::Storage &from, cfb::Storage &to)
    {
        to.take_class_of(from);
        for (const cfb::Entry &entry : from.list()) {
            const std::optional<cfb::Entry> there = to.find(entry.name);
            // Two storages are joined element by element. In the other cases, a stream against a
            // storage included, the old element is destroyed and the new one moved in.
            if (there && there->isStorage && entry.isStorage) {
                cfb::Storage inner = from.storage(entry.name), target = to.storage(entry.name);
                merge(inner, target);
                continue;
            }
            if (there)
                to.destroy(entry.name);
            from.move_element(entry.name, to, entry.name);
        }
    }

    // Runs the call and turns a cfb::Error into an FM error with the operation's name. Other
    // exceptions, such as those from Fail() inside the call, pass through. No return follows
    // Fail(), which therefore must not come back.
    template <class Call>
    auto mapped(CFMError &record, const char *operation, Call call) const -> decltype(call())
    {
        try {
            return call();
        } catch (const cfb::Error &error) {
            Fail(record, MapError(error.failure), text(operation));
        }
    }

    void checkWritable(CFileHandle &storage, const char *operation) const
    {
        if (!(storage.mode & (FM_WRITE | FM_READ_WRITE)))
            refuse(storage, operation);
    }

    // Frame for changes to a storage: it must be open for writing, the call does its work, then
    // one commit keeps it. When the call throws, the commit is skipped.
    template <class Change>
    void change(CFileHandle &handle, const char *operation, Change call) const
    {
        checkWritable(handle, operation);
        mapped(*handle.errors, operation, [&] {
            call(*mine(handle).storage);
            mine(handle).file->commit();
        });
    }

    // Nobody can keep others from writing and write himself.
    void checkFlags(uint32_t mode, CFMError &record) const
    {
        if (mode & (FM_WRITE | FM_READ_WRITE) && mode & FM_DENY_WRITE)
            Fail(record, FM_INVALID_FLAG, text("OpenRootStorage"));
    }

    std::shared_ptr<cfb::File> openFile(const CFMPath &path, uint32_t mode, CFMError &record,
                                        bool isUnderLock = true) const
    {
        checkFlags(mode, record);
        return cfb::File::open(path.FileName(), use_for(mode), !isUnderLock); // see WaitForOthers()
    }

    void openRoot(CCompoundFileHandle &element, const CFMPath &path, uint32_t mode) const
    {
        if (!(mode & FM_CREATE)) {
            element.file = openFile(path, mode, *element.errors);
        } else {
            // Stands here because create() goes past openFile() and its test of the flags; a new
            // file also needs a mode that writes.
            if (!(mode & (FM_WRITE | FM_READ_WRITE)) || mode & FM_DENY_WRITE)
                Fail(*element.errors, FM_INVALID_FLAG, text("OpenRootStorage"));
            refuseOpen(element);
            element.file = cfb::File::create(path.FileName());
        }
        element.storage = element.file->root();
    }

    // Opens or makes the last element of a path and fills in stream or storage. Must run inside
    // mapped(), as some refusals are thrown as cfb::Error.
    void openIn(cfb::Storage &parent, const std::string &elementName, CCompoundFileHandle &element) const
    {
        const std::u16string name = AnsiToWide(elementName);
        const bool isStream = element.kind & FM_STREAM, isNew = element.mode & FM_CREATES;
        if (isStream && isNew) {
            refuseStorage(parent, name);
            // A stream that is there keeps its entry and is emptied. Unlike in Replace(), the old
            // content is gone before the new one is written.
            if (parent.find(name))
                (element.stream = parent.stream(name))->resize(0);
            else
                element.stream = parent.create_stream(name);
        } else if (isStream) {
            element.stream = parent.stream(name);
        } else if (isNew) {
            refuseOpen(element);
            // A stream is not replaced by a storage, while an old storage goes with all that it
            // holds.
            if (const std::optional<cfb::Entry> old = parent.find(name); old && !old->isStorage)
                throw cfb::Error{cfb::Failure::EXISTS};
            else if (old)
                parent.destroy(name);
            element.storage = parent.create_storage(name);
        } else {
            element.storage = parent.storage(name);
        }
        // A new or emptied element is in the file at once, even if nothing is written to it later.
        if (isNew)
            element.file->commit();
    }

    // A new storage never takes one away in which somebody works.
    void refuseOpen(const CCompoundFileHandle &element) const
    {
        if (CFMManager::Instance().elements.IsOpen(element.key))
            Fail(*element.errors, FM_SHARE_VIOLATION, text("OpenStorage"));
    }

    // Nor does a stream take the place of a storage.
    static void refuseStorage(const cfb::Storage &parent, const std::u16string &name)
    {
        if (const std::optional<cfb::Entry> old = parent.find(name); old && old->isStorage)
            throw cfb::Error{cfb::Failure::EXISTS};
    }

    static void removeFrom(cfb::Storage &storage, const std::string &name)
    {
        // Looking first makes a missing name no error. Remove(), workName() and ReplaceStorage()
        // count on that.
        if (storage.find(AnsiToWide(name)))
            storage.destroy(AnsiToWide(name));
    }

    static cfb::Storage parentOf(cfb::File &file, const CFMPath &path)
    {
        cfb::Storage storage = file.root();
        const std::vector<CFMPathNode> &nodes = path.Nodes();
        // Stops before the last node, which is the element itself: for "x.stg|a|b|s" it goes from
        // the root to "a" and "b" and leaves "s" to the caller.
        for (size_t i = 0; i + 1 < nodes.size(); ++i)
            if (nodes[i].kind == CFMPathNode::STORAGE)
                storage = storage.storage(AnsiToWide(nodes[i].name));
        return storage;
    }

    bool exists(const CFMPath &path) const
    {
        // A root exists when its file is a compound file. An element in a file that is none does
        // not exist, and the way to it is not tried.
        if (isRoot(path) || !cfb::File::is_compound(path.FileName()))
            return isRoot(path) && cfb::File::is_compound(path.FileName());
        CFMError record;
        return mapped(record, "OpenRootStorage", [&] {
            try {
                const std::shared_ptr<cfb::File> file = cfb::File::look(path.FileName());
                const std::optional<cfb::Entry> entry =
                    parentOf(*file, path).find(AnsiToWide(path.Nodes().back().name));
                // The kind must fit too: a storage of that name is no existing stream.
                return entry && entry->isStorage == path.IsStorage();
            } catch (const cfb::Error &error) {
                // A missing storage on the way means just that the element is missing; other
                // failures are mapped and passed on.
                if (error.failure != cfb::Failure::NOT_FOUND)
                    throw;
                return false;
            }
        });
    }
};

} // namespace

// The result keeps the file open until the caller lets go of it. Null means that there is nothing
// to hold: another medium, a root about to be created, or an open that failed.
std::shared_ptr<void> WaitForOthers(const CFMPath &path, uint32_t mode)
{
    if (path.Medium() != FM_COMPOUND || (mode & FM_CREATE && path.Nodes().back().kind == CFMPathNode::FILE_NAME))
        return nullptr; // nothing is opened
    try {
        return cfb::File::open(path.FileName(), use_for(mode));
    } catch (const cfb::Error &) { // the operation will say so
        return nullptr;
    }
}

CFMFile &CompoundFiles()
{
    // Never destroyed, so handles that are closed while the process ends still find it.
    static CFMFile &files = *new CCompoundFile;
    return files;
}
