// Work on copies. What a host does to an element happens to a copy of it, until Commit brings the copy back whole.
//
// Transacted elements have their copy from the start; of a storage everything is in it. With copy-on-write the copy of
// a stream is made at its first write, and a storage keeps the copies of those of its streams that are opened with
// FM_IN_COPY. Copies are private temporary files and go with the last handle that uses them, or with the next process that
// has some when this one is killed.
//
// A copy gets an element's content whole or not at all, so that a full disk never leaves a part for Commit to bring back.
#include <atomic>
#include <map>
#include <utility>

#include "FileMan/manager.h"
#include "Platform/files.h"
#include "Platform/folders.h"
#include "Platform/private_folder.h"

namespace {

CFMFile &medium(uint32_t kind)
{
    return kind & FM_PLAIN ? PlainFiles() : kind & FM_COMPOUND ? CompoundFiles() : MemoryFiles();
}

using FolderPtr = std::shared_ptr<platform::PrivateFolder>;

FolderPtr copies_folder()
{
    FolderPtr folder = platform::PrivateFolder::hold();
    if (!folder)
        Fail(FM_FAILED, "CFMFile::GenTempFileName");
    return folder;
}

// Where copies lie: the path of one, or that of a storage that is made when it is first needed.
class CCopyPlace {
public:
    CCopyPlace(std::string path, std::string temporary, FolderPtr folder)
        : folder_(std::move(folder)), path_(std::move(path)), temporary_(std::move(temporary))
    {
    }
    ~CCopyPlace()
    {
        if (!maker_.is_here())
            return;
        const CFMPath path(temporary_);
        try {
            CFMError record;
            medium(path.Kind()).Remove(path, true, record);
        } catch (const CFMError &) { // was never made, or the temporary folder is cleared by others
        }
    }
    CCopyPlace(const CCopyPlace &) = delete;
    CCopyPlace &operator=(const CCopyPlace &) = delete;

    const std::string &Path() const { return path_; }
    bool IsUsable() const { return maker_.is_here(); }

    unsigned version = 0;       // of the copies: whoever has an older one open opens it again
    bool isChanged = false;     // a stream, since its last Commit or Revert
    bool isBroughtBack = false; // there is an element now, if there was none

private:
    const platform::Maker maker_;
    const FolderPtr folder_; // of the process, for copies on the disk
    const std::string path_, temporary_;
};
using PlacePtr = std::shared_ptr<CCopyPlace>;

struct CCopyHandle : CFileHandle {
    using CFileHandle::CFileHandle;

    PlacePtr place; // before the handles, so that it goes after them
    std::string copyPath;
    HandlePtr element; // itself; none while it is not there
    HandlePtr copy;    // once there is one
    unsigned version = 0;
};

std::string new_memory_name(const std::string &path)
{
    static std::atomic<unsigned> number{0};
    return path + "_tmp" + std::to_string(++number);
}

std::string new_file(const platform::PrivateFolder &folder)
{
    const std::string path = platform::make_new_file(folder.path() + "copy", ".tmp", true);
    if (path.empty())
        Fail(FM_FAILED, "CFMFile::GenTempFileName");
    return path;
}

// Never less than a folder of our own: it is removed with all that is in it.
std::string new_folder(const platform::PrivateFolder &folder)
{
    const std::string path = platform::make_new_folder(folder.path() + "copies");
    if (path.empty())
        Fail(FM_FAILED, "CFMFile::GenTempFileName");
    return path + '/';
}

class CCopyFile : public CFMFile {
public:
    using CFMFile::CFMFile;

    bool IsExistingStream(const CFMPath &) override { return false; }
    bool IsExistingStorage(const CFMPath &) override { return false; }
    void Remove(const CFMPath &, bool, CFMError &record) override { Fail(record, FM_ACCESS_DENIED, text("Remove")); }
    void Replace(const CFMPath &, CFMError &record, const Fill &) override
    {
        Fail(record, FM_ACCESS_DENIED, text("Copy"));
    }

    // The streams that hosts read and write are those that Working() gives.
    uint32_t Read(CFileHandle &stream, void *, uint32_t) override { refuse(stream, "Read"); }
    uint32_t Write(CFileHandle &stream, const void *, uint32_t) override { refuse(stream, "Write"); }
    uint64_t Seek(CFileHandle &stream, int64_t, uint32_t) override { refuse(stream, "Seek"); }
    uint64_t GetSize(CFileHandle &stream) override { refuse(stream, "GetSize"); }
    void SetStreamSize(CFileHandle &stream, uint64_t) override { refuse(stream, "SetStreamSize"); }

