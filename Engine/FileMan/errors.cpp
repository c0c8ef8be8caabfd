// The record of a failure, and how the failures of the system are told.
#include "FileMan/errors.h"

#include <cerrno>
#include <cstring>

CFMError::CFMError() : id_(FM_OK) {}
CFMError::CFMError(const CFMError &other) = default;
CFMError &CFMError::operator=(const CFMError &other) = default;
CFMError::~CFMError() = default;

int CFMError::operator==(const CFMError &other) const { return id_ == other.id_ && text_ == other.text_; }
int CFMError::operator!=(const CFMError &other) const { return !(*this == other); }

_FM_ERROR CFMError::get_m_Id() const { return id_; }
void CFMError::set_m_Id(_FM_ERROR id) { id_ = id; }
const char *CFMError::get_m_Str() const { return text_ ? text_->c_str() : nullptr; }
const char *CFMError::GetLastErrorStr() const { return get_m_Str(); }

void CFMError::set_m_Str(const char *text)
{
    // Through a copy: the text may be our own.
    text_ = text ? std::optional<std::string>(std::string(text)) : std::nullopt;
}

void CFMError::SetError(const char *text, _FM_ERROR id)
{
    if (id_ != FM_OK)
        return;
    set_m_Str(text);
    id_ = id;
}

void CFMError::SetError(CFMError &other)
{
    if (id_ == FM_OK)
        *this = other;
}

_FM_ERROR CFMError::GetLastErrorId()
{
    const _FM_ERROR id = id_;
    *this = CFMError();
    return id;
}

void CFMError::ThrowError() const { throw CFMError(*this); }
void CFMError::log() const {}

void Fail(CFMError &record, _FM_ERROR id, const std::string &text)
{
    record.set_m_Id(id);
    record.set_m_Str(text.c_str());
    record.ThrowError();
}

void Fail(_FM_ERROR id, const std::string &text)
{
    CFMError record;
    Fail(record, id, text);
}

_FM_ERROR MapErrno(int error)
{
    switch (error) {
    case ENOENT:
    case ENOTDIR: return FM_NOT_FOUND;
    case EBADF: return FM_BAD_HANDLE;
    case EACCES:
    case EPERM:
    case EROFS:
    case EISDIR:
    case EWOULDBLOCK: return FM_ACCESS_DENIED;
    case EEXIST: return FM_EXISTS;
    case EINVAL: return FM_INVALID_PARAMETER;
    case ENAMETOOLONG: return FM_INVALID_NAME;
    case ENOSPC:
    case EDQUOT:
    case EFBIG: return FM_FULL;
    case ENOMEM: return FM_NO_MEMORY;
    case EDEADLOCK: return FM_LOCK_VIOLATION;
    case ENOTEMPTY: return FM_NOT_EMPTY;
    default: return FM_FAILED;
    }
}

size_t CopyIntoBuffer(const std::string &text, char *buffer, size_t size, CFMError &record)
{
    if (size == 0)
        return text.size();
    if (!buffer)
        Fail(record, FM_INTERNAL, "CopyIntoBuffer");
    size_t length = text.size();
    if (length >= size) {
        const auto goes_on = [&](size_t at) { return (text[at] & 0xC0) == 0x80; }; // the middle of a UTF-8 character
        for (length = size - 1; length > 0 && goes_on(length);)
            --length;
    }
    std::memcpy(buffer, text.data(), length);
    buffer[length] = 0;
    return length;
}
