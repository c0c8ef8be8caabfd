// The storage class that throws: opens, makes, moves and lists the elements of a folder or compound storage.
#include "FileMan/Compound/cfb.h"
#include "FileMan/checks.h"
#include "FileMan/manager.h"
#include "Platform/files.h"
#include "Platform/folders.h"
#include "fm.h"

namespace {

CFMManager &manager() { return CFMManager::Instance(); }

void hand_out_next(CFileHandle &storage, char *buffer, int size, uint16_t &kind, bool &found, CFMError &record)
{
    found = storage.nextFound < storage.found.size();
    const CFoundElement element = found ? storage.found[storage.nextFound++] : CFoundElement{"", FM_STREAM};
    CopyIntoBuffer(element.name, buffer, size > 0 ? size_t(size) : 0, record);
    kind = element.kind;
}

// An empty path, which is not the current folder.
bool names_nothing(const char *text)
{
    const CFMPath path(text);
    return path.Medium() == FM_PLAIN && path.FileName().empty();
}

// Whether a name means an element of this kind: "" and "." are the storage itself, and "in|" is no stream.
bool leads_to(const CFileHandle &storage, const std::string &name, uint32_t kind)
{
    return !name.empty() && name != "." && CFMPath(ElementName(storage, name, kind)).Kind() & kind;
}

bool replaces_open_stream(const CFileHandle &target, const CFileHandle &source)
{
    for (const std::string &inner : manager().elements.OpenStreamsIn(target.key))
        if (source.backEnd.IsExistingStream(CFMPath(source.name + inner)))
            return true;
    return false;
}

} // namespace

CFMStorageExcp::CFMStorageExcp() : errors_(std::make_shared<CFMError>()) {}
CFMStorageExcp::CFMStorageExcp(const char *path, uint32_t mode) : CFMStorageExcp() { Open(path, mode); }
CFMStorageExcp::CFMStorageExcp(const CFMStorageExcp &source) : CFMStorageExcp() { *this = source; }

CFMStorageExcp::~CFMStorageExcp()
{
    try {
        if (handle_)
            Close();
    } catch (const CFMError &) { // nobody is left to be told
    }
}

CFMStorageExcp &CFMStorageExcp::operator=(const CFMStorageExcp &source)
{
    if (this != &source) {
        CCheck::IsOpened(source.handle_, *errors_);
        const HandlePtr other = source.handle_;
        openAgain(other->name, other->mode & ~FM_CREATES);
    }
    return *this;
}

bool CFMStorageExcp::IsOpen() const { return handle_ != nullptr; }

void CFMStorageExcp::take(HandlePtr handle)
{
    manager().elements.Register(*handle);
    handle_ = std::move(handle);
}

// One that somebody of this process has open already, so that there is nothing to check.
void CFMStorageExcp::openAgain(const std::string &name, uint32_t mode)
{
    const std::lock_guard guard(manager().globalLock);
    if (handle_)
        Close();
    const CFMPath path(name);
    take(manager().BackEnd(path, mode, *errors_).Open(path, mode, errors_));
}

void CFMStorageExcp::Open(const char *text, uint32_t mode)
{
    Guarded(*errors_, "CFMStorage::Open", [&] {
        const CFMPath path(CFMPath(text).GetFullPath());
        const auto file = WaitForOthers(path, mode);
        const std::lock_guard guard(manager().globalLock);
        if (handle_)
            Close();
        if (!path.Kind())
            Fail(*errors_, FM_FAILED, "CFMStorage::Open");
        if (names_nothing(text))
            Fail(*errors_, FM_NOT_FOUND, "CFMStorage::Open");
        CFMFile &backEnd = manager().BackEnd(path, mode, *errors_);
        if (path.IsStream())
            Fail(*errors_, FM_INVALID_NAME, "CCheckStorage::Open");
        CCheck::CheckOpModeForStorage(ElementKey(path.Text()), mode, *errors_);
        take(backEnd.Open(path, mode, errors_));
    });
}

// Closed afterwards in any case.
void CFMStorageExcp::Close()
{
    Guarded(*errors_, "CFMStorage::Close", [&] {
        const std::lock_guard guard(manager().globalLock);
        if (!handle_)
            Fail(*errors_, FM_ACCESS_DENIED, "CCheck::Close");
        const HandlePtr handle = std::move(handle_);
        handle_ = nullptr;
        manager().elements.Unregister(*handle);
        handle->backEnd.Close(*handle);
    });
}

// The storage itself or a copy of it, in which its elements are.
CFileHandle &CFMStorageExcp::working() const
{
    CCheck::IsUsable(handle_, *errors_, false);
    return handle_->backEnd.Working(*handle_, false);
}

