// All settings of recognition as a text, and a line of such a text back into its setting.
//
// The text has a section for each module. Versions, titles and blank lines are comments; only lines "Key = Value" count
// when it is read. A line that is not understood changes nothing.
#include <algorithm>
#include <cstring>

#include "Ground/guard.h"
#include "OCRMGR/engines.h"
#include "OCRMGR/setting_keys.h"

namespace {

constexpr char LINE_END[] = "\r\n";

// Grows with what is written. Each line is put together by the writer of all settings texts.
class TextWriter {
public:
    const std::string &text() const { return text_; }

    void comment(const char *words) { text_ += std::string("; ") + words + LINE_END; }
    void empty_comment() { text_ += std::string(";") + LINE_END; }
    void empty_line() { text_ += LINE_END; }

    void key(int32_t key)
    {
        const SettingKey &setting = setting_keys()[size_t(key)];
        if (setting.getText) {
            if (auto value = setting.getText(key)) {
                std::replace_if(
                    value->begin(), value->end(), [](char c) { return c == '\r' || c == '\n'; }, ' ');
                line(key, value->size(), [&] {
                    return setting.quoted ? SettingsTextAppendQuoted(value->c_str())
                                          : SettingsTextAppend(value->c_str());
                });
            }
        } else if (setting.get) {
            if (const auto value = setting.get(key))
                line(key, 0, [&] {
                    return SettingsTextAppendEnum(*value, setting.values.data(), int32_t(setting.values.size()));
                });
        }
    }
    void keys(int32_t first, int32_t last)
    {
        for (int32_t i = first; i <= last; ++i)
            key(i);
    }

    // A module's name, the text for its engine, its own keys.
    void section(const OModule &module, const char *room, int32_t engineText, int32_t first = 0, int32_t last = -1)
    {
        begin_section(module, room, engineText);
        keys(first, last);
        end_section();
    }
    void begin_section(const OModule &module, const char *room, int32_t engineText)
    {
        empty_line();
        comment(module.identity().library ? module.identity().library : room);
        key(engineText);
    }
    void end_section()
    {
        empty_line();
        empty_comment();
    }

private:
    template <class AppendValue>
    void line(int32_t key, size_t valueLength, AppendValue &&append)
    {
        constexpr size_t SHORT = 200; // a name, a number and what is around them
        std::string buffer(2 * valueLength + SHORT, 0);
        SettingsTextBegin(buffer.data(), buffer.size());
        SettingsTextAppendKey(key, setting_names().data(), SETTING_KEYS);
        append();
        text_ += buffer.c_str();
        text_ += LINE_END;
    }

