// The stream class that throws: checks each request and hands it to the back end of the open element.
#include "FileMan/checks.h"
#include "FileMan/manager.h"
#include "fm.h"

namespace {

CFMManager &manager() { return CFMManager::Instance(); }

// Hosts count in 32 bits.
uint32_t narrow(uint64_t number, const char *operation, CFMError &record)
{
    if (number > UINT32_MAX)
        Fail(record, FM_FAILED, operation);
    return uint32_t(number);
}

// Keeps an element for its holder while a new content is on its way.
class Reservation {
public:
    Reservation(CFMFile &backEnd, const CFMPath &path, const ErrorPtr &errors)
        : element_(backEnd, path.Text(), FM_EXCLUSIVE | FM_READ_WRITE, path.Kind(), errors)
    {
        const std::lock_guard guard(manager().globalLock);
        CCheck::IsClosed(path.Text(), *errors);
        manager().elements.Register(element_);
    }
    ~Reservation()
    {
        const std::lock_guard guard(manager().globalLock);
        manager().elements.Unregister(element_);
    }
    Reservation(const Reservation &) = delete;
    Reservation &operator=(const Reservation &) = delete;

private:
    CFileHandle element_;
};

} // namespace

CFMStreamExcp::CFMStreamExcp() : errors_(std::make_shared<CFMError>()) { manager().AddStream(this); }

CFMStreamExcp::CFMStreamExcp(const char *path, uint32_t mode) : CFMStreamExcp()
{
    try {
        Open(path, mode);
    } catch (const CFMError &) { // is in the record
    }
}

CFMStreamExcp::CFMStreamExcp(const CFMStreamExcp &source) : CFMStreamExcp()
{
    const_cast<CFMStreamExcp &>(source).Clone(*this);
}

CFMStreamExcp::~CFMStreamExcp()
{
    manager().RemoveStream(this);
    try {
        if (handle_)
            Close();
    } catch (const CFMError &) { // nobody is left to be told
    }
}

const CFMStreamExcp &CFMStreamExcp::operator=(CFMStreamExcp &source)
{
    source.Clone(*this);
    return *this;
}

bool CFMStreamExcp::IsOpen() const { return handle_ != nullptr; }

// The stream itself or a copy, on which reads and writes go.
CFileHandle &CFMStreamExcp::working(bool changes) const
{
    CCheck::IsUsable(handle_, *errors_, changes);
    return handle_->backEnd.Working(*handle_, changes);
}

void CFMStreamExcp::take(HandlePtr handle)
{
    manager().elements.Register(*handle);
    handle_ = std::move(handle);
}

void CFMStreamExcp::Open(const char *text, uint32_t mode)
{
    Guarded(*errors_, "CFMStream::Open", [&] {
        const CFMPath path(CFMPath(text).GetFullPath());
        const auto file = WaitForOthers(path, mode);
        const std::lock_guard guard(manager().globalLock);
        if (!path.Kind()) {
            CFMStreamExcp *const stream = manager().FindStream(path.ElementNumber());
            if (!stream)
                Fail(*errors_, FM_NOT_FOUND, "CFMStream::Open");
            stream->Clone(*this);
            return;
        }
        if (handle_)
            Close();
        CFMFile &backEnd = manager().BackEnd(path, mode, *errors_);
        CCheckStream::Open(path, mode, *errors_);
        take(backEnd.Open(path, mode, errors_));
    });
}

// Closed afterwards in any case.
void CFMStreamExcp::Close()
{
    Guarded(*errors_, "CFMStream::Close", [&] {
        const std::lock_guard guard(manager().globalLock);
        CCheck::IsOpened(handle_, *errors_);
        const HandlePtr handle = std::move(handle_);
        handle_ = nullptr;
        manager().elements.Unregister(*handle); // gives back its lock too
        handle->backEnd.Close(*handle);
    });
}

uint32_t CFMStreamExcp::Read(void *buffer, uint32_t count)
{
    return Guarded(*errors_, "CFMStream::Read", [&] {
        CCheckStream::Read(handle_, *errors_);
        CFileHandle &stream = working();
        return stream.backEnd.Read(stream, buffer, count);
    });
}

