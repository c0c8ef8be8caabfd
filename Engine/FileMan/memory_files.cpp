// Streams in memory: "*name".
//
// Every open makes a name that is missing. The bytes stay after the last close until the stream is removed. There are
// no storages.
#include <cstring>

#include "FileMan/manager.h"

namespace {

struct CSharedMemoryFileHandle : CFileHandle {
    using CFileHandle::CFileHandle;
    ~CSharedMemoryFileHandle() override { leave(); }

    void leave()
    {
        if (block)
            --block->users;
        block.reset();
    }

    CShMemRegister::BlockPtr block;
    uint64_t position = 0;
};

class CSharedMemoryFile : public CFMFile {
public:
    CSharedMemoryFile() : CFMFile("CSharedMemoryFile") {}

    HandlePtr Open(const CFMPath &path, uint32_t mode, const ErrorPtr &errors) override
    {
        if (path.IsStorage())
            Fail(*errors, FM_INVALID_NAME, "CMemoryFile::Open");
        auto stream =
            std::make_shared<CSharedMemoryFileHandle>(*this, path.Text(), mode, FM_MEMORY | FM_STREAM, errors);
        use(*stream, blocks().FindOrAddBlock(stream->key));
        if (mode & FM_CREATES)
            SetStreamSize(*stream, 0);
        return stream;
    }

    void Close(CFileHandle &element) override
    {
        CSharedMemoryFileHandle &stream = mine(element);
        if (!stream.block)
            Fail(*element.errors, FM_INVALID_NAME, text("Close"));
        stream.leave();
    }

    bool IsExistingStream(const CFMPath &path) override
    {
        return blocks().FindBlock(ElementKey(path.Text())) != nullptr;
    }

    bool IsExistingStorage(const CFMPath &) override { Fail(FM_ACCESS_DENIED, text("IsExistingStorage")); }

    void Remove(const CFMPath &path, bool, CFMError &record) override
    {
        const std::string key = ElementKey(path.Text());
        const CShMemRegister::BlockPtr block = blocks().FindBlock(key);
        if (!block)
            Fail(record, FM_NOT_FOUND, text("Remove"));
        if (block->users)
            Fail(record, FM_NO_MEMORY, text("Remove"));
        blocks().RemoveBlock(key);
    }

    void Replace(const CFMPath &path, CFMError &record, const Fill &fill) override
    {
        CSharedMemoryFileHandle stream(*this, path.Text(), FM_READ_WRITE, path.Kind(), borrowed(record));
        use(stream, std::make_shared<CShMemBlock>());
        fill(stream);
        const CShMemRegister::BlockPtr filled = stream.block;
        Close(stream);
        blocks().SetBlock(stream.key, filled);
    }

    uint32_t Read(CFileHandle &element, void *buffer, uint32_t count) override
    {
        CSharedMemoryFileHandle &stream = mine(element);
        const uint32_t length = stream.block->Length();
        if (stream.position >= length)
            return 0;
        count = std::min<uint32_t>(count, length - uint32_t(stream.position));
        std::memcpy(buffer, stream.block->Data() + stream.position, count);
        stream.position += count;
        return count;
    }

    uint32_t Write(CFileHandle &element, const void *data, uint32_t count) override
    {
        if (!count)
            return 0;
        CSharedMemoryFileHandle &stream = mine(element);
        const uint64_t start = stream.mode & FM_APPEND ? stream.block->Length() : Seek(stream, 0, 1);
        grow(stream, start + count);
        std::memcpy(stream.block->Data() + start, data, count);
        stream.position = start + count;
        return count;
    }

    // A position beyond the end makes the stream longer.
    uint64_t Seek(CFileHandle &element, int64_t offset, uint32_t origin) override
    {
        CSharedMemoryFileHandle &stream = mine(element);
        const int64_t length = stream.block->Length();
        const int64_t here = std::min<int64_t>(int64_t(stream.position), length);
        const int64_t position = origin == 0 ? offset : origin == 1 ? here + offset : origin == 2 ? length + offset : 0;
        if (position < 0)
            Fail(*element.errors, FM_INVALID_PARAMETER, text("Seek"));
        grow(stream, uint64_t(position));
        return stream.position = uint64_t(position);
    }

    uint64_t GetSize(CFileHandle &element) override { return mine(element).block->Length(); }

    void SetStreamSize(CFileHandle &element, uint64_t size) override
    {
        CSharedMemoryFileHandle &stream = mine(element);
        grow(stream, size);
        stream.block->SetLength(uint32_t(size));
        stream.position = std::min(stream.position, size);
    }

    HandlePtr Clone(CFileHandle &element, const ErrorPtr &errors) override
    {
        CSharedMemoryFileHandle &stream = mine(element);
        auto clone = std::make_shared<CSharedMemoryFileHandle>(*this, stream.name, stream.mode, stream.kind, errors);
        use(*clone, stream.block);
        clone->position = stream.position;
        return clone;
    }

    void Commit(CFileHandle &) override {}

    void GetMemFilePtr(CFileHandle &stream, uint8_t *&data, uint32_t &size) override
    {
        data = mine(stream).block->Data();
        size = mine(stream).block->Length();
    }

private:
    static CShMemRegister &blocks() { return CFMManager::Instance().blocks; }
    static CSharedMemoryFileHandle &mine(CFileHandle &element)
    {
        return static_cast<CSharedMemoryFileHandle &>(element);
    }

    static void use(CSharedMemoryFileHandle &stream, CShMemRegister::BlockPtr block)
    {
        stream.block = std::move(block);
        ++stream.block->users;
    }

    void grow(CSharedMemoryFileHandle &stream, uint64_t size)
    {
        if (size > stream.block->Length() && (size > UINT32_MAX || !stream.block->SetLength(uint32_t(size))))
            Fail(*stream.errors, FM_NO_MEMORY, text("ReAlloc"));
    }
};

} // namespace

CFMFile &MemoryFiles()
{
    static CFMFile &files = *new CSharedMemoryFile;
    return files;
}
