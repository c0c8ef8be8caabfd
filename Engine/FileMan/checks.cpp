/*
 * Decides whether an operation on a handle or a path may start. Checks on handles look at the
 * handle's own state and mode; checks on paths and open modes ask the manager's register of open
 * elements, by key. A refusal leaves through Fail, which throws, so each line may rely on the
 * tests before it. The stream checks share check_access(), except for locking, unlocking and
 * GetMemFilePtr.
 */
#include "FileMan/checks.h"

#include "FileMan/manager.h"

namespace {

CFileRegister &elements() { return CFMManager::Instance().elements; }

// Someone who keeps all others out anyway does not wait.
void wait_for_lock(const HandlePtr &stream, const char *operation, CFMError &record)
{
    if (!stream->IsExclusive() && !elements().WaitForLock(*stream))
        Fail(record, FM_ACCESS_DENIED, operation);
}

void check_access(const HandlePtr &stream, uint32_t wanted, const char *operation, CFMError &record)
{
    // Must come first: it throws for a null handle, which the next lines dereference, and it
    // spares an unusable one the wait. A wanted set without FM_READ counts as a change. One
    // matching bit of the mode is enough, and 0 skips the mode test altogether.
    CCheck::IsUsable(stream, record, !(wanted & FM_READ));
    wait_for_lock(stream, operation, record);
    if (wanted && !(stream->mode & wanted))
        Fail(record, FM_ACCESS_DENIED, operation);
}

} // namespace

void CCheck::IsOpened(const HandlePtr &element, CFMError &record)
{
    if (!element)
        Fail(record, FM_ACCESS_DENIED, "CCheck::IsOpened");
}

void CCheck::IsUsable(const HandlePtr &element, CFMError &record, bool changes)
{
    IsOpened(element, record);
    if (!element->IsUsable(changes))
        Fail(record, FM_SHARE_VIOLATION, "CCheck::IsOpened");
}

void CCheck::IsClosed(const std::string &path, CFMError &record)
{
    if (elements().IsOpenAnywhere(ElementKey(path)))
        Fail(record, FM_ACCESS_DENIED, "CCheck::IsClosed");
}

// Whoever works on a copy must be alone with the element.
void CCheck::CheckOpModeForStream(const std::string &key, uint32_t mode, CFMError &record)
{
    const uint32_t access = mode & 0xFF, variant = mode & 0xF00, share = mode & FM_SHARE;
    // The three fields of the mode are compared as whole values, not bit by bit. Either the
    // variant or the access can ask for a copy.
    const bool onCopy = variant == FM_TRANSACTED || variant == FM_COPY_ON_WRITE || access == FM_IN_COPY;
    const auto refuse = [&](_FM_ERROR id) { Fail(record, id, "CCheck::CheckOpModeForStream"); };
    if (access == FM_IN_COPY && variant != FM_DIRECT)
        refuse(FM_ACCESS_DENIED);
    // An element that is already open refuses a new creation or a copy outright, and only then is
    // sharing weighed. If it is not open, a copy still needs a share of 0 or FM_EXCLUSIVE. So
    // FM_TRANSACTED with another share gives FM_ACCESS_DENIED on an open element and
    // FM_SHARE_VIOLATION on a closed one.
    if (elements().IsOpen(key)) {
        if (access == FM_CREATE || onCopy)
            refuse(FM_ACCESS_DENIED);
        if (!elements().GrantAccess(key, mode))
            refuse(FM_SHARE_VIOLATION);
    } else if (onCopy && share != 0 && share != FM_EXCLUSIVE) {
        refuse(FM_SHARE_VIOLATION);
    }
}

void CCheck::CheckOpModeForStorage(const std::string &key, uint32_t mode, CFMError &record)
{
    if (!elements().IsOpen(key))
        return;
    // Creating anew is refused whatever the sharing says, so this stands before GrantAccess().
    if ((mode & 0xFF) == FM_CREATE)
        Fail(record, FM_ACCESS_DENIED, "CCheck::CheckOpModeForStorage");
    if (!elements().GrantAccess(key, mode))
        Fail(record, FM_SHARE_VIOLATION, "CCheck::CheckOpModeForStorage");
}

void CCheckStream::Open(const CFMPath &path, uint32_t mode, CFMError &record)
{
    if (path.IsStorage())
        Fail(record, FM_INVALID_NAME, "CCheckStream::Open");
    CheckOpModeForStream(ElementKey(path.Text()), mode, record);
}

void CCheckStream::Read(const HandlePtr &stream, CFMError &record)
{
    check_access(stream, FM_READ | FM_WRITE | FM_READ_WRITE, "CFMStreamExcp::Read", record);
}

void CCheckStream::Write(const HandlePtr &stream, CFMError &record)
{
    check_access(stream, FM_WRITE | FM_READ_WRITE, "CFMStreamExcp::Write", record);
}

void CCheckStream::SetStreamSize(const HandlePtr &stream, CFMError &record)
{
    check_access(stream, FM_WRITES, "CFMStreamExcp::SetStreamSize", record);
}

void CCheckStream::Seek(const HandlePtr &stream, CFMError &record)
{
    check_access(stream, FM_READ | FM_WRITE | FM_READ_WRITE, "CFMStreamExcp::Seek", record);
}

void CCheckStream::Commit(const HandlePtr &stream, CFMError &record)
{
    // No access bit is asked for, but a commit counts as a change and waits for the lock.
    check_access(stream, 0, "CFMStreamExcp::Commit", record);
}

void CCheckStream::Lock(const HandlePtr &stream, CFMError &record)
{
    IsUsable(stream, record);
    // No waiting here: a stream that is already locked is refused at once, also when this same
    // handle holds the lock. An exclusive stream does not ask the register.
    if (stream->isLocked || (!stream->IsExclusive() && elements().IsLocked(*stream)))
        Fail(record, FM_LOCK_VIOLATION, "CCheckStream::Lock");
}

void CCheckStream::Unlock(const HandlePtr &stream, CFMError &record)
{
    IsUsable(stream, record);
    if (!stream->isLocked)
        Fail(record, FM_ACCESS_DENIED, "CCheckStream::Unlock");
}

void CCheckStream::CopyMove(const CFMPath &one, const CFMPath &other, CFMError &record)
{
    bool allowed = true;
    // Both ends must be streams that are not open. After the first failure the register is not
    // asked again, and all reasons give the same error.
    for (const CFMPath *path : {&one, &other})
        allowed = allowed && !path->IsStorage() && !elements().IsOpen(ElementKey(path->Text()));
    if (!allowed || IsSameElement(one.Text(), other.Text()))
        Fail(record, FM_ACCESS_DENIED, "CCheckStream::CopyMove");
}

void CCheckStream::Remove(const CFMPath &path, CFMError &record)
{
    if (path.IsStorage() || elements().IsOpen(ElementKey(path.Text())))
        Fail(record, FM_ACCESS_DENIED, "CCheckStream::Remove");
}

void CCheckStream::GetMemFilePtr(const HandlePtr &stream, CFMError &record)
{
    IsOpened(stream, record);
    // An exact match: a kind with any further bit is refused. Neither locks nor the mode matter
    // here.
    if (stream->kind != (FM_MEMORY | FM_STREAM))
        Fail(record, FM_ACCESS_DENIED, "CCheckStream::GetMemFilePtr");
}
