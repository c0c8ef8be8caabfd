// Failures inside the file manager: written into the record of the element that they concern, then thrown.
#pragma once

#include <string>

#include "Platform/cancellation.h"
#include "fmtypes.h"

// Replaces what the record holds.
[[noreturn]] void Fail(CFMError &record, _FM_ERROR id, const std::string &text);
// For operations that belong to no open element.
[[noreturn]] void Fail(_FM_ERROR id, const std::string &text);

// What the failure of a system call (errno) means; FM_FAILED for one without a code of its own.
_FM_ERROR MapErrno(int error);

// Cuts a text that does not fit between two characters, ends it, and answers the bytes copied. Size 0 asks for the
// length. A cut is noted nowhere: the caller sees the shorter text. A null buffer fails with 1.
size_t CopyIntoBuffer(const std::string &text, char *buffer, size_t size, CFMError &record);

// Runs an operation of a class: its CFMError passes on, anything else becomes FM_FAILED with `text`.
template <class Call>
auto Guarded(CFMError &record, const char *text, Call &&call) -> decltype(call())
{
    try {
        return call();
    } catch (const CFMError &) {
        throw;
    } catch (const std::bad_alloc &) {
        Fail(record, FM_NO_MEMORY, text);
    } catch (...) {
        Fail(record, FM_FAILED, text);
    }
}

// What an operation answers to callers of codes: `other` stands for failures that are no CFMError.
template <class Call>
_FM_ERROR code_of(_FM_ERROR other, Call call) noexcept
{
    const platform::NotCancelled here;
    try {
        call();
        return FM_OK;
    } catch (const CFMError &error) {
        return error.get_m_Id();
    } catch (...) {
        return other;
    }
}