uint32_t CFMStreamExcp::Write(const void *data, uint32_t count)
{
    return Guarded(*errors_, "CFMStream::Write", [&] {
        CCheckStream::Write(handle_, *errors_);
        CFileHandle &stream = working(true);
        return stream.backEnd.Write(stream, data, count);
    });
}

// Positions above 2 GB cannot be given as an offset: step by step.
uint32_t CFMStreamExcp::Read(void *buffer, uint32_t count, uint32_t position)
{
    return Guarded(*errors_, "CFMStream::Read", [&] {
        CCheckStream::Seek(handle_, *errors_);
        CFileHandle &stream = working();
        stream.backEnd.Seek(stream, int64_t(handle_->startOffset + position), 0);
        return Read(buffer, count);
    });
}

uint32_t CFMStreamExcp::Write(const void *data, uint32_t count, uint32_t position)
{
    return Guarded(*errors_, "CFMStream::Write", [&] {
        CCheckStream::Seek(handle_, *errors_);
        CFileHandle &stream = working();
        stream.backEnd.Seek(stream, int64_t(handle_->startOffset + position), 0);
        return Write(data, count);
    });
}

uint32_t CFMStreamExcp::Seek(int32_t offset, uint32_t origin)
{
    return Guarded(*errors_, "CFMStream::Seek", [&] {
        CCheckStream::Seek(handle_, *errors_);
        CFileHandle &stream = working();
        const auto start = int64_t(handle_->startOffset);
        const uint64_t position = stream.backEnd.Seek(stream, offset + (origin == 0 ? start : 0), origin);
        if (position < handle_->startOffset)
            Fail(*errors_, FM_FAILED, "CFMStream::Seek");
        return narrow(position - handle_->startOffset, "CFMStream::Seek", *errors_);
    });
}

uint32_t CFMStreamExcp::Tell()
{
    return Guarded(*errors_, "CFMStream::Tell", [&] {
        CFileHandle &stream = working();
        return narrow(stream.backEnd.Tell(stream) - handle_->startOffset, "CFMStream::Tell", *errors_);
    });
}

void CFMStreamExcp::Lock(uint32_t milliseconds)
{
    Guarded(*errors_, "CFMStream::Lock", [&] {
        CCheckStream::Lock(handle_, *errors_);
        if (!manager().elements.TakeLock(*handle_))
            Fail(*errors_, FM_ACCESS_DENIED, "CFMStreamExcp::Lock");
        try {
            handle_->backEnd.Lock(*handle_, milliseconds);
        } catch (...) {
            manager().elements.ReleaseLock(*handle_);
            throw;
        }
        handle_->isLocked = true;
    });
}

void CFMStreamExcp::Unlock()
{
    Guarded(*errors_, "CFMStream::Unlock", [&] {
        CCheckStream::Unlock(handle_, *errors_);
        handle_->isLocked = false;
        manager().elements.ReleaseLock(*handle_);
        handle_->backEnd.Unlock(*handle_);
    });
}

uint32_t CFMStreamExcp::CopyTo(CFMStreamExcp &destination, uint32_t count)
{
    if (this == &destination)
        return 0;
    return Guarded(*errors_, "CFMStreamExcp::CopyTo", [&] {
        CCheckStream::Read(handle_, *errors_);
        CCheckStream::Write(destination.handle_, *errors_);
        CFileHandle &target = destination.working(true), &source = working();
        const bool isOneElement =
            handle_->key == destination.handle_->key || ((handle_->kind & destination.handle_->kind & FM_PLAIN) &&
                                                         IsSameElement(handle_->name, destination.handle_->name));
        return uint32_t(isOneElement ? CFMFile::CopyWithin(target, source, count)
                                     : CFMFile::CopyContent(target, source, count));
    });
}

