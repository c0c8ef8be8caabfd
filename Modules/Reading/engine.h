// An engine as its module's entries see it: started, asked to read pages, stopped.
//
// What it needs to read loads with the first page that wants it. Several pages may be read at once; a call that still
// reads while the engine is stopped ends as it would have.
#pragma once

#include <memory>
#include <mutex>

#include "Platform/locks.h"
#include "recognizer.h"

namespace reading {

class Engine {
public:
    Engine(const Manner &manner, MakeReader make) : manner_(manner), make_(std::move(make)) {}

    ZOVERR start();
    ZOVERR stop();
    // Adds the counts of what was read.
    ZOVERR read(HIMG image, uint32_t *counts, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN deliver,
                bool hasty = false) noexcept;
    // The same, with its time.
    ZOVERR read(HIMG image, STATISTIC *statistics, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN deliver,
                bool hasty = false) noexcept;

private:
    std::shared_ptr<Recognizer> current();

    const Manner manner_;
    const MakeReader make_;
    platform::Mutex mutex_; // of the next two
    bool started_ = false;
    std::shared_ptr<Recognizer> recognizer_; // a call holds its own, so that none is pulled from under it
};

} // namespace reading
