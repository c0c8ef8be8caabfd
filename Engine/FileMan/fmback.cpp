// What is the same on all media.
#include "FileMan/fmback.h"

#include <algorithm>

#include "FileMan/manager.h"

CFileHandle::CFileHandle(CFMFile &from, std::string path, uint32_t openMode, uint32_t elementKind, ErrorPtr record,
                         std::string elementKey)
    : backEnd(from), name(std::move(path)), key(elementKey.empty() ? ElementKey(name) : std::move(elementKey)),
      mode(openMode), kind(elementKind), errors(std::move(record))
{
}

CFileHandle::~CFileHandle() = default;

CFMFile::~CFMFile() = default;

bool CFMFile::MoveStream(const CFMPath &, const CFMPath &) { return false; }
void CFMFile::Revert(CFileHandle &) {}
void CFMFile::Lock(CFileHandle &, uint32_t) {}
void CFMFile::Unlock(CFileHandle &) {}

CFileHandle &CFMFile::Working(CFileHandle &element, bool) { return element; }

void CFMFile::GetMemFilePtr(CFileHandle &stream, uint8_t *&, uint32_t &) { refuse(stream, "GetMemFilePtr"); }

HandlePtr CFMFile::OpenElement(CFileHandle &storage, const std::string &name, uint32_t kind, uint32_t mode)
{
    const CFMPath path(ElementName(storage, name, kind));
    return CFMManager::Instance().BackEnd(path, mode, *storage.errors).Open(path, mode, storage.errors);
}

std::vector<CFoundElement> CFMFile::EnumElements(CFileHandle &storage, const std::string &)
{
    refuse(storage, "EnumFirstElement");
}

bool CFMFile::IsExistingElement(CFileHandle &storage, const std::string &) { refuse(storage, "IsExistingElement"); }

void CFMFile::RemoveElement(CFileHandle &storage, const std::string &, bool) { refuse(storage, "RemoveElement"); }

void CFMFile::MoveElementTo(CFileHandle &, const std::string &, CFileHandle &storage, const std::string &)
{
    refuse(storage, "MoveElementTo");
}

void CFMFile::RenameElement(CFileHandle &storage, const std::string &oldName, const std::string &newName)
{
    MoveElementTo(storage, newName, storage, oldName);
}

void CFMFile::CopyTo(CFileHandle &, CFileHandle &source) { refuse(source, "CopyTo"); }
void CFMFile::ReplaceStorage(const CFMPath &, CFileHandle &source) { refuse(source, "CopyTo"); }

namespace {
constexpr size_t COPY_BLOCK = 64 << 10;
}

uint64_t CFMFile::CopyContent(CFileHandle &target, CFileHandle &source, uint64_t most)
{
    const auto block = std::make_unique_for_overwrite<char[]>(COPY_BLOCK);
    uint64_t copied = 0;
    while (copied < most) {
        const auto wanted = uint32_t(std::min<uint64_t>(COPY_BLOCK, most - copied));
        const uint32_t count = source.backEnd.Read(source, block.get(), wanted);
        if (!count)
            break;
        copied += target.backEnd.Write(target, block.get(), count);
    }
    return copied;
}

uint64_t CFMFile::CopyWithin(CFileHandle &target, CFileHandle &source, uint64_t most)
{
    const uint64_t size = source.backEnd.GetSize(source), from = source.backEnd.Tell(source);
    const uint64_t to = target.mode & FM_APPEND ? size : target.backEnd.Tell(target);
    most = std::min(most, size - std::min(size, from));
    if (to <= from || to >= from + most)
        return CopyContent(target, source, most);
    const auto block = std::make_unique_for_overwrite<char[]>(COPY_BLOCK);
    for (uint64_t left = most; left;) { // from behind, since the start of the copy lies on the rest of the source
        const auto count = uint32_t(std::min<uint64_t>(COPY_BLOCK, left));
        left -= count;
        source.backEnd.Seek(source, int64_t(from + left), 0);
        target.backEnd.Seek(target, int64_t(to + left), 0);
        if (source.backEnd.Read(source, block.get(), count) != count)
            Fail(*source.errors, FM_READ_FAILED, "CFMStreamExcp::CopyTo");
        target.backEnd.Write(target, block.get(), count);
    }
    source.backEnd.Seek(source, int64_t(from + most), 0);
    target.backEnd.Seek(target, int64_t(to + most), 0);
    return most;
}

void CFMFile::refuse(CFileHandle &element, const char *operation) const
{
    Fail(*element.errors, FM_ACCESS_DENIED, text(operation));
}

std::string ElementName(const CFileHandle &storage, const std::string &name, uint32_t kind)
{
    std::string full = storage.name + name;
    if (kind & FM_STORAGE)
        full += storage.name.empty() ? '/' : storage.name.back();
    return full;
}

std::string KeyInStorage(const CFileHandle &storage, const std::string &name, uint32_t kind)
{
    if (!(storage.kind & FM_COMPOUND) || !IsPlainElementName(name))
        return ElementKey(ElementName(storage, name, kind));
    return storage.key + InnerKey(name) + (kind & FM_STORAGE ? "|" : "");
}
