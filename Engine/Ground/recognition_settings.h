// What the host wants of recognition, as far as rooms below the recognition manager ask for it. The manager's setters
// write it; everyone may read it from any thread.
#pragma once

#include <atomic>

#include "zovtypes.h"

// Spelling language: words are checked in every language that is recognised. -1: in none.
inline constexpr int32_t EVERY_LANGUAGE = -2;

struct RecognitionSettings {
    std::atomic<int32_t> defaultMethod{FM_OMNIFONT}; // how zones are filled that do not say it
    std::atomic<uint32_t> spell{1};
    std::atomic<int32_t> spellLanguage{EVERY_LANGUAGE};
    std::atomic<uint32_t> languageAnalysis{1}; // the omnifont engine uses its knowledge of words
};

inline RecognitionSettings recognitionSettings;
