// The classes that answer codes: each operation runs the one of the same name that throws.
#include "FileMan/errors.h"
#include "fm.h"

namespace {

// The record keeps its first failure.
template <class Call>
_FM_ERROR answer(CFMError &record, const char *operation, _FM_ERROR other, Call call) noexcept
{
    const platform::NotCancelled here;
    try {
        call();
        return FM_OK;
    } catch (CFMError &error) {
        record.SetError(error);
        return error.get_m_Id();
    } catch (...) {
        record.SetError(operation, other);
        return other;
    }
}

} // namespace

CFMStream::CFMStream() = default;
CFMStream::CFMStream(const char *path, uint32_t mode) { Open(path, mode); }
CFMStream::CFMStream(const CFMStream &source) = default;
CFMStream::~CFMStream() = default;

// Answers the source when it fails.
const CFMStream &CFMStream::operator=(CFMStream &source)
{
    try {
        CFMStreamExcp::operator=(source);
        return *this;
    } catch (...) {
        return source;
    }
}

_FM_ERROR CFMStream::GetLastError() { return errors_->GetLastErrorId(); }

_FM_ERROR CFMStream::IsOpen(bool &open)
{
    return answer(*errors_, "CFMStream::IsOpen", FM_OPEN_FAILED, [&] { open = CFMStreamExcp::IsOpen(); });
}

_FM_ERROR CFMStream::Open(const char *path, uint32_t mode)
{
    return answer(*errors_, "CFMStream::Open", FM_OPEN_FAILED, [&] { CFMStreamExcp::Open(path, mode); });
}

_FM_ERROR CFMStream::Close()
{
    return answer(*errors_, "CFMStream::Close", FM_FAILED, [&] { CFMStreamExcp::Close(); });
}

_FM_ERROR CFMStream::Read(void *buffer, uint32_t count, uint32_t &read)
{
    return answer(*errors_, "CFMStream::Read", FM_READ_FAILED, [&] { read = CFMStreamExcp::Read(buffer, count); });
}

_FM_ERROR CFMStream::Read(void *buffer, uint32_t count, uint32_t position, uint32_t &read)
{
    return answer(*errors_, "CFMStream::Read", FM_READ_FAILED,
                  [&] { read = CFMStreamExcp::Read(buffer, count, position); });
}

_FM_ERROR CFMStream::Write(const void *data, uint32_t count, uint32_t &written)
{
    return answer(*errors_, "CFMStream::Write", FM_WRITE_FAILED, [&] { written = CFMStreamExcp::Write(data, count); });
}

_FM_ERROR CFMStream::Write(const void *data, uint32_t count, uint32_t position, uint32_t &written)
{
    return answer(*errors_, "CFMStream::Write", FM_WRITE_FAILED,
                  [&] { written = CFMStreamExcp::Write(data, count, position); });
}

_FM_ERROR CFMStream::Seek(int32_t offset, uint32_t origin, uint32_t &position)
{
    return answer(*errors_, "CFMStream::Seek", FM_SEEK_FAILED, [&] { position = CFMStreamExcp::Seek(offset, origin); });
}

_FM_ERROR CFMStream::Tell(uint32_t &position)
{
    return answer(*errors_, "CFMStream::Tell", FM_FAILED, [&] { position = CFMStreamExcp::Tell(); });
}

_FM_ERROR CFMStream::Lock(uint32_t milliseconds)
{
    return answer(*errors_, "CFMStream::Lock", FM_LOCK_VIOLATION, [&] { CFMStreamExcp::Lock(milliseconds); });
}

_FM_ERROR CFMStream::Unlock()
{
    return answer(*errors_, "CFMStream::Unlock", FM_LOCK_VIOLATION, [&] { CFMStreamExcp::Unlock(); });
}

_FM_ERROR CFMStream::CopyTo(CFMStream &destination, uint32_t count, uint32_t &copied)
{
    return answer(*errors_, "CFMStream::CopyTo", FM_FAILED,
                  [&] { copied = CFMStreamExcp::CopyTo(destination, count); });
}