    void Close(CFileHandle &handle) override
    {
        CCopyHandle &element = mine(handle);
        const HandlePtr open[] = {std::move(element.element), std::move(element.copy)};
        for (const HandlePtr &one : open)
            if (one)
                one->backEnd.Close(*one);
    }

    // The element: nobody else knows the copy.
    void Lock(CFileHandle &stream, uint32_t milliseconds) override
    {
        if (const HandlePtr &element = mine(stream).element)
            element->backEnd.Lock(*element, milliseconds);
    }
    void Unlock(CFileHandle &stream) override
    {
        if (const HandlePtr &element = mine(stream).element)
            element->backEnd.Unlock(*element);
    }

protected:
    static CCopyHandle &mine(CFileHandle &handle) { return static_cast<CCopyHandle &>(handle); }

    // Once more, when somebody may have put another one in its place.
    static void openElement(CCopyHandle &element)
    {
        const uint32_t mode = element.mode & ~(FM_CREATES | FM_IN_COPY | FM_TRANSACTED | FM_COPY_ON_WRITE);
        const HandlePtr opened = medium(element.kind).Open(CFMPath(element.name), mode, element.errors);
        if (const HandlePtr old = std::exchange(element.element, opened))
            old->backEnd.Close(*old);
        if (element.isLocked)
            opened->backEnd.Lock(*opened, LOCK_TIME);
    }

    // A copy of its own.
    static void makePlace(CCopyHandle &element)
    {
        const FolderPtr folder = element.kind & FM_MEMORY ? nullptr : copies_folder();
        element.copyPath = folder ? new_file(*folder) : new_memory_name(element.name);
        if (element.kind & FM_STORAGE)
            element.copyPath += '|';
        element.place = std::make_shared<CCopyPlace>(element.copyPath, element.copyPath, folder);
    }

    static void openCopy(CCopyHandle &element, uint32_t create)
    {
        const uint32_t mode = FM_READ_WRITE | (element.mode & FM_APPEND) | create;
        const CFMPath path(element.copyPath);
        const HandlePtr opened = medium(path.Kind()).Open(path, mode, element.errors);
        if (const HandlePtr old = std::exchange(element.copy, opened)) {
            const uint64_t position = std::min(old->backEnd.Tell(*old), opened->backEnd.GetSize(*opened));
            opened->backEnd.Seek(*opened, int64_t(position), 0);
            old->backEnd.Close(*old);
        }
        element.version = element.place->version;
    }

    static CFileHandle &currentCopy(CCopyHandle &element)
    {
        if (element.kind & FM_STREAM && element.version != element.place->version)
            openCopy(element, 0);
        return *element.copy;
    }

    // The stream goes on in the copy, where it stood in the element.
    static void fillCopy(CCopyHandle &stream)
    {
        CFileHandle &source = *stream.element;
        const auto position = int64_t(source.backEnd.Tell(source));
        const CFMPath path(stream.copyPath);
        source.backEnd.Seek(source, 0, 0);
        medium(path.Kind()).Replace(path, *stream.errors, [&](CFileHandle &copy) { CopyContent(copy, source); });
        ++stream.place->version;
        openCopy(stream, 0);
        stream.copy->backEnd.Seek(*stream.copy, position, 0);
    }

    // The whole copy comes in the element's place, or nothing changes.
    static void bringBack(CCopyHandle &element)
    {
        CFMFile &files = medium(element.kind);
        const bool isHeld = element.isLocked && element.element;
        if (isHeld) // nobody replaces a file that is locked
            files.Unlock(*element.element);
        try {
            replaceElement(element, files);
        } catch (...) {
            if (isHeld)
                files.Lock(*element.element, LOCK_TIME);
            throw;
        }
        element.place->isBroughtBack = true;
        element.place->isChanged = false;
        const CFMError before = *element.errors;
        try {
            openElement(element);    // the new one
        } catch (const CFMError &) { // is in its place all the same; Revert opens it once more
            *element.errors = before;
        }
    }

private:
    static constexpr uint32_t LOCK_TIME = 100; // milliseconds

