// What all module objects have in common: loading, the records of version and error, one recognition with its counts
// and its time.
#include "OCRMGR/module.h"

#include <algorithm>
#include <cstring>

#include "Ground/guard.h"
#include "Ground/stop_point.h"
#include "OCRMGR/page_job.h"

ZOVERR OModule::Load()
{
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "OModule::Load %s\n", TraceStr(identity_.library));
    if (loaded_)
        return ZOV_NOT_LOADED;
    if (identity_.library)
        if (ZOVERR code = ZovLoadInternalModule(identity_.library, &handle_))
            return code;
    loaded_ = true;
    progress_ = nullptr;
    setCallback_ = nullptr;
    recognize_ = nullptr;
    return ZOV_OK;
}

void OModule::Unload()
{
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "OModule::Unload %s\n", TraceStr(identity_.library));
    progress_ = nullptr;
    setCallback_ = nullptr;
    recognize_ = nullptr;
    lastError_ = ZOV_OK;
    if (handle_)
        ZovFreeModule(handle_);
    handle_ = nullptr;
    loaded_ = false;
}

ZOVERR OModule::Init()
{
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "OModule::Init %s\n", TraceStr(identity_.library));
    ForceRelease(); // somebody may have used it before the start, which knows of no version then
    ZOVERR code = Use();
    Release();
    return code;
}

ZOVERR OModule::ForceRelease()
{
    bool keep = resident;
    resident = false;
    ZOVERR code = Release();
    resident = keep;
    return code;
}

ZOVERR OModule::Reload()
{
    if (identity_.id >= MODULE_COUNT || !is_loaded(identity_.id))
        return ZOV_OK;
    ForceRelease();
    ZOVERR code = Use();
    Release();
    return code;
}

void OModule::SetVersion(int32_t version)
{
    ZovTrace(TRACE_LINE, "Ok. Version: %d\n", version);
    if (identity_.id < MODULE_COUNT)
        manager().records[size_t(identity_.id)].version = version;
}

ZOVERR OModule::SetError(ZOVERR code)
{
    lastError_ = code;
    if (identity_.id >= MODULE_COUNT)
        return code;
    ModuleInfoRecord &own = manager().records[size_t(identity_.id)];
    own.error = static_cast<int32_t>(code);
    if (own.version < 1) {
        record(code);
        ZovTrace(TRACE_LINE, "Not loaded. %x\n", code);
    }
    return code;
}

ZOVERR OModule::Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect)
{
    if (!loaded_ || !recognize_ || !setCallback_)
        return ZOV_NOT_LOADED;
    begin_pass(identity_.fillingMethods.front());
    ENGINE_COUNTS counts{};
    uint32_t start = ZovGetTimeMSec();
    ZOVERR code = ZOV_OK;
    bool threw = false;
    try {
        setCallback_(progress_);
        code = recognize_(image, counts, collect);
    } catch (const JobStopped &) {
        throw;
    } catch (...) { // the exception may need its engine until here
        threw = true;
    }
    if (threw) { // it is started afresh before its next use
        ForceRelease();
        if (resident)
            Use();
        return ZOV_FAULT;
    }
    statistics->recognitionTime += ZovGetTimeMSec() - start;
    if (code != ZOV_OK)
        return code;
    statistics->letters += counts[0];
    statistics->suspects += counts[1];
    statistics->rejects += counts[2];
    return ZOV_OK;
}

ZOVERR OModule::SetSpecParams(const char *text, int32_t length)
{
    specParams_ = text && length > 0 ? std::string(text, size_t(length)) : std::string();
    return ZOV_OK;
}

int32_t OModule::GetSpecParams(char *buffer, int32_t size) const
{
    if (!buffer || size < 1)
        return 0;
    size_t length = std::min(specParams_.size(), size_t(size) - 1);
    std::memcpy(buffer, specParams_.data(), length);
    buffer[length] = 0;
    return static_cast<int32_t>(length);
}
