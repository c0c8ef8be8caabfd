// Whether an operation may go ahead. Each check writes its refusal into the record and throws it.
#pragma once

#include "FileMan/fmback.h"

struct CCheck {
    static void IsOpened(const HandlePtr &element, CFMError &record);
    // And by this process, or in a way that does no harm to the one that opened it.
    static void IsUsable(const HandlePtr &element, CFMError &record, bool changes = true);
    // Neither the element nor anything in it is open.
    static void IsClosed(const std::string &path, CFMError &record);
    // By the elements' keys.
    static void CheckOpModeForStream(const std::string &key, uint32_t mode, CFMError &record);
    static void CheckOpModeForStorage(const std::string &key, uint32_t mode, CFMError &record);
};

struct CCheckStream : CCheck {
    static void Open(const CFMPath &path, uint32_t mode, CFMError &record);
    // These wait while another thread has locked the stream.
    static void Read(const HandlePtr &stream, CFMError &record);
    static void Write(const HandlePtr &stream, CFMError &record);
    static void SetStreamSize(const HandlePtr &stream, CFMError &record);
    static void Seek(const HandlePtr &stream, CFMError &record);
    static void Commit(const HandlePtr &stream, CFMError &record);
    static void Lock(const HandlePtr &stream, CFMError &record);
    static void Unlock(const HandlePtr &stream, CFMError &record);
    static void CopyMove(const CFMPath &one, const CFMPath &other, CFMError &record);
    static void Remove(const CFMPath &path, CFMError &record);
    static void GetMemFilePtr(const HandlePtr &stream, CFMError &record);
};
