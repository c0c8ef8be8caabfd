// The register of open elements: who has what open, what others may do meanwhile, and who has locked a whole stream.
//
// It serves this process; elements are known by their keys (fmpath.h). Any thread may call.
#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "Platform/locks.h"

struct CFileHandle;

class CFileRegister {
public:
    void Register(CFileHandle &element);
    void Unregister(const CFileHandle &element); // does nothing for one that is not registered
    std::vector<CFileHandle *> OpenElements() const;
    void Clear();
    // In a forked child, which has nothing open but what lies in memory, and no thread but one.
    void BeginChild();

    // Whether the element is open. A compound storage is while anything in it is, and a file is while it is open as
    // the compound file that it holds.
    bool IsOpen(const std::string &key) const;
    // The same for anything below a folder or storage too; `key` may lack its separator.
    bool IsOpenAnywhere(std::string key) const;
    // What stands behind the storage's key in theirs.
    std::vector<std::string> OpenStreamsIn(const std::string &storage) const;
    // Whether an open with this mode goes together with those that there are.
    bool GrantAccess(const std::string &key, uint32_t mode) const;

    // Whole-stream locks. Their owner is a thread for those who read and write, and a handle for Unlock.
    bool IsLocked(const CFileHandle &stream) const;
    // Waits until no other thread has the lock; false when it takes too long.
    bool WaitForLock(const CFileHandle &stream) const;
    bool TakeLock(const CFileHandle &stream); // waits likewise
    void ReleaseLock(const CFileHandle &stream);

private:
    struct Entry {
        std::vector<CFileHandle *> handles;
        int readers = 0, writers = 0, denyRead = 0, denyWrite = 0, exclusive = 0;
        const CFileHandle *lockOwner = nullptr;
        std::thread::id lockThread;

        void count(uint32_t mode, int by);
    };
    const Entry *find(const std::string &key) const;
    bool anyBeginsWith(const std::string &start) const;
    bool isOpen(const std::string &key) const;
    void releaseLock(Entry &entry, const CFileHandle &stream);
    bool waitForLock(std::unique_lock<platform::Mutex> &guard, const std::string &key) const;

    mutable platform::WholeMutex mutex_;
    mutable platform::Condition released_;
    std::map<std::string, Entry> entries_;
    std::atomic<int> locks_{0}; // so that reads and writes cost nothing while there are none
};