uint32_t CFMStreamExcp::Copy(const char *destination, uint32_t mode, bool append)
{
    return Guarded(*errors_, "CFMStreamExcp::Copy", [&] {
        CCheck::IsOpened(handle_, *errors_);
        const CFMPath target(CFMPath(destination).GetFullPath());
        if (IsSameElement(target.Text(), handle_->name))
            Fail(*errors_, FM_ACCESS_DENIED, "CFMStreamExcp::Copy");
        CCheck::IsClosed(target.Text(), *errors_);
        if (target.IsStorage())
            Fail(*errors_, FM_INVALID_NAME, "CCheckStream::Open");

        CFileHandle &source = working();
        const uint64_t position = source.backEnd.Tell(source);
        source.backEnd.Seek(source, 0, 0);
        uint64_t copied = 0;
        append = append && IsExistingStream(target.Text().c_str());
        const uint32_t variant = mode & (mode & FM_IN_COPY ? FM_IN_COPY : FM_COPY_ON_WRITE);
        if (append || variant) {
            const uint32_t access = FM_READ_WRITE | (append ? FM_APPEND : FM_CREATE_PATH);
            CFMStreamExcp stream;
            stream.errors_ = errors_;
            stream.Open(target.Text().c_str(), FM_EXCLUSIVE | access | variant);
            copied = CFMFile::CopyContent(stream.working(true), source);
            if (variant == FM_COPY_ON_WRITE) // nobody finds its copy later
                stream.Commit();
            stream.Close();
        } else {
            CFMFile &backEnd = manager().GetFileWorker(target.Kind(), *errors_);
            const Reservation reservation(backEnd, target, errors_);
            backEnd.Replace(target, *errors_,
                            [&](CFileHandle &stream) { copied = CFMFile::CopyContent(stream, source); });
        }
        source.backEnd.Seek(source, int64_t(position), 0);
        return narrow(copied, "CFMStreamExcp::Copy", *errors_);
    });
}

void CFMStreamExcp::Commit()
{
    Guarded(*errors_, "CFMStreamExcp::Commit", [&] {
        CCheckStream::Commit(handle_, *errors_);
        handle_->backEnd.Commit(*handle_);
    });
}

void CFMStreamExcp::Revert()
{
    Guarded(*errors_, "CFMStream::Revert", [&] {
        CCheck::IsUsable(handle_, *errors_);
        handle_->backEnd.Revert(*handle_);
    });
}

void CFMStreamExcp::cloneInto(CFMStreamExcp &target, bool isView)
{
    const std::lock_guard guard(manager().globalLock);
    CCheck::IsUsable(handle_, *errors_, false);
    const HandlePtr clone = handle_->backEnd.Clone(*handle_, target.errors_);
    clone->parent = handle_->parent;
    CFileHandle &stream = clone->backEnd.Working(*clone, false);
    clone->startOffset = isView ? stream.backEnd.Tell(stream) : handle_->startOffset;
    if (target.handle_)
        target.Close();
    target.take(clone);
}

void CFMStreamExcp::Clone(CFMStreamExcp &target)
{
    if (this != &target)
        Guarded(*errors_, "CFMStream::Clone", [&] { cloneInto(target, false); });
}

void CFMStreamExcp::OpenAtOffset(CFMStreamExcp &target)
{
    if (this != &target)
        Guarded(*errors_, "CFMStream::::OpenAtOffset", [&] { cloneInto(target, true); });
}

uint32_t CFMStreamExcp::GetStreamSize()
{
    return Guarded(*errors_, "CFMStream::GetStreamSize", [&] {
        CFileHandle &stream = working();
        return narrow(stream.backEnd.GetSize(stream), "CFMStream::GetStreamSize", *errors_);
    });
}

void CFMStreamExcp::SetStreamSize(uint32_t size)
{
    Guarded(*errors_, "CFMStream::SetStreamSize", [&] {
        CCheckStream::SetStreamSize(handle_, *errors_);
        CFileHandle &stream = working(true);
        stream.backEnd.SetStreamSize(stream, size);
    });
}