HandlePtr CFMStorageExcp::openElement(const char *name, uint32_t kind, uint32_t mode)
{
    CFileHandle &storage = working();
    if (!leads_to(storage, name, kind))
        Fail(*errors_, FM_INVALID_NAME, "CFMStorageExcp::OpenElement");
    const std::string key = KeyInStorage(storage, name, kind);
    if (kind & FM_STREAM)
        CCheck::CheckOpModeForStream(key, mode, *errors_);
    else
        CCheck::CheckOpModeForStorage(key, mode, *errors_);
    const HandlePtr element = storage.backEnd.OpenElement(storage, name, kind, mode);
    element->parent = handle_;
    return element;
}

void CFMStorageExcp::CreateStream(const char *name, uint32_t mode, CFMStreamExcp &stream)
{
    Guarded(*errors_, "CFMStorage::CreateStream", [&] { OpenStream(name, mode | FM_CREATE, stream); });
}

void CFMStorageExcp::OpenStream(const char *name, uint32_t mode, CFMStreamExcp &stream)
{
    Guarded(*errors_, "CFMStorage::OpenStream", [&] {
        const std::lock_guard guard(manager().globalLock);
        if (stream.handle_)
            stream.Close();
        stream.take(openElement(name, FM_STREAM, mode));
    });
}

void CFMStorageExcp::CreateStorage(const char *name, uint32_t mode, CFMStorageExcp &storage)
{
    Guarded(*errors_, "CFMStorage::CreateStorage", [&] { OpenStorage(name, mode | FM_CREATE, storage); });
}

void CFMStorageExcp::OpenStorage(const char *name, uint32_t mode, CFMStorageExcp &storage)
{
    Guarded(*errors_, "CFMStorage::OpenStorage", [&] {
        const std::lock_guard guard(manager().globalLock);
        const HandlePtr element = openElement(name, FM_STORAGE, mode);
        if (storage.handle_)
            storage.Close();
        storage.take(element);
    });
}

void CFMStorageExcp::Commit()
{
    Guarded(*errors_, "CFMStorage::Commit", [&] {
        CCheck::IsUsable(handle_, *errors_);
        handle_->backEnd.Commit(*handle_);
    });
}

void CFMStorageExcp::Revert()
{
    Guarded(*errors_, "CFMStorage::Revert", [&] {
        CCheck::IsUsable(handle_, *errors_);
        handle_->backEnd.Revert(*handle_);
    });
}

// Both storages lie on one medium.
void CFMStorageExcp::CopyTo(const CFMStorageExcp &other)
{
    Guarded(*errors_, "CFMStorage::CopyTo", [&] {
        CCheck::IsOpened(handle_, *errors_);
        CCheck::IsOpened(other.handle_, *errors_);
        CFileHandle &target = working(), &source = other.working();
        if (&target.backEnd != &source.backEnd || replaces_open_stream(target, source))
            Fail(*errors_, FM_ACCESS_DENIED, "CFMStorage::CopyTo");
        target.backEnd.CopyTo(target, source);
    });
}

// Both storages are open, and nobody has the element.
void CFMStorageExcp::checkElement(const char *name, const CFMStorageExcp &target) const
{
    CCheck::IsOpened(handle_, *errors_);
    CCheck::IsOpened(target.handle_, *errors_);
    CCheck::IsClosed(working().name + std::string(name), *errors_); // a null name throws
}

void CFMStorageExcp::MoveElementTo(const char *name, const CFMStorageExcp &target, const char *newName)
{
    Guarded(*errors_, "CFMStorage::MoveElementTo", [&] {
        checkElement(name, target);
        CFileHandle &from = working(), &to = target.working();
        if (&from.backEnd != &to.backEnd)
            Fail(*errors_, FM_ACCESS_DENIED, "CFMStorage::MoveElementTo");
        from.backEnd.MoveElementTo(to, newName, from, name);
    });
}

// A new content of the element in the target, whole or not at all.
void CFMStorageExcp::CopyElementTo(const char *name, const CFMStorageExcp &target, const char *newName)
{
    Guarded(*errors_, "CFMStorage::CopyElementTo", [&] {
        checkElement(name, target);
        const CFileHandle &to = target.working();
        if (to.kind & FM_COMPOUND && !(to.mode & (FM_WRITE | FM_READ_WRITE)))
            Fail(*errors_, FM_ACCESS_DENIED, "CFMStorage::CopyElementTo");
        CFMStreamExcp source;
        OpenStream(name, FM_EXCLUSIVE | FM_DIRECT | FM_READ, source);
        source.Copy(ElementName(to, newName, FM_STREAM).c_str(), 0, false);
    });
}

void CFMStorageExcp::RemoveElement(const char *name, bool force)
{
    Guarded(*errors_, "CFMStorage::RemoveElement", [&] {
        checkElement(name, *this);
        working().backEnd.RemoveElement(working(), name, force);
    });
}

void CFMStorageExcp::RenameElement(const char *oldName, const char *newName)
{
    Guarded(*errors_, "CFMStorage::RenameElement", [&] {
        checkElement(oldName, *this);
        working().backEnd.RenameElement(working(), oldName, newName);
    });
}

