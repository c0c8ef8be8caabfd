/*
 * Turns the status that a SANE call returns into a thrown Failure, so callers can write SANE calls
 * one after the other without testing each result.
 */
#include "sane_status.h"

#include "failure.h"

namespace {

VSC_CODE code_of(SANE_Status status)
{
    switch (status) {
    case SANE_STATUS_UNSUPPORTED: return VSC_UNSUPPORTED;
    case SANE_STATUS_CANCELLED: return VSC_STOPPED;
    case SANE_STATUS_DEVICE_BUSY: return VSC_IN_USE;
    case SANE_STATUS_INVAL: return VSC_REFUSED;
    case SANE_STATUS_EOF: return VSC_INCOMPLETE;
    case SANE_STATUS_JAMMED: return VSC_JAM;
    case SANE_STATUS_NO_DOCS: return VSC_NO_PAPER;
    case SANE_STATUS_COVER_OPEN: return VSC_COVER_OPEN;
    case SANE_STATUS_NO_MEM: return VSC_NO_MEMORY;
    case SANE_STATUS_ACCESS_DENIED: return VSC_ACCESS_DENIED;
    default: return VSC_DEVICE_FAILED;
    }
}

} // namespace

// The failure carries the raw SANE number and its text besides the general code, so statuses that
// share VSC_DEVICE_FAILED can still be told apart.
void check(SANE_Status status, const std::string &about)
{
    if (status == SANE_STATUS_GOOD)
        return;
    Failure failure(code_of(status), about);
    failure.detail = uint32_t(status);
    failure.words = sane_strstatus(status);
    throw failure;
}
