// The settings of recognition as lines of a text: how each is called, what its values are called, who reads and who
// keeps it. settings_text.cpp writes and reads the lines.
//
// A key is known by its number, which is its place in the table. The first keys are names of modules and hold no value.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "Ground/settext.h"

// Where groups of keys begin.
enum SETTING_GROUP : int32_t {
    KEY_GENERAL = 16,
    KEY_SINGLE_COLUMN = 24,
    KEY_DEFAULT_METHOD = 25,
    KEY_TRADEOFF = 26,
    KEY_CORE = 27,
    KEY_CAPITALS = 30,
    KEY_SMALL = 31,
    KEY_ENGINE_MODE = 32,
    KEY_PROPORTIONAL = 33,
    KEY_TIME_OUT = 34,
    KEY_HANDPRINT = 35,
    KEY_HANDPRINT2 = 41,
    KEY_BARCODES = 55,
    KEY_MARKS = 74,
    KEY_OUTPUT = 77,
    KEY_SPELLING = 108,
    KEY_NO_LANGUAGES = 115, // two names for the spelling language: automatic, none
    KEY_LANGUAGES = 117,
    KEY_ASIAN = 231,
    KEY_RESIDENCY = 236,
    KEY_ENGINE_TEXTS = 251,
    SETTING_KEYS = 269
};

// A setting is a number or a text. Its functions are given the key, so that many keys can share them. A getter that
// answers nothing has its line left out; a setter's code is the line's answer.
struct SettingKey {
    std::string name;
    std::span<const SettingName> values = {}; // of a number
    std::optional<int32_t> (*get)(int32_t key) = nullptr;
    ZOVERR (*set)(int32_t key, int32_t value) = nullptr;
    std::optional<std::string> (*getText)(int32_t key) = nullptr;
    ZOVERR (*setText)(int32_t key, const std::string &text) = nullptr;
    bool quoted = true; // a text that is a name or a list of numbers is not
};

const std::vector<SettingKey> &setting_keys();
// The same for the reader of lines.
const std::vector<SettingName> &setting_names();
