// Transacted elements: their copy has their content from the start, and everything is read and written there.
#include "FileMan/copies.h"

namespace {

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

} // namespace

std::string HostsName(const std::string &name)
{
    const std::lock_guard guard(CFMManager::Instance().globalLock);
    for (const CFileHandle *const open : CFMManager::Instance().elements.OpenElements())
        if (&open->backEnd == &TransactedFiles() && open->kind & FM_STORAGE)
            if (const std::string &copy = static_cast<const CCopyHandle *>(open)->copyPath; name.starts_with(copy))
                return HostsName(open->name + name.substr(copy.size()));
    return name;
}

CFMFile &TransactedFiles()
{
    static CFMFile &files = *new CTransactedFile;
    return files;
}