void CFMStreamExcp::GetStreamName(char *buffer, int size)
{
    Guarded(*errors_, "CFMStream::GetStreamName", [&] {
        CCheck::IsOpened(handle_, *errors_);
        if (!buffer || size < 1)
            Fail(*errors_, FM_BUFFER_TOO_SMALL, "CFMStreamExcp::GetStreamName");
        CopyIntoBuffer(HostsName(handle_->name), buffer, size_t(size), *errors_);
    });
}

// Inside a compound file the storage is open already, with the stream: no rule of sharing stands against it.
void CFMStreamExcp::GetStorage(CFMStorageExcp &storage)
{
    Guarded(*errors_, "CFMStream::GetStorage", [&] {
        CCheck::IsOpened(handle_, *errors_);
        const std::string parent = CFMPath(handle_->name).GetParentPath();
        const uint32_t mode = handle_->mode & ~FM_CREATES;
        if (handle_->kind & FM_COMPOUND)
            storage.openAgain(parent, mode);
        else
            storage.Open(parent.c_str(), mode);
    });
}

void CFMStreamExcp::GetStreamType(uint32_t &kind)
{
    CCheck::IsOpened(handle_, *errors_);
    kind = handle_->kind;
}

void CFMStreamExcp::GetMemFilePtr(uint8_t *&data, uint32_t &size)
{
    CCheckStream::GetMemFilePtr(handle_, *errors_);
    CFileHandle &stream = working();
    stream.backEnd.GetMemFilePtr(stream, data, size);
}

_FM_ERROR CFMStreamExcp::GetLastError() { return errors_->GetLastErrorId(); }
void CFMStreamExcp::WriteLog(const char *) {}

bool CFMStreamExcp::IsExistingStream(const char *text)
{
    const std::lock_guard guard(manager().globalLock);
    const CFMPath path(CFMPath(text).GetFullPath());
    CFMError record;
    return path.IsStream() && manager().GetFileWorker(path.Kind(), record).IsExistingStream(path);
}

bool CFMStreamExcp::IsItCompoundStream(const char *path) { return CFMPath(path).Kind() == (FM_COMPOUND | FM_STREAM); }

bool CFMStreamExcp::IsInUse(const char *path)
{
    const std::lock_guard guard(manager().globalLock);
    return manager().elements.IsOpen(ElementKey(path));
}

void CFMStreamExcp::Copy(const char *destination, const char *source, uint32_t mode, bool append)
{
    CFMError record;
    Guarded(record, "CFMStream::Copy", [&] {
        const CFMPath to(CFMPath(destination).GetFullPath()), from(CFMPath(source).GetFullPath());
        CCheckStream::CopyMove(to, from, record);
        CFMStreamExcp stream;
        stream.Open(from.Text().c_str(), FM_READ);
        stream.Copy(to.Text().c_str(), mode, append);
    });
}

// The source goes only when every byte stands in the destination.
void CFMStreamExcp::Move(const char *destination, const char *source)
{
    CFMError record;
    Guarded(record, "CFMStream::Move", [&] {
        const CFMPath to(CFMPath(destination).GetFullPath()), from(CFMPath(source).GetFullPath());
        {
            const std::lock_guard guard(manager().globalLock);
            CCheckStream::CopyMove(to, from, record);
            if (to.Kind() == from.Kind() && manager().GetFileWorker(to.Kind(), record).MoveStream(to, from))
                return;
        }
        Copy(to.Text().c_str(), from.Text().c_str(), 0, false);
        CFMStreamExcp copy;
        copy.Open(to.Text().c_str(), FM_READ);
        copy.Commit(); // waits for the disk
        copy.Close();
        Remove(from.Text().c_str(), false);
    });
}

void CFMStreamExcp::Remove(const char *text, bool force)
{
    CFMError record;
    Guarded(record, "CFMStream::Remove", [&] {
        const CFMPath path(CFMPath(text).GetFullPath());
        const auto file = WaitForOthers(path, FM_CREATE);
        const std::lock_guard guard(manager().globalLock);
        CCheckStream::Remove(path, record);
        manager().GetFileWorker(path.Kind(), record).Remove(path, force, record);
    });
}