    std::string text_;
};

void write_versions(TextWriter &out)
{
    // The record behind each of the first names.
    static constexpr int32_t RECORDS[] = {MODULE_CORE,    MODULE_DECOMP,      MODULE_DOT,     MODULE_BARCODE,
                                          MODULE_OMR,     MODULE_HANDPRINT,   MODULE_CHR,     MODULE_ATM,
                                          MODULE_TXT,     MODULE_SPELL,       MODULE_SCANNER, MODULE_HANDPRINT2,
                                          MODULE_BRAILLE, MODULE_PAGE_ENGINE, MODULE_MATRIX,  MODULE_BARCODE2D};
    for (size_t i = 0; i < std::size(RECORDS); ++i)
        out.comment(
            (setting_keys()[i].name + " = " + std::to_string(manager().records[size_t(RECORDS[i])].version)).c_str());
}

// Lines on document output must end with "Retain Under": only then they take effect.
std::string settings_text()
{
    TextWriter out;
    out.comment("Morvandel Modules");
    out.empty_comment();
    write_versions(out);
    out.empty_comment();
    out.comment("Ocr Settings");
    out.empty_comment();
    out.keys(KEY_GENERAL, KEY_GENERAL + 2);
    out.key(KEY_TRADEOFF);
    out.keys(KEY_GENERAL + 3, KEY_GENERAL + 5);
    out.empty_comment();
    out.keys(KEY_GENERAL + 6, KEY_GENERAL + 7);

    constexpr int32_t TEXTS = KEY_ENGINE_TEXTS;
    out.section(decomp_module(), ZOV_ROOM_DECOMP, TEXTS + 1, KEY_SINGLE_COLUMN, KEY_SINGLE_COLUMN);
    out.begin_section(core_module(), "", TEXTS);
    out.keys(KEY_CORE + 1, KEY_SMALL);
    out.key(KEY_PROPORTIONAL);
    out.key(KEY_CORE); // the user's tree
    out.end_section();
    out.key(KEY_DEFAULT_METHOD);
    out.key(KEY_ENGINE_MODE);
    out.key(KEY_TIME_OUT);
    out.keys(KEY_LANGUAGES, KEY_ASIAN - 1);

    out.empty_line();
    out.comment("Module residency");
    out.empty_line();
    out.keys(KEY_RESIDENCY, KEY_ENGINE_TEXTS - 1);

    out.section(*engine_of(RM_HNR), "", TEXTS + 5, KEY_HANDPRINT, KEY_HANDPRINT2 - 1);
    out.section(*engine_of(RM_RER), "", TEXTS + 6, KEY_HANDPRINT2, KEY_BARCODES - 1);
    out.section(*engine_of(RM_BAR), "", TEXTS + 3, KEY_BARCODES, KEY_MARKS - 1);
    out.section(*engine_of(RM_OMR), "", TEXTS + 4, KEY_MARKS, KEY_OUTPUT - 1);
    out.section(*engine_of(RM_SEA), "", TEXTS + 9);
    out.section(*engine_of(RM_MAT), "", TEXTS + 8);
    out.section(*engine_of(RM_BRA), "", TEXTS + 7);
    out.section(page_module(), "", TEXTS + 10);
    out.section(voter_module(), "Vote", TEXTS + 15);
    out.section(dot_module(), "", TEXTS + 2);
    out.section(third_module(), "", TEXTS + 16);
    out.section(*engine_of(RM_ASN), "", TEXTS + 17, KEY_ASIAN, KEY_RESIDENCY - 1);
    out.section(output_module(), ZOV_ROOM_TXT, TEXTS + 14);
    if (is_loaded(MODULE_ATM)) {
        out.comment("ATMTXT");
        out.keys(KEY_OUTPUT, KEY_SPELLING - 1);
    }
    out.section(spell_module(), ZOV_ROOM_SPELL, TEXTS + 11, KEY_SPELLING, KEY_NO_LANGUAGES - 1);
    return out.text();
}

// "Text Size A" is that of capitals and "Text Size a" that of small letters, which a loaded line no longer tells apart.
bool names_small_letters(const char *line)
{
    const char *last = line;
    for (; *line && *line != '='; ++line)
        if (*line != ' ' && *line != '\t' && *line != '"')
            last = line;
    return *last == 'a';
}

ZOVERR change_number(const SettingKey &setting, int32_t key)
{
    int32_t value = 0;
    if (SettingsTextExpectChar(0) || // no value at all
        !SettingsTextParseEnum(&value, setting.values.data(), int32_t(setting.values.size())) ||
        !SettingsTextExpectChar(0))
        return ZOV_UNKNOWN_KEY;
    return setting.set(key, value);
}

ZOVERR change_text(const SettingKey &setting, int32_t key, size_t longest)
{
    std::string value(longest + 1, 0);
    SettingsTextCopyOut(value.data(), value.size());
    value.resize(std::strlen(value.c_str()));
    return setting.setText(key, value);
}

ZOVERR change_setting(const char *line)
{
    if (!SettingsTextLoadLine(line))
        return ZOV_NO_MEMORY;
    int32_t key = -1;
    if (!SettingsTextParseKey(&key, setting_names().data(), SETTING_KEYS))
        return ZOV_UNKNOWN_KEY;
    if (key < 0)
        return ZOV_OK;
    if (key == KEY_CAPITALS && names_small_letters(line))
        key = KEY_SMALL;
    const SettingKey &setting = setting_keys()[size_t(key)];
    return setting.setText ? change_text(setting, key, std::strlen(line))
           : setting.set   ? change_number(setting, key)
                           : ZOV_UNKNOWN_KEY;
}

} // namespace

ZOVERR OcrGetSettings(char **text)
{
    if (!text)
        return record(ZOV_NULL_POINTER);
    return record(guarded([&] {
        const std::string all = settings_text();
        *text = static_cast<char *>(ZovMemAlloc(ZOV_MEM_PLAIN, all.size() + 1));
        if (!*text)
            return ZOV_NO_MEMORY;
        std::memcpy(*text, all.c_str(), all.size() + 1);
        return ZOV_OK;
    }));
}

ZOVERR OcrFreeSettingsBuffer(char *text)
{
    if (text)
        ZovMemFree(text);
    return ZOV_OK;
}

ZOVERR OcrChangeSetting(const char *line)
{
    if (!line)
        return record(ZOV_NULL_POINTER);
    const ZOVERR code = guarded([&] { return change_setting(line); });
    return ZovSetError(code, 0, code == ZOV_OK ? "" : line);
}

// Hosts change settings line by line; a whole text is accepted and not read.
ZOVERR OcrChangeSettings(const char *) { return record(ZOV_OK); }
