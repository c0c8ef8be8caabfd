// Work on copies. What a host does to an element happens to a copy of it, until Commit brings the copy back whole.
//
// Transacted elements have their copy from the start; of a storage everything is in it. With copy-on-write the copy of
// a stream is made at its first write, and a storage keeps the copies of those of its streams that are opened with
// FM_IN_COPY. Copies are private temporary files and go with the last handle that uses them, or with the next process that
// has some when this one is killed.
//
// A copy gets an element's content whole or not at all, so that a full disk never leaves a part for Commit to bring back.
#pragma once

#include <memory>
#include <string>
#include <utility>

#include "FileMan/manager.h"
#include "Platform/private_folder.h"

CFMFile &MediumOf(uint32_t kind); // where an element lies, whatever happens to it

using FolderPtr = std::shared_ptr<platform::PrivateFolder>;
FolderPtr CopiesFolder(); // of the process

// Where copies lie: the path of one, or that of a storage that is made when it is first needed.
class CCopyPlace {
public:
    CCopyPlace(std::string path, std::string temporary, FolderPtr folder)
        : folder_(std::move(folder)), path_(std::move(path)), temporary_(std::move(temporary))
    {
    }
    ~CCopyPlace();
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

    static void openElement(CCopyHandle &element); // once more, when somebody may have put another one in its place
    static void makePlace(CCopyHandle &element);   // for a copy of its own
    static void openCopy(CCopyHandle &element, uint32_t create);
    static void fillCopy(CCopyHandle &stream); // which goes on there, where it stood in the element
    static CFileHandle &currentCopy(CCopyHandle &element);
    static void bringBack(CCopyHandle &element); // the whole copy comes in the element's place, or nothing changes

private:
    static constexpr uint32_t LOCK_TIME = 100; // milliseconds

    static void replaceElement(CCopyHandle &element, CFMFile &files);
};
