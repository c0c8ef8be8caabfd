#include "FileMan/open_elements.h"

#include <algorithm>
#include <chrono>

#include "FileMan/fmback.h"

namespace {

constexpr std::chrono::milliseconds LONGEST_WAIT(1000);

bool begins_with(const std::string &text, const std::string &start)
{
    return text.compare(0, start.size(), start) == 0;
}

// "/d/x.stg" of "/d/x.stg|a|s"; empty for other keys.
std::string compound_file(const std::string &key)
{
    const size_t bar = key.find('|');
    return key.empty() || key[0] == '*' || bar == std::string::npos ? "" : key.substr(0, bar);
}

} // namespace

// Modes count by their bits. Emptying an element is writing.
void CFileRegister::Entry::count(uint32_t mode, int by)
{
    readers += mode & (FM_READ | FM_READ_WRITE) ? by : 0;
    writers += mode & FM_WRITES ? by : 0;
    denyRead += mode & FM_DENY_READ ? by : 0;
    denyWrite += mode & FM_DENY_WRITE ? by : 0;
    exclusive += mode & FM_EXCLUSIVE ? by : 0;
}

void CFileRegister::Register(CFileHandle &element)
{
    const std::lock_guard guard(mutex_);
    Entry &entry = entries_[element.key];
    entry.handles.push_back(&element);
    entry.count(element.mode, 1);
}

void CFileRegister::Unregister(const CFileHandle &element)
{
    const std::lock_guard guard(mutex_);
    const auto entry = entries_.find(element.key);
    if (entry == entries_.end())
        return;
    std::vector<CFileHandle *> &handles = entry->second.handles;
    const auto handle = std::find(handles.begin(), handles.end(), &element);
    if (handle == handles.end())
        return;
    releaseLock(entry->second, element);
    handles.erase(handle);
    entry->second.count(element.mode, -1);
    if (handles.empty())
        entries_.erase(entry);
}

std::vector<CFileHandle *> CFileRegister::OpenElements() const
{
    const std::lock_guard guard(mutex_);
    std::vector<CFileHandle *> all;
    for (const auto &[key, entry] : entries_)
        all.insert(all.end(), entry.handles.begin(), entry.handles.end());
    return all;
}

void CFileRegister::Clear()
{
    const std::lock_guard guard(mutex_);
    entries_.clear();
    locks_ = 0;
    released_.notify_all();
}

void CFileRegister::BeginChild()
{
    const std::lock_guard guard(mutex_);
    std::erase_if(entries_, [](const auto &entry) { return entry.first[0] != '*'; });
    locks_ = 0;
    for (auto &[key, entry] : entries_) {
        if (entry.lockThread != std::this_thread::get_id())
            entry.lockOwner = nullptr;
        locks_ += entry.lockOwner ? 1 : 0;
    }
}

const CFileRegister::Entry *CFileRegister::find(const std::string &key) const
{
    const auto entry = entries_.find(key);
    return entry == entries_.end() ? nullptr : &entry->second;
}

bool CFileRegister::anyBeginsWith(const std::string &start) const
{
    const auto next = entries_.lower_bound(start);
    return next != entries_.end() && begins_with(next->first, start);
}

bool CFileRegister::isOpen(const std::string &key) const
{
    const std::string file = compound_file(key);
    if (!file.empty() && find(file))
        return true;
    if (!file.empty() && key.back() == '|')
        return anyBeginsWith(key);
    return find(key) || (file.empty() && anyBeginsWith(key + '|'));
}

bool CFileRegister::IsOpen(const std::string &key) const
{
    const std::lock_guard guard(mutex_);
    return isOpen(key);
}

bool CFileRegister::IsOpenAnywhere(std::string key) const
{
    if (!key.empty() && (key.back() == '/' || key.back() == '|'))
        key.pop_back();
    const std::lock_guard guard(mutex_);
    return isOpen(key) || anyBeginsWith(key + '/') || anyBeginsWith(key + '|');
}

std::vector<std::string> CFileRegister::OpenStreamsIn(const std::string &storage) const
{
    const std::lock_guard guard(mutex_);
    std::vector<std::string> streams;
    for (auto next = entries_.upper_bound(storage); next != entries_.end() && begins_with(next->first, storage); ++next)
        if (next->first.back() != '/' && next->first.back() != '|')
            streams.push_back(next->first.substr(storage.size()));
    return streams;
}

// A reader who also writes passes one who denies reading.
bool CFileRegister::GrantAccess(const std::string &key, uint32_t mode) const
{
    const std::lock_guard guard(mutex_);
    if (!isOpen(key))
        return true;
    const std::string file = compound_file(key);
    if (file.empty() ? anyBeginsWith(key + '|') : find(file) != nullptr)
        return false;        // once as a file, once as what is in it
    static const Entry NONE; // of a storage in which something is open
    const Entry *const found = find(key);
    const Entry &entry = found ? *found : NONE;
    return !(entry.exclusive || mode & FM_EXCLUSIVE) && !(entry.denyWrite && mode & FM_WRITES) &&
           !(entry.denyRead && mode & FM_READ) && !(entry.writers && mode & FM_DENY_WRITE) &&
           !(entry.readers && mode & FM_DENY_READ);
}

bool CFileRegister::IsLocked(const CFileHandle &stream) const
{
    const std::lock_guard guard(mutex_);
    const Entry *const entry = find(stream.key);
    return entry && entry->lockOwner;
}

bool CFileRegister::waitForLock(std::unique_lock<platform::Mutex> &guard, const std::string &key) const
{
    return released_.wait_for(guard, LONGEST_WAIT, [&] {
        const Entry *const entry = find(key);
        return !entry || !entry->lockOwner || entry->lockThread == std::this_thread::get_id();
    });
}

bool CFileRegister::WaitForLock(const CFileHandle &stream) const
{
    if (!locks_)
        return true;
    std::unique_lock<platform::Mutex> guard(mutex_);
    return waitForLock(guard, stream.key);
}

bool CFileRegister::TakeLock(const CFileHandle &stream)
{
    std::unique_lock<platform::Mutex> guard(mutex_);
    if (!waitForLock(guard, stream.key))
        return false;
    const auto entry = entries_.find(stream.key);
    if (entry == entries_.end())
        return false;
    locks_ += entry->second.lockOwner ? 0 : 1;
    entry->second.lockOwner = &stream;
    entry->second.lockThread = std::this_thread::get_id();
    return true;
}

void CFileRegister::ReleaseLock(const CFileHandle &stream)
{
    const std::lock_guard guard(mutex_);
    if (const auto entry = entries_.find(stream.key); entry != entries_.end())
        releaseLock(entry->second, stream);
}

void CFileRegister::releaseLock(Entry &entry, const CFileHandle &stream)
{
    if (entry.lockOwner != &stream)
        return;
    entry.lockOwner = nullptr;
    --locks_;
    released_.notify_all();
}
