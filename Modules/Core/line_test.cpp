// The engine for the test lines that show which way up a page lies. It is a library of its own, so that starting
// and stopping it leaves a recognition that runs at the same time alone.
#include <algorithm>
#include <memory>

#include "recognizer.h"

#define LINE_TEST_ENTRY extern "C" QV_EXPORT ZOVERR

namespace {
constexpr int kThreads = 4; // a few lines only
std::unique_ptr<core::Recognizer> recognizer;
} // namespace

LINE_TEST_ENTRY CoreInit(ENGINE_RESOLVER, uint16_t)
{
    try {
        recognizer = std::make_unique<core::Recognizer>(kThreads);
        return recognizer->ready() ? ZOV_OK : ZOV_MODULE_LOAD;
    } catch (...) {
        return ZOV_NO_MEMORY;
    }
}

LINE_TEST_ENTRY CoreQuit()
{
    recognizer.reset();
    return ZOV_OK;
}

LINE_TEST_ENTRY CoreSetLanguage(const uint32_t *languages)
{
    if (!recognizer)
        return ZOV_NOT_INIT;
    recognizer->set_languages(languages);
    return ZOV_OK;
}

LINE_TEST_ENTRY CoreSetMethode(uint32_t, uint32_t, int32_t) { return ZOV_OK; }
LINE_TEST_ENTRY CoreSetDot24(uint32_t) { return ZOV_OK; }

LINE_TEST_ENTRY CoreTestRecognize(HIMG image, uint16_t *letters, uint16_t *rejects, ENGINE_LETTER_FN deliver)
{
    if (!recognizer)
        return ZOV_NOT_INIT;
    try {
        uint32_t counts[3] = {};
        const ZOVERR code = recognizer->recognize(image, counts, nullptr, deliver);
        *letters = uint16_t(std::min(counts[0], 0x7FFFu));
        *rejects = uint16_t(std::min(counts[2], 0x7FFFu));
        return code;
    } catch (...) {
        return ZOV_FAULT;
    }
}