    static void replaceElement(CCopyHandle &element, CFMFile &files)
    {
        CFileHandle &copy = currentCopy(element);
        const CFMPath path(element.name);
        if (element.kind & FM_STORAGE) {
            files.ReplaceStorage(path, copy);
            return;
        }
        const uint64_t position = copy.backEnd.Tell(copy);
        copy.backEnd.Seek(copy, 0, 0);
        files.Replace(path, *element.errors, [&](CFileHandle &target) { CopyContent(target, copy); });
        copy.backEnd.Seek(copy, int64_t(position), 0);
    }
};

// ---- transacted ----

class CTransactedFile : public CCopyFile {
public:
    CTransactedFile() : CCopyFile("CTransactedFile") {}

    HandlePtr Open(const CFMPath &path, uint32_t mode, const ErrorPtr &errors) override
    {
        if (path.IsStorage() && path.Medium() != FM_COMPOUND)
            Fail(*errors, FM_ACCESS_DENIED, "CTNormalFile::Open");
        auto element = std::make_shared<CCopyHandle>(*this, path.Text(), mode, path.Kind(), errors);
        if (!(mode & FM_CREATES))
            openElement(*element);
        makePlace(*element);
        openCopy(*element, FM_CREATE);
        if (element->element)
            takeContent(*element);
        return element;
    }

    CFileHandle &Working(CFileHandle &element, bool changes) override
    {
        mine(element).place->isChanged |= changes;
        return currentCopy(mine(element));
    }

    // Both work on the same copy.
    HandlePtr Clone(CFileHandle &handle, const ErrorPtr &errors) override
    {
        const CCopyHandle &stream = mine(handle);
        auto clone = std::make_shared<CCopyHandle>(*this, stream.name, stream.mode, stream.kind, errors);
        clone->place = stream.place;
        clone->copyPath = stream.copyPath;
        CFileHandle &copy = currentCopy(mine(handle));
        clone->copy = copy.backEnd.Clone(copy, errors);
        clone->version = stream.version;
        if (stream.element)
            openElement(*clone);
        return clone;
    }

    // A stream that nobody changed has nothing to bring back: others may have written the element meanwhile.
    void Commit(CFileHandle &handle) override
    {
        CCopyHandle &element = mine(handle);
        if (!(element.mode & FM_WRITES))
            refuse(element, "Commit");
        if (element.kind & FM_STORAGE || element.place->isChanged || !exists(element))
            bringBack(element);
    }

    void Revert(CFileHandle &handle) override
    {
        CCopyHandle &element = mine(handle);
        if (exists(element)) {
            openElement(element);
            takeContent(element);
        } else if (element.kind & FM_STREAM) {
            CFileHandle &copy = currentCopy(element);
            copy.backEnd.SetStreamSize(copy, 0);
        } else {
            for (const CFoundElement &old : element.copy->backEnd.EnumElements(*element.copy, "*.*"))
                element.copy->backEnd.RemoveElement(*element.copy, old.name, true);
        }
        element.place->isChanged = false;
    }

private:
    // One that is to be new comes with the first Commit, maybe that of a clone.
    static bool exists(const CCopyHandle &element) { return element.element || element.place->isBroughtBack; }

    static void takeContent(CCopyHandle &element)
    {
        if (element.kind & FM_STREAM)
            fillCopy(element);
        else
            element.copy->backEnd.ReplaceStorage(CFMPath(element.copyPath), *element.element);
    }
};

// ---- copy-on-write ----

class CCpyOnWrFile : public CCopyFile {
public:
    CCpyOnWrFile() : CCopyFile("CCpyOnWrFile") {}

    HandlePtr Open(const CFMPath &path, uint32_t mode, const ErrorPtr &errors) override
    {
        auto element = std::make_shared<CCopyHandle>(*this, path.Text(), mode, path.Kind(), errors);
        if (path.IsStorage())
            openStorage(*element, findPlace(path));
        else
            openStream(*element, mode & FM_IN_COPY ? findPlace(path) : Found());
        return element;
    }

