// The settings of recognition as lines of a text: how each is called, what its values are called, who reads and who
// keeps it. settings_text.cpp writes and reads the lines.
//
// A new setting is a row in the table of setting_keys.cpp, in the part of the text that it belongs to. It is written and read
// as soon as it stands there, and a text without it leaves it as it is.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "Ground/settext.h"

class OModule;

// The parts of the text. Their keys are written in the order of the table.
enum class SettingPart {
    CHARACTERS,
    LAYOUT,
    DECOMPOSITION,
    CORE,
    ENGINES,
    LANGUAGES,
    RESIDENCY,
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