// The one text that is cut with a note.
void CFMStorageExcp::handOutName(const char *element, char *buffer, int size, const char *operation)
{
    if (!buffer || size < 1)
        Fail(FM_BUFFER_TOO_SMALL, operation);
    CCheck::IsOpened(handle_, *errors_);
    const std::string name = HostsName(element ? ElementName(*handle_, element, FM_STORAGE) : handle_->name);
    if (CopyIntoBuffer(name, buffer, size_t(size), *errors_) < name.size()) {
        errors_->set_m_Id(FM_BUFFER_TOO_SMALL);
        errors_->set_m_Str(operation);
    }
}

void CFMStorageExcp::GetStorageName(char *buffer, int size)
{
    Guarded(*errors_, "CFMStorage::GetStorageName",
            [&] { handOutName(nullptr, buffer, size, "CFMStorageExcp::GetStorageName"); });
}

void CFMStorageExcp::GetRelativeStorageName(const char *name, char *buffer, int size)
{
    Guarded(*errors_, "CFMStorage::GetRelativeStorageName",
            [&] { handOutName(name, buffer, size, "CFMStorageExcp::GetRelativeStorageName"); });
}

void CFMStorageExcp::GetParentStorage(CFMStorageExcp &parent)
{
    Guarded(*errors_, "CFMStorage::GetParentStorage", [&] {
        CCheck::IsOpened(handle_, *errors_);
        const HandlePtr storage = handle_; // `parent` may be this object
        parent.Open(CFMPath(storage->name).GetParentPath().c_str(), storage->mode & ~FM_CREATES);
    });
}

void CFMStorageExcp::GetStorageType(uint16_t &kind)
{
    CCheck::IsOpened(handle_, *errors_);
    kind = uint16_t(handle_->kind);
}

void CFMStorageExcp::EnumFirstElement(const char *pattern, char *buffer, int size, uint16_t &kind, bool &found)
{
    Guarded(*errors_, "CFMStorage::EnumFirstElement", [&] {
        handle_->found = working().backEnd.EnumElements(working(), pattern);
        handle_->nextFound = 0;
        hand_out_next(*handle_, buffer, size, kind, found, *errors_);
    });
}

void CFMStorageExcp::EnumNextElement(char *buffer, int size, uint16_t &kind, bool &found)
{
    Guarded(*errors_, "CFMStorage::EnumNextElement", [&] {
        CCheck::IsOpened(handle_, *errors_);
        hand_out_next(*handle_, buffer, size, kind, found, *errors_);
    });
}

bool CFMStorageExcp::IsExistingElement(const char *name)
{
    return Guarded(*errors_, "CFMStorage::IsExistingElement",
                   [&] { return working().backEnd.IsExistingElement(working(), name); });
}

IPropertySetStorage *CFMStorageExcp::GetIPropertySetStorage() { return nullptr; }
_FM_ERROR CFMStorageExcp::GetLastError() const { return errors_->get_m_Id(); }
void CFMStorageExcp::WriteLog(const char *) {}

bool CFMStorageExcp::IsExistingStorage(const char *text)
{
    const std::lock_guard guard(manager().globalLock);
    const CFMPath path(CFMPath(text).GetFullPath());
    CFMError record;
    return path.IsStorage() && !names_nothing(text) &&
           manager().GetFileWorker(path.Kind(), record).IsExistingStorage(path);
}

bool CFMStorageExcp::IsItCompoundStorage(const char *text)
{
    CFMError record;
    return Guarded(record, "CFMStorage::IsItCompoundStorage", [&] {
        const CFMPath path(text);
        return path.Kind() == (FM_COMPOUND | FM_STORAGE) && cfb::File::is_compound(path.FileName());
    });
}

void CFMStorageExcp::Remove(const char *text, bool force)
{
    CFMError record;
    Guarded(record, "CFMStorage::Remove", [&] {
        if (names_nothing(text))
            Fail(record, FM_NOT_FOUND, "CFMStorage::Remove");
        const CFMPath path(CFMPath(text).GetFullPath());
        const auto file = WaitForOthers(path, FM_CREATE);
        const std::lock_guard guard(manager().globalLock);
        CCheck::IsClosed(path.Text(), record);
        manager().GetFileWorker(path.Kind(), record).Remove(path, force, record);
    });
}

void CFMStorageExcp::GetTempStorageName(char *buffer, int size)
{
    CFMError record;
    Guarded(record, "CFMStorage::GetTempStorageName", [&] {
        if (!buffer || size < 1)
            Fail(record, FM_BUFFER_TOO_SMALL, "CFMStorageExcp::GetTempStorageName");
        const std::string folder = platform::make_new_folder(platform::temporary_folder() + "Temp");
        if (folder.empty())
            Fail(record, FM_FAILED, "CFMStorageExcp::GetTempStorageName");
        CopyIntoBuffer(folder + '/', buffer, size_t(size), record);
    });
}