    // Streams of the storage find their copies in that of the storage, wherever it lies.
    HandlePtr OpenElement(CFileHandle &storage, const std::string &name, uint32_t kind, uint32_t mode) override
    {
        if (kind & FM_STREAM && !(mode & FM_IN_COPY))
            return CFMFile::OpenElement(storage, name, kind, mode);
        const std::string path = ElementName(storage, name, kind);
        auto element = std::make_shared<CCopyHandle>(*this, path, mode, CFMPath(path).Kind(), storage.errors);
        const Found found{mine(storage).place, mine(storage).copyPath + path.substr(storage.name.size())};
        if (kind & FM_STORAGE)
            openStorage(*element, found);
        else
            openStream(*element, found);
        return element;
    }

    CFileHandle &Working(CFileHandle &handle, bool changes) override
    {
        CCopyHandle &element = mine(handle);
        if (element.kind & FM_STORAGE)
            return element;
        if (changes && !element.copy)
            makeCopy(element);
        return element.copy ? currentCopy(element) : *element.element;
    }

    HandlePtr Clone(CFileHandle &stream, const ErrorPtr &) override { refuse(stream, "Clone"); }

    void Commit(CFileHandle &handle) override
    {
        CCopyHandle &element = mine(handle);
        if (element.kind & FM_STREAM) {
            if (element.copy)
                bringBack(element);
        } else if (const HandlePtr copies = openCopies(element)) {
            element.element->backEnd.CopyTo(*element.element, *copies);
            copies->backEnd.Close(*copies);
        }
    }

    void Revert(CFileHandle &handle) override
    {
        CCopyHandle &element = mine(handle);
        if (element.kind & FM_STREAM) {
            if (element.copy) {
                openElement(element); // a commit of its storage may have replaced it
                fillCopy(element);
            }
        } else if (const HandlePtr copies = openCopies(element)) {
            revertCopies(*copies, *element.element);
            copies->backEnd.Close(*copies);
            ++element.place->version;
        }
    }

    std::vector<CFoundElement> EnumElements(CFileHandle &storage, const std::string &pattern) override
    {
        return mine(storage).element->backEnd.EnumElements(*mine(storage).element, pattern);
    }

    bool IsExistingElement(CFileHandle &storage, const std::string &name) override
    {
        return mine(storage).element->backEnd.IsExistingElement(*mine(storage).element, name);
    }

    void RemoveElement(CFileHandle &storage, const std::string &, bool) override { refuse27(storage, "RemoveElement"); }
    void MoveElementTo(CFileHandle &, const std::string &, CFileHandle &storage, const std::string &) override
    {
        refuse27(storage, "MoveElementTo");
    }
    void RenameElement(CFileHandle &storage, const std::string &, const std::string &) override
    {
        refuse27(storage, "RenameElement");
    }
    void CopyTo(CFileHandle &, CFileHandle &source) override { refuse27(source, "CopyElementTo"); }

    struct Found {
        PlacePtr place;
        std::string path; // of the copy
    };
    static Found findPlace(const CFMPath &path);

private:
    [[noreturn]] void refuse27(CFileHandle &element, const char *operation) const
    {
        Fail(*element.errors, FM_NOT_WITH_COPY, text(operation));
    }

    // The copies of open storages, by the keys of these.
    static std::map<std::string, std::weak_ptr<CCopyPlace>> &places()
    {
        static auto &all = *new std::map<std::string, std::weak_ptr<CCopyPlace>>;
        return all;
    }

    // A forked child has none of its parent's.
    static PlacePtr living(const std::weak_ptr<CCopyPlace> &place)
    {
        const PlacePtr found = place.lock();
        return found && found->IsUsable() ? found : nullptr;
    }

    void openStorage(CCopyHandle &storage, const Found &above) const
    {
        const uint32_t mode = storage.mode & ~(FM_IN_COPY | FM_COPY_ON_WRITE);
        storage.element = medium(storage.kind).Open(CFMPath(storage.name), mode, storage.errors);
        storage.place = above.place;
        storage.copyPath = above.path;
        if (above.place)
            return;
        std::erase_if(places(), [](const auto &place) { return place.second.expired(); });
        std::weak_ptr<CCopyPlace> &place = places()[storage.key];
        storage.place = living(place);
        if (!storage.place) {
            const FolderPtr all = copies_folder();
            const std::string folder = new_folder(*all);
            const std::string path = storage.kind & FM_COMPOUND ? folder + "copies|" : folder;
            place = storage.place = std::make_shared<CCopyPlace>(path, folder, all);
        }
        storage.copyPath = storage.place->Path();
    }