_FM_ERROR CFMStream::Copy(const char *destination, uint32_t &copied, uint32_t mode, bool append)
{
    return answer(*errors_, "CFMStream::Copy", FM_FAILED,
                  [&] { copied = CFMStreamExcp::Copy(destination, mode, append); });
}

_FM_ERROR CFMStream::Commit()
{
    return answer(*errors_, "CFMStream::Commit", FM_FAILED, [&] { CFMStreamExcp::Commit(); });
}

_FM_ERROR CFMStream::Revert()
{
    return answer(*errors_, "CFMStream::Revert", FM_FAILED, [&] { CFMStreamExcp::Revert(); });
}

_FM_ERROR CFMStream::Clone(CFMStream &target)
{
    return answer(*errors_, "CFMStream::Clone", FM_FAILED, [&] { CFMStreamExcp::Clone(target); });
}

_FM_ERROR CFMStream::OpenAtOffset(CFMStream &target)
{
    return answer(*errors_, "CFMStream::OpenAtOffset", FM_FAILED, [&] { CFMStreamExcp::OpenAtOffset(target); });
}

_FM_ERROR CFMStream::GetStreamSize(uint32_t &size)
{
    return answer(*errors_, "CFMStream::GetStreamSize", FM_FAILED, [&] { size = CFMStreamExcp::GetStreamSize(); });
}

_FM_ERROR CFMStream::SetStreamSize(uint32_t size)
{
    return answer(*errors_, "CFMStream::SetStreamSize", FM_FAILED, [&] { CFMStreamExcp::SetStreamSize(size); });
}

_FM_ERROR CFMStream::GetStreamName(char *buffer, int size)
{
    return answer(*errors_, "CFMStream::GetStreamName", FM_FAILED, [&] { CFMStreamExcp::GetStreamName(buffer, size); });
}

_FM_ERROR CFMStream::GetStorage(CFMStorage &storage)
{
    return answer(*errors_, "CFMStream::GetStorage", FM_FAILED, [&] { CFMStreamExcp::GetStorage(storage); });
}

_FM_ERROR CFMStream::GetStreamType(uint32_t &kind)
{
    return answer(*errors_, "CFMStream::GetStreamType", FM_FAILED, [&] { CFMStreamExcp::GetStreamType(kind); });
}

_FM_ERROR CFMStream::GetMemFilePtr(uint8_t *&data, uint32_t &size)
{
    return answer(*errors_, "CFMStream::GetMemFilePtr", FM_FAILED, [&] { CFMStreamExcp::GetMemFilePtr(data, size); });
}

_FM_ERROR CFMStream::IsExistingStream(const char *path, bool &exists)
{
    return code_of(FM_OPEN_FAILED, [&] { exists = CFMStreamExcp::IsExistingStream(path); });
}

_FM_ERROR CFMStream::IsItCompoundStream(const char *path, bool &compound)
{
    return code_of(FM_OPEN_FAILED, [&] { compound = CFMStreamExcp::IsItCompoundStream(path); });
}

_FM_ERROR CFMStream::IsInUse(const char *path, bool &inUse)
{
    return code_of(FM_OPEN_FAILED, [&] { inUse = CFMStreamExcp::IsInUse(path); });
}

_FM_ERROR CFMStream::Copy(const char *destination, const char *source, uint32_t mode, bool append)
{
    return code_of(FM_FAILED, [&] { CFMStreamExcp::Copy(destination, source, mode, append); });
}

_FM_ERROR CFMStream::Move(const char *destination, const char *source)
{
    return code_of(FM_FAILED, [&] { CFMStreamExcp::Move(destination, source); });
}

_FM_ERROR CFMStream::Remove(const char *path)
{
    return code_of(FM_REMOVE_FAILED, [&] { CFMStreamExcp::Remove(path, false); });
}

_FM_ERROR CFMStream::MakePath(char *buffer, int size, const char **parts)
{
    return code_of(FM_FAILED, [&] { CFMStreamExcp::MakePath(buffer, size, parts); });
}

_FM_ERROR CFMStream::SplitPath(const char *path, char **parts, int *sizes)
{
    return code_of(FM_FAILED, [&] { CFMStreamExcp::SplitPath(path, parts, sizes); });
}

