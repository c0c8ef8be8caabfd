// The one object of the file manager: its registers, its lock and its back ends.
//
// FMInit() and FMQuit() start and stop it; in between nothing can be opened, but whatever is open can be closed.
#pragma once

#include <mutex>

#include "FileMan/fmback.h"
#include "FileMan/memory_blocks.h"
#include "FileMan/open_elements.h"
#include "Platform/locks.h"

class CFMStreamExcp;

class CFMManager {
public:
    static CFMManager &Instance(); // outlives the static objects of a host

    void Init();
    void Quit();

    // Held over every open, create, close and test for existence. Locks of streams are never waited for under it.
    platform::RecursiveMutex globalLock;
    CFileRegister elements;
    CShMemRegister blocks;

    // The back end of a medium, given by an element's kind; 2 for a kind that has none, 1 while nothing is started.
    CFMFile &GetFileWorker(uint32_t kind, CFMError &record);
    // The same with what the mode asks for: a copy to work on, or not.
    CFMFile &BackEnd(const CFMPath &path, uint32_t mode, CFMError &record);

    // Live stream objects, which a path "?address" may name.
    void AddStream(CFMStreamExcp *stream);
    void RemoveStream(CFMStreamExcp *stream);
    CFMStreamExcp *FindStream(uint64_t address);

private:
    CFMManager();

    bool isStarted_ = false;
    platform::WholeMutex streamsMutex_;
    std::map<uint64_t, CFMStreamExcp *> streams_;
};

// The back ends; they hold nothing and live as long as the library.
CFMFile &PlainFiles();
CFMFile &CompoundFiles();
CFMFile &MemoryFiles();
CFMFile &TransactedFiles();
CFMFile &CopyOnWriteFiles();

// Those above the element that are missing.
void MakeFolders(const CFMPath &path, CFMError &record);

// Before an operation that takes the global lock and then opens a compound file: waits while another program has it, and
// keeps it for the operation. Under the lock, two programs could wait for each other.
std::shared_ptr<void> WaitForOthers(const CFMPath &path, uint32_t mode);

// The path of an element for its host: what is open in the copy of a transacted storage belongs to that storage.
std::string HostsName(const std::string &name);

// Whether a storage above the element is open with copies of its streams.
bool HasCopiedAncestor(const CFMPath &path);
