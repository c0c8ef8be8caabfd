// Where elements lie: one back end for each medium (plain_files.cpp, Compound/back_end.cpp, memory_files.cpp).
//
// A back end opens elements and works on them. It holds nothing itself: all that belongs to an open element is in its
// handle, which knows the back end that made it. Paths are full paths. An operation that fails writes into the record
// of the element concerned and throws it (errors.h).
//
// Streams and storages come here after the checks of checks.h; the manager chooses the back end.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "FileMan/errors.h"
#include "FileMan/fmpath.h"
#include "Platform/forks.h"

class CFMFile;
using ErrorPtr = std::shared_ptr<CFMError>;

// Share bits of a mode; none and FM_EXCLUSIVE both keep others out.
constexpr uint32_t FM_SHARE = 0xF0000;
constexpr uint32_t FM_CREATES = FM_CREATE | FM_CREATE_PATH;
constexpr uint32_t FM_WRITES = FM_WRITE | FM_READ_WRITE | FM_APPEND | FM_CREATES;

struct CFoundElement {
    std::string name;
    uint16_t kind; // FM_STREAM or FM_STORAGE
};

// An open element.
struct CFileHandle {
    // `elementKey` where it is known already.
    CFileHandle(CFMFile &from, std::string path, uint32_t openMode, uint32_t elementKind, ErrorPtr record,
                std::string elementKey = {});
    virtual ~CFileHandle();
    CFileHandle(const CFileHandle &) = delete;
    CFileHandle &operator=(const CFileHandle &) = delete;

    // A forked child may read plain files on, and do as it likes with its memory. All else it may only close.
    bool IsUsable(bool changes) const { return maker.is_here() || kind & FM_MEMORY || (kind & FM_PLAIN && !changes); }
    bool IsExclusive() const { return (mode & FM_SHARE) == 0 || (mode & FM_SHARE) == FM_EXCLUSIVE; }

    CFMFile &backEnd;
    const platform::Maker maker;
    const std::string name; // its path; a storage's ends with its separator
    const std::string key;  // ElementKey() of it, when it was opened
    uint32_t mode, kind;
    ErrorPtr errors; // where failures are written; lives as long as the handle, whoever owns it
    bool isLocked = false;
    uint64_t startOffset = 0;            // of a view: where its position 0 lies
    std::shared_ptr<CFileHandle> parent; // the storage through which it was opened
    std::vector<CFoundElement> found;    // of a running enumeration
    size_t nextFound = 0;
};
using HandlePtr = std::shared_ptr<CFileHandle>;

class CFMFile {
public:
    using Fill = std::function<void(CFileHandle &stream)>;

    virtual ~CFMFile();

    virtual HandlePtr Open(const CFMPath &path, uint32_t mode, const ErrorPtr &errors) = 0;
    virtual void Close(CFileHandle &element) = 0;
    virtual bool IsExistingStream(const CFMPath &path) = 0;
    virtual bool IsExistingStorage(const CFMPath &path) = 0;
    // A storage goes with all that is in it; `force`: also what is protected against writing.
    virtual void Remove(const CFMPath &path, bool force, CFMError &record) = 0;
    // Makes a stream or gives it a new content. Until `fill` is through, the old one stays.
    virtual void Replace(const CFMPath &path, CFMError &record, const Fill &fill) = 0;
    // False: not possible here, copy instead.
    virtual bool MoveStream(const CFMPath &to, const CFMPath &from);

    // Streams. A read that ends early has met the end; a write takes all or fails.
    virtual uint32_t Read(CFileHandle &stream, void *buffer, uint32_t count) = 0;
    virtual uint32_t Write(CFileHandle &stream, const void *data, uint32_t count) = 0;
    virtual uint64_t Seek(CFileHandle &stream, int64_t offset, uint32_t origin) = 0;
    virtual uint64_t GetSize(CFileHandle &stream) = 0;
    virtual void SetStreamSize(CFileHandle &stream, uint64_t size) = 0;
    virtual HandlePtr Clone(CFileHandle &stream, const ErrorPtr &errors) = 0; // at the same position
    virtual void Commit(CFileHandle &element) = 0;
    virtual void Revert(CFileHandle &element);
    // Against other processes.
    virtual void Lock(CFileHandle &stream, uint32_t milliseconds);
    virtual void Unlock(CFileHandle &stream);

    uint64_t Tell(CFileHandle &stream) { return Seek(stream, 0, 1); }

    // What is really worked on: the element, or a copy of it, which is made when `changes` are to come.
    virtual CFileHandle &Working(CFileHandle &element, bool changes);
    virtual void GetMemFilePtr(CFileHandle &stream, uint8_t *&data, uint32_t &size);

    // Storages; media without them refuse. Both sides of a copy or move lie on this medium.
    virtual HandlePtr OpenElement(CFileHandle &storage, const std::string &name, uint32_t kind, uint32_t mode);
    virtual std::vector<CFoundElement> EnumElements(CFileHandle &storage, const std::string &pattern);
    virtual bool IsExistingElement(CFileHandle &storage, const std::string &name);
    virtual void RemoveElement(CFileHandle &storage, const std::string &name, bool force);
    virtual void MoveElementTo(CFileHandle &target, const std::string &newName, CFileHandle &storage,
                               const std::string &name);
    virtual void RenameElement(CFileHandle &storage, const std::string &oldName, const std::string &newName);
    virtual void CopyTo(CFileHandle &target, CFileHandle &source); // all that is in it
    // Makes a storage or gives it a new content, all at once.
    virtual void ReplaceStorage(const CFMPath &path, CFileHandle &source);

    // Everything from the source's position on, or `most` bytes; answers how many.
    static uint64_t CopyContent(CFileHandle &target, CFileHandle &source, uint64_t most = UINT64_MAX);
    // The same where both stand in one element: as if all had been read first.
    static uint64_t CopyWithin(CFileHandle &target, CFileHandle &source, uint64_t most);

protected:
    explicit CFMFile(const char *className) : className_(className) {}
    // The text of a failure, such as "CNormalFile::Read".
    std::string text(const char *operation) const { return className_ + "::" + operation; }
    [[noreturn]] void refuse(CFileHandle &element, const char *operation) const;
    // For a handle that does not outlive the record.
    static ErrorPtr borrowed(CFMError &record) { return ErrorPtr(ErrorPtr(), &record); }

private:
    const std::string className_;
};

// The path of an element in a storage.
std::string ElementName(const CFileHandle &storage, const std::string &name, uint32_t kind);
// Its ElementKey().
std::string KeyInStorage(const CFileHandle &storage, const std::string &name, uint32_t kind);