_FM_ERROR CFMStream::MakePathFrom3(char *buffer, int size, const char **parts)
{
    return code_of(FM_FAILED, [&] { CFMStreamExcp::MakePathFrom3(buffer, size, parts); });
}

_FM_ERROR CFMStream::SplitPathInto3(const char *path, char **parts, int *sizes)
{
    return code_of(FM_FAILED, [&] { CFMStreamExcp::SplitPathInto3(path, parts, sizes); });
}

_FM_ERROR CFMStream::GetRelativePath(const char *base, const char *target, char *buffer, int size)
{
    return code_of(FM_FAILED, [&] { CFMStreamExcp::GetRelativePath(base, target, buffer, size); });
}

_FM_ERROR CFMStream::GetFullPathFromRelative(const char *base, const char *relative, char *buffer, int size)
{
    return code_of(FM_FAILED, [&] { CFMStreamExcp::GetFullPathFromRelative(base, relative, buffer, size); });
}

_FM_ERROR CFMStream::GetFullPathFromRelative(const char *path, char *buffer, int size)
{
    return code_of(FM_FAILED, [&] { CFMStreamExcp::GetFullPathFromRelative(path, buffer, size); });
}

_FM_ERROR CFMStream::GetTempStreamName(char *buffer, int size)
{
    return code_of(FM_FAILED, [&] { CFMStreamExcp::GetTempStreamName(buffer, size); });
}

CFMStorage::CFMStorage() = default;
CFMStorage::CFMStorage(const char *path, uint32_t mode) : CFMStorageExcp(path, mode) {}
CFMStorage::CFMStorage(const CFMStorage &source) = default;
CFMStorage::~CFMStorage() = default;
CFMStorage &CFMStorage::operator=(const CFMStorage &source) = default;

_FM_ERROR CFMStorage::GetLastError() { return errors_->GetLastErrorId(); }

_FM_ERROR CFMStorage::GetIPropertySetStorage(IPropertySetStorage *&properties)
{
    properties = CFMStorageExcp::GetIPropertySetStorage();
    return FM_OK;
}

// Searches leave no failure in the record, unless the medium does.
_FM_ERROR CFMStorage::EnumFirstElement(const char *pattern, char *buffer, int size, uint16_t &kind, bool &found)
{
    return code_of(FM_FAILED, [&] { CFMStorageExcp::EnumFirstElement(pattern, buffer, size, kind, found); });
}

_FM_ERROR CFMStorage::EnumNextElement(char *buffer, int size, uint16_t &kind, bool &found)
{
    return code_of(FM_FAILED, [&] { CFMStorageExcp::EnumNextElement(buffer, size, kind, found); });
}

_FM_ERROR CFMStorage::IsExistingElement(const char *name, bool &exists)
{
    return code_of(FM_FAILED, [&] { exists = CFMStorageExcp::IsExistingElement(name); });
}

_FM_ERROR CFMStorage::IsOpen(bool &open)
{
    return answer(*errors_, "CFMStorage::IsOpen", FM_OPEN_FAILED, [&] { open = CFMStorageExcp::IsOpen(); });
}

_FM_ERROR CFMStorage::Open(const char *path, uint32_t mode)
{
    return answer(*errors_, "CFMStorage::Open", FM_OPEN_FAILED, [&] { CFMStorageExcp::Open(path, mode); });
}

_FM_ERROR CFMStorage::Close()
{
    return answer(*errors_, "CFMStorage::Close", FM_FAILED, [&] { CFMStorageExcp::Close(); });
}

_FM_ERROR CFMStorage::CreateStream(const char *name, uint32_t mode, CFMStream &stream)
{
    return answer(*errors_, "CFMStorage::CreateStream", FM_CREATE_FAILED,
                  [&] { CFMStorageExcp::CreateStream(name, mode, stream); });
}

_FM_ERROR CFMStorage::OpenStream(const char *name, uint32_t mode, CFMStream &stream)
{
    return answer(*errors_, "CFMStorage::OpenStream", FM_OPEN_FAILED,
                  [&] { CFMStorageExcp::OpenStream(name, mode, stream); });
}

