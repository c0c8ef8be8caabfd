// What all module objects have in common: loading, the records of version and error, one recognition with its counts
// and its time.
#include "OCRMGR/engines/module.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "Ground/guard.h"
#include "Ground/stop_point.h"
#include "OCRMGR/reading/page_job.h"
#include "Platform/forks.h"

ZOVERR OModule::Load()
{
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "OModule::Load %s\n", TraceStr(identity_.library));
    if (loaded_)
        return ZOV_NOT_LOADED;
    if (identity_.library)
        if (ZOVERR code = ZovLoadInternalModule(identity_.library, &handle_))
            return code;
    progress_ = nullptr;
    setCallback_ = nullptr;
    recognize_ = nullptr;
    return ZOV_OK;
}

void OModule::Unload()
{
    loaded_ = false;
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "OModule::Unload %s\n", TraceStr(identity_.library));
    progress_ = nullptr;
    setCallback_ = nullptr;
    recognize_ = nullptr;
    lastError_ = ZOV_OK;
    if (handle_)
        ZovFreeModule(handle_);
    handle_ = nullptr;
}

ZOVERR OModule::start()
{
    if (loaded_)
        return start_up();
    const platform::Undivided starting;
    const ZOVERR code = start_up();
    if (code == ZOV_OK)
        loaded_ = true;
    return code;
}

ZOVERR OModule::Use()
{
    const std::lock_guard lock(mutex_);
    return start();
}

ZOVERR OModule::Release()
{
    const std::lock_guard lock(mutex_);
    if (resident || !loaded_ || *users_ > 0)
        return ZOV_OK;
    const platform::Undivided stopping;
    return shut_down();
}

ModuleUse::ModuleUse(OModule &module)
    : code([&] {
          const std::lock_guard lock(module.mutex_);
          const ZOVERR started = module.start();
          *module.users_ += started == ZOV_OK;
          return started;
      }()),
      module_(module)
{
}

ModuleUse::~ModuleUse()
{
    if (code != ZOV_OK || forks_ != platform::forks())
        return;
    const std::lock_guard lock(module_.mutex_);
    --*module_.users_;
    if (*module_.users_ == 0 && std::exchange(module_.startsAfresh_, false))
        module_.Reload();
    else
        module_.Release();
}

ZOVERR OModule::Init()
{
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "OModule::Init %s\n", TraceStr(identity_.library));
    const std::lock_guard lock(mutex_);
    ForceRelease(); // somebody may have used it before the start, which knows of no version then
    ZOVERR code = Use();
    Release();
    return code;
}

ZOVERR OModule::ForceRelease()
{
    const std::lock_guard lock(mutex_);
    const bool keep = resident;
    resident = false;
    ZOVERR code = Release();
    resident = keep;
    return code;
}

ZOVERR OModule::Reload()
{
    if (identity_.id >= MODULE_COUNT || !is_loaded(identity_.id))
        return ZOV_OK;
    const std::lock_guard lock(mutex_);
    ForceRelease();
    ZOVERR code = Use();
    Release();
    return code;
}

void OModule::SetVersion(int32_t version)
{
    ZovTrace(TRACE_LINE, "Ok. Version: %d\n", version);
    if (identity_.id < MODULE_COUNT)
        version_of(identity_.id) = version;
}

ZOVERR OModule::SetError(ZOVERR code)
{
    lastError_ = code;
    if (identity_.id >= MODULE_COUNT)
        return code;
    std::atomic_ref<int32_t>(manager().records[size_t(identity_.id)].error) = static_cast<int32_t>(code);
    if (!is_loaded(identity_.id)) {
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
    if (threw) {
        const std::lock_guard lock(mutex_);
        startsAfresh_ = true;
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
    const std::lock_guard lock(mutex_);
    specParams_ = text && length > 0 ? std::string(text, size_t(length)) : std::string();
    return ZOV_OK;
}

int32_t OModule::GetSpecParams(char *buffer, int32_t size) const
{
    if (!buffer || size < 1)
        return 0;
    const std::lock_guard lock(mutex_);
    size_t length = std::min(specParams_.size(), size_t(size) - 1);
    std::memcpy(buffer, specParams_.data(), length);
    buffer[length] = 0;
    return static_cast<int32_t>(length);
}

std::string OModule::spec_params() const
{
    const std::lock_guard lock(mutex_);
    return specParams_;
}
