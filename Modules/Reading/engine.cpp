#include "engine.h"

#include <algorithm>

#include "zovcore.h"

namespace reading {

ZOVERR Engine::start()
{
    std::lock_guard lock(mutex_);
    started_ = true;
    return ZOV_OK;
}

ZOVERR Engine::stop()
{
    std::shared_ptr<Recognizer> last;
    {
        std::lock_guard lock(mutex_);
        last.swap(recognizer_);
        started_ = false;
    }
    if (last)
        last->stop();
    return ZOV_OK;
}

std::shared_ptr<Recognizer> Engine::current()
{
    std::lock_guard lock(mutex_);
    if (started_ && !recognizer_) {
        const int threads = std::clamp(int(std::thread::hardware_concurrency()), 1, 8);
        recognizer_ = std::make_shared<Recognizer>(threads, manner_, make_);
    }
    return recognizer_;
}

ZOVERR Engine::read(HIMG image, uint32_t *counts, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN deliver,
                    bool hasty) noexcept
{
    try {
        const auto engine = current();
        return engine ? engine->recognize(image, counts, progress, deliver, false, hasty) : ZOV_NOT_INIT;
    } catch (const std::bad_alloc &) {
        return ZOV_NO_MEMORY;
    } catch (...) {
        return ZOV_FAULT;
    }
}

ZOVERR Engine::read(HIMG image, STATISTIC *statistics, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN deliver,
                    bool hasty) noexcept
{
    if (!statistics || !deliver)
        return ZOV_NULL_POINTER;
    const uint32_t start = ZovGetTimeMSec();
    ENGINE_COUNTS counts{};
    const ZOVERR code = read(image, counts, progress, deliver, hasty);
    statistics->recognitionTime += ZovGetTimeMSec() - start;
    statistics->letters += counts[0];
    statistics->suspects += counts[1];
    statistics->rejects += counts[2];
    return code;
}

} // namespace reading
