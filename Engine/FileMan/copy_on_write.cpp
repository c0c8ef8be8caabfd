// Copy-on-write: the copy of a stream is made at its first write. A storage keeps the copies of those of its streams that are
// opened with FM_IN_COPY.
#include <map>

#include "FileMan/copies.h"
#include "Platform/folders.h"

namespace {

// Never less than a folder of our own: it is removed with all that is in it.
std::string new_folder(const platform::PrivateFolder &folder)
{
    const std::string path = platform::make_new_folder(folder.path() + "copies");
    if (path.empty())
        Fail(FM_FAILED, "CFMFile::GenTempFileName");
    return path + '/';
}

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
        if (!element.copy && element.place && element.version != element.place->version)
            joinCopy(element);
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
        storage.element = MediumOf(storage.kind).Open(CFMPath(storage.name), mode, storage.errors);
        storage.place = above.place;
        storage.copyPath = above.path;
        if (above.place)
            return;
        std::erase_if(places(), [](const auto &place) { return place.second.expired(); });
        std::weak_ptr<CCopyPlace> &place = places()[storage.key];
        storage.place = living(place);
        if (!storage.place) {
            const FolderPtr all = CopiesFolder();
            const std::string folder = new_folder(*all);
            const std::string path = storage.kind & FM_COMPOUND ? folder + "copies|" : folder;
            place = storage.place = std::make_shared<CCopyPlace>(path, folder, all);
        }
        storage.copyPath = storage.place->Path();
    }

    // An element that is to be new is emptied in its copy; one that is missing is made.
    void openStream(CCopyHandle &stream, const Found &found) const
    {
        CFMFile &files = MediumOf(stream.kind);
        const CFMPath path(stream.name);
        const bool isNew = stream.mode & FM_CREATES;
        if (isNew && !files.IsExistingStream(path)) {
            const HandlePtr made = files.Open(path, FM_READ_WRITE | (stream.mode & FM_CREATES), stream.errors);
            files.Close(*made);
        }
        openElement(stream);
        stream.place = found.place;
        stream.copyPath = found.path;
        if (found.place && MediumOf(CFMPath(found.path).Kind()).IsExistingStream(CFMPath(found.path)))
            openCopy(stream, 0);
        if (isNew && files.GetSize(*stream.element))
            makeEmptyCopy(stream);
        else if (isNew && stream.copy)
            stream.copy->backEnd.SetStreamSize(*stream.copy, 0);
    }

    // One that another stream of the element may have made since.
    static void joinCopy(CCopyHandle &stream)
    {
        stream.version = stream.place->version;
        if (const CFMPath path(stream.copyPath); !MediumOf(path.Kind()).IsExistingStream(path))
            return;
        CFileHandle &element = *stream.element;
        const uint64_t position = element.backEnd.Tell(element);
        openCopy(stream, 0);
        stream.copy->backEnd.Seek(*stream.copy, int64_t(position), 0);
    }

    static void makeEmptyCopy(CCopyHandle &stream)
    {
        makeWayToCopy(stream);
        ++stream.place->version;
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
            CFMFile &files = MediumOf(storage.Kind());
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
        CFMFile &files = MediumOf(path.Kind());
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

CFMFile &CopyOnWriteFiles()
{
    static CFMFile &files = *new CCpyOnWrFile;
    return files;
}
