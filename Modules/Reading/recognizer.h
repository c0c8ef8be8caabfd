// One recognition engine: its threads with their models, and the reading of an image's zones.
#pragma once

#include <mutex>

#include "Platform/locks.h"
#include "engine_abi.h"
#include "readers/reader_pool.h"

namespace reading {

class Recognizer {
public:
    Recognizer(int threads, const Manner &manner, MakeReader make);
    ~Recognizer();

    // Waits until the first models are there; false when they cannot be loaded.
    bool ready() { return readers()->ready(); }
    void set_languages(const uint32_t *languages);

    // May run for several images at once. progress may be null; an answer other than 0 of either callback ends the
    // work and is the result. `others`: the letters also tell what else they may be. `hasty`: see
    // ReadingMode.
    ZOVERR recognize(HIMG image, uint32_t *counts, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN deliver,
                     bool others = false, bool hasty = false);

    // Begins with a page that recognize() will soon be asked for, in this process. The image must stay as it is until that has
    // ended, or until forget().
    ZOVERR read_ahead(HIMG image, bool others);
    void forget(HIMG image);

    // The threads end with the calls that need them, whoever else still holds this object: in a forked child that may be a
    // call of the parent's, and they are the child's own.
    void stop();

private:
    struct EarlyPage;

    std::shared_ptr<ReaderPool> readers();
    ZOVERR mode_of_now(ReadingMode &mode);
    template <class Fits>
    std::shared_ptr<EarlyPage> take_early(Fits fits);

    const int threads_;
    const Manner manner_;
    const MakeReader make_;
    platform::Mutex mutex_;                                     // of all below
    platform::PerProcess<std::shared_ptr<ReaderPool>> readers_; // a call holds its own
    platform::PerProcess<std::vector<std::shared_ptr<EarlyPage>>> early_;
    std::string models_ = "eng", missing_;
};

} // namespace reading
