// One recognition engine: its threads with their models, and the reading of an image's zones.
#pragma once

#include <mutex>

#include "engine_abi.h"
#include "reader.h"

namespace reading {

class Recognizer {
public:
    Recognizer(int threads, Models kind) : readers_(threads, "eng", kind) {}

    // Waits until the first models are there; false when they cannot be loaded.
    bool ready() { return readers_.ready(); }
    void set_languages(const uint32_t *languages);

    // May run for several images at once. progress may be null; an answer other than 0 of either callback ends the
    // work and is the result.
    ZOVERR recognize(HIMG image, uint32_t *counts, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN deliver);

private:
    ReaderPool readers_;
    std::mutex mutex_; // of the languages
    std::string models_ = "eng";
};

} // namespace reading