    // An element that is to be new is emptied in its copy; one that is missing is made.
    void openStream(CCopyHandle &stream, const Found &found) const
    {
        CFMFile &files = medium(stream.kind);
        const CFMPath path(stream.name);
        const bool isNew = stream.mode & FM_CREATES;
        if (isNew && !files.IsExistingStream(path)) {
            const HandlePtr made = files.Open(path, FM_READ_WRITE | (stream.mode & FM_CREATES), stream.errors);
            files.Close(*made);
        }
        openElement(stream);
        stream.place = found.place;
        stream.copyPath = found.path;
        if (found.place && medium(CFMPath(found.path).Kind()).IsExistingStream(CFMPath(found.path)))
            openCopy(stream, 0);
        if (isNew && files.GetSize(*stream.element))
            makeEmptyCopy(stream);
        else if (isNew && stream.copy)
            stream.copy->backEnd.SetStreamSize(*stream.copy, 0);
    }

    static void makeEmptyCopy(CCopyHandle &stream)
    {
        makeWayToCopy(stream);
        openCopy(stream, FM_CREATE);
    }

    static void makeCopy(CCopyHandle &stream)
    {
        makeWayToCopy(stream);
        fillCopy(stream);
    }

    static void makeWayToCopy(CCopyHandle &stream)
    {
        if (!stream.place)
            makePlace(stream);
        makeStorages(CFMPath(stream.copyPath), stream.errors);
    }

    // All that is missing above a copy.
    static void makeStorages(const CFMPath &path, const ErrorPtr &errors)
    {
        for (size_t count = 1; count < path.Nodes().size(); ++count) {
            const CFMPath storage(path.Written(count));
            CFMFile &files = medium(storage.Kind());
            if (path.Nodes()[count - 1].kind != CFMPathNode::DRIVE && !files.IsExistingStorage(storage)) {
                const HandlePtr made = files.Open(storage, FM_CREATE | FM_READ_WRITE, errors);
                files.Close(*made);
            }
        }
    }

    // Null while nothing has been copied.
    static HandlePtr openCopies(const CCopyHandle &storage)
    {
        const CFMPath path(storage.copyPath);
        CFMFile &files = medium(path.Kind());
        return files.IsExistingStorage(path) ? files.Open(path, FM_READ_WRITE, storage.errors) : nullptr;
    }

    static void revertCopies(CFileHandle &copies, CFileHandle &elements)
    {
        for (const CFoundElement &found : copies.backEnd.EnumElements(copies, "*.*")) {
            const HandlePtr element = elements.backEnd.OpenElement(elements, found.name, found.kind, FM_READ);
            if (found.kind == FM_STORAGE) {
                const HandlePtr inner = copies.backEnd.OpenElement(copies, found.name, found.kind, FM_READ_WRITE);
                revertCopies(*inner, *element);
                inner->backEnd.Close(*inner);
            } else {
                copies.backEnd.Replace(CFMPath(ElementName(copies, found.name, found.kind)), *copies.errors,
                                       [&](CFileHandle &copy) { CopyContent(copy, *element); });
            }
            element->backEnd.Close(*element);
        }
    }
};

// In the outermost storage of the compound file that has copies.
CCpyOnWrFile::Found CCpyOnWrFile::findPlace(const CFMPath &path)
{
    const std::vector<CFMPathNode> &nodes = path.Nodes();
    for (size_t count = 1; path.Medium() == FM_COMPOUND && count < nodes.size(); ++count) {
        if (nodes[count - 1].kind != CFMPathNode::FILE_NAME && nodes[count - 1].kind != CFMPathNode::STORAGE)
            continue;
        const std::string above = path.Written(count);
        const auto place = places().find(ElementKey(above));
        if (const PlacePtr found = place == places().end() ? nullptr : living(place->second))
            return {found, found->Path() + path.GetNormalizedPath().substr(above.size())};
    }
    return {};
}

} // namespace

bool HasCopiedAncestor(const CFMPath &path) { return CCpyOnWrFile::findPlace(path).place != nullptr; }

CFMFile &TransactedFiles()
{
    static CFMFile &files = *new CTransactedFile;
    return files;
}

CFMFile &CopyOnWriteFiles()
{
    static CFMFile &files = *new CCpyOnWrFile;
    return files;
}
