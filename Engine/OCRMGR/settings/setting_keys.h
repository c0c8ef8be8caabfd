// The settings of recognition as lines of a text: how each is called, what its values are called, who reads and who
// keeps it. settings_text.cpp writes and reads the lines.
//
// A new setting wants
//   a field        in manager_state.h when only the recognition manager reads it, in engine_settings.h when an engine does, in
//                  Ground/recognition_settings.h when a room below does
//   its usual value in OcrDefaultSettings (start.cpp)
//   a row          in the table of setting_keys.cpp, beside its kin: it is written and read as soon as it stands there, and a
//                  text without it leaves it as it is
//   a pair of functions in ocr.h, when hosts also set it by a call
//   a line         in tests/OCRMGR/settings_text.cpp
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "Ground/settext.h"

class OModule;

// The parts of the text. Their keys are written in the order of the table.
enum class SettingPart {
    CHARACTERS,    // what may come out of all engines
    LAYOUT,        // how zones and tables are found
    DECOMPOSITION, // of the module that finds them
    CORE,          // the engine for machine print
    ENGINES,       // which of them read, and how long
    LANGUAGES,
    RESIDENCY, // modules that stay loaded
    HANDPRINT,
    HANDPRINT2,
    BARCODES,
    MARKS,
    ASIAN,
    OUTPUT,
    SPELLING,
    ENGINE_TEXTS
};

// A setting is a number or a text. Its functions are given the key, so that many keys can share them. A getter that
// answers nothing has its line left out; a setter's code is the line's answer.
struct SettingKey {
    std::string name;
    std::span<const SettingName> values = {}; // of a number
    std::optional<int32_t> (*get)(const SettingKey &key) = nullptr;
    ZOVERR (*set)(const SettingKey &key, int32_t value) = nullptr;
    std::optional<std::string> (*getText)(const SettingKey &key) = nullptr;
    ZOVERR (*setText)(const SettingKey &key, const std::string &text) = nullptr;
    bool quoted = true;   // a text that is a name or a list of numbers is not
    int32_t argument = 0; // for its functions: which language, which bar code
    SettingPart part = {};

    SettingKey with(int32_t its_argument) const
    {
        SettingKey key = *this;
        key.argument = its_argument;
        return key;
    }
};

const std::vector<SettingKey> &setting_keys();
// The same for the reader of lines.
const std::vector<SettingName> &setting_names();
// The key of the text for an engine; null for a module without one.
const SettingKey *engine_text_of(const OModule &module);