_FM_ERROR CFMStorage::CreateStorage(const char *name, uint32_t mode, CFMStorage &storage)
{
    return answer(*errors_, "CFMStorage::CreateStorage", FM_CREATE_FAILED,
                  [&] { CFMStorageExcp::CreateStorage(name, mode, storage); });
}

_FM_ERROR CFMStorage::OpenStorage(const char *name, uint32_t mode, CFMStorage &storage)
{
    return answer(*errors_, "CFMStorage::OpenStorage", FM_OPEN_FAILED,
                  [&] { CFMStorageExcp::OpenStorage(name, mode, storage); });
}

_FM_ERROR CFMStorage::CopyTo(const CFMStorage &other)
{
    return answer(*errors_, "CFMStorage::CopyTo", FM_FAILED, [&] { CFMStorageExcp::CopyTo(other); });
}

_FM_ERROR CFMStorage::Commit()
{
    return answer(*errors_, "CFMStorage::Commit", FM_FAILED, [&] { CFMStorageExcp::Commit(); });
}

_FM_ERROR CFMStorage::Revert()
{
    return answer(*errors_, "CFMStorage::Revert", FM_FAILED, [&] { CFMStorageExcp::Revert(); });
}

_FM_ERROR CFMStorage::MoveElementTo(const char *name, const CFMStorage &destination, const char *newName)
{
    return answer(*errors_, "CFMStorage::MoveElementTo", FM_FAILED,
                  [&] { CFMStorageExcp::MoveElementTo(name, destination, newName); });
}

_FM_ERROR CFMStorage::CopyElementTo(const char *name, const CFMStorage &destination, const char *newName)
{
    return answer(*errors_, "CFMStorage::CopyElementTo", FM_FAILED,
                  [&] { CFMStorageExcp::CopyElementTo(name, destination, newName); });
}

_FM_ERROR CFMStorage::RemoveElement(const char *name)
{
    return answer(*errors_, "CFMStorage::RemoveElement", FM_FAILED,
                  [&] { CFMStorageExcp::RemoveElement(name, false); });
}

_FM_ERROR CFMStorage::RenameElement(const char *oldName, const char *newName)
{
    return answer(*errors_, "CFMStorage::RenameElement", FM_FAILED,
                  [&] { CFMStorageExcp::RenameElement(oldName, newName); });
}

_FM_ERROR CFMStorage::GetStorageName(char *buffer, int size)
{
    return answer(*errors_, "CFMStorage::GetStorageName", FM_FAILED,
                  [&] { CFMStorageExcp::GetStorageName(buffer, size); });
}

_FM_ERROR CFMStorage::GetRelativeStorageName(const char *name, char *buffer, int size)
{
    return answer(*errors_, "CFMStorage::GetRelativeStorageName", FM_FAILED,
                  [&] { CFMStorageExcp::GetRelativeStorageName(name, buffer, size); });
}

_FM_ERROR CFMStorage::GetParentStorage(CFMStorage &parent)
{
    return answer(*errors_, "CFMStorage::GetParentStorage", FM_FAILED,
                  [&] { CFMStorageExcp::GetParentStorage(parent); });
}

_FM_ERROR CFMStorage::GetStorageType(uint16_t &kind)
{
    return answer(*errors_, "CFMStorage::GetStorageType", FM_FAILED, [&] { CFMStorageExcp::GetStorageType(kind); });
}

_FM_ERROR CFMStorage::IsItCompoundStorage(const char *path, bool &compound)
{
    return code_of(FM_OPEN_FAILED, [&] { compound = CFMStorageExcp::IsItCompoundStorage(path); });
}

_FM_ERROR CFMStorage::IsExistingStorage(const char *path, bool &exists)
{
    return code_of(FM_OPEN_FAILED, [&] { exists = CFMStorageExcp::IsExistingStorage(path); });
}

_FM_ERROR CFMStorage::Remove(const char *path, bool force)
{
    return code_of(FM_REMOVE_FAILED, [&] { CFMStorageExcp::Remove(path, force); });
}

_FM_ERROR CFMStorage::GetTempStorageName(char *buffer, int size)
{
    return code_of(FM_FAILED, [&] { CFMStorageExcp::GetTempStorageName(buffer, size); });
}
