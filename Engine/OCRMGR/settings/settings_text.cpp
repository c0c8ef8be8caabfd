// All settings of recognition as a text, and a line of such a text back into its setting.
//
// The text has a section for each module. Versions, titles and blank lines are comments; only lines "Key = Value" count
// when it is read. A line that is not understood changes nothing.
#include <algorithm>
#include <cstring>

#include "Ground/guard.h"
#include "OCRMGR/engines/engines.h"
#include "OCRMGR/settings/setting_keys.h"

namespace {

constexpr char LINE_END[] = "\r\n";

// Grows with what is written. Each line is put together by the writer of all settings texts.
class TextWriter {
public:
    const std::string &text() const { return text_; }

    void comment(const char *words) { text_ += std::string("; ") + words + LINE_END; }
    void empty_comment() { text_ += std::string(";") + LINE_END; }
    void empty_line() { text_ += LINE_END; }

    void keys(SettingPart part)
    {
        for (const SettingKey &key : setting_keys())
            if (key.part == part)
                this->key(key);
    }

    // A module's name, the text for its engine, its own keys.
    void section(const OModule &module, const char *room, std::optional<SettingPart> part = {})
    {
        empty_line();
        comment(module.identity().library ? module.identity().library : room);
        if (const SettingKey *text = engine_text_of(module))
            key(*text);
        if (part)
            keys(*part);
        empty_line();
        empty_comment();
    }

private:
    void key(const SettingKey &setting)
    {
        if (setting.getText) {
            if (auto value = setting.getText(setting)) {
                std::replace_if(
                    value->begin(), value->end(), [](char c) { return c == '\r' || c == '\n'; }, ' ');
                line(setting, value->size(), [&] {
                    return setting.quoted ? SettingsTextAppendQuoted(value->c_str())
                                          : SettingsTextAppend(value->c_str());
                });
            }
        } else if (setting.get) {
            if (const auto value = setting.get(setting))
                line(setting, 0, [&] {
                    return SettingsTextAppendEnum(*value, setting.values.data(), int32_t(setting.values.size()));
                });
        }
    }
    template <class AppendValue>
    void line(const SettingKey &key, size_t valueLength, AppendValue &&append)
    {
        constexpr size_t SHORT = 200; // a name, a number and what is around them
        std::string buffer(2 * valueLength + SHORT, 0);
        SettingsTextBegin(buffer.data(), buffer.size());
        SettingsTextAppendKey(int32_t(&key - setting_keys().data()), setting_names().data(),
                              int32_t(setting_names().size()));
        append();
        text_ += buffer.c_str();
        text_ += LINE_END;
    }

    std::string text_;
};

void write_versions(TextWriter &out)
{
    static constexpr SettingName MODULES[] = {{MODULE_CORE, "Omnifont Ocr"},
                                              {MODULE_DECOMP, "Decomposition"},
                                              {MODULE_DOT, "9 Pin Dot Matrix Ocr"},
                                              {MODULE_BARCODE, "Bar Code Ocr"},
                                              {MODULE_OMR, "Omr"},
                                              {MODULE_HANDPRINT, "Icr"},
                                              {MODULE_CHR, "CHR"},
                                              {MODULE_ATM, "ATM"},
                                              {MODULE_TXT, "TXT"},
                                              {MODULE_SPELL, "Spelling"},
                                              {MODULE_SCANNER, "Scanning"},
                                              {MODULE_HANDPRINT2, "Icr2"},
                                              {MODULE_BRAILLE, "Braille"},
                                              {MODULE_PAGE_ENGINE, "MText"},
                                              {MODULE_MATRIX, "Matrix Matching"},
                                              {MODULE_BARCODE2D, "2D Barcode"}};
    for (const SettingName &module : MODULES)
        out.comment((std::string(module.name) + " = " + std::to_string(manager().records[size_t(module.value)].version))
                        .c_str());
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
    out.keys(SettingPart::CHARACTERS);
    out.empty_comment();
    out.keys(SettingPart::LAYOUT);
    out.section(decomp_module(), ZOV_ROOM_DECOMP, SettingPart::DECOMPOSITION);
    out.section(core_module(), "", SettingPart::CORE);
    out.keys(SettingPart::ENGINES);
    out.keys(SettingPart::LANGUAGES);

    out.empty_line();
    out.comment("Module residency");
    out.empty_line();
    out.keys(SettingPart::RESIDENCY);

    out.section(*engine_of(RM_HNR), "", SettingPart::HANDPRINT);
    out.section(*engine_of(RM_RER), "", SettingPart::HANDPRINT2);
    out.section(*engine_of(RM_BAR), "", SettingPart::BARCODES);
    out.section(*engine_of(RM_OMR), "", SettingPart::MARKS);
    out.section(*engine_of(RM_SEA), "");
    out.section(*engine_of(RM_MAT), "");
    out.section(*engine_of(RM_BRA), "");
    out.section(page_module(), "");
    out.section(voter_module(), "Vote");
    out.section(dot_module(), "");
    out.section(third_module(), "");
    out.section(*engine_of(RM_ASN), "", SettingPart::ASIAN);
    out.section(output_module(), ZOV_ROOM_TXT);
    if (is_loaded(MODULE_ATM)) {
        out.comment("ATMTXT");
        out.keys(SettingPart::OUTPUT);
    }
    out.section(spell_module(), ZOV_ROOM_SPELL, SettingPart::SPELLING);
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

ZOVERR change_number(const SettingKey &setting)
{
    int32_t value = 0;
    if (SettingsTextExpectChar(0) || // no value at all
        !SettingsTextParseEnum(&value, setting.values.data(), int32_t(setting.values.size())) ||
        !SettingsTextExpectChar(0))
        return ZOV_UNKNOWN_KEY;
    return setting.set(setting, value);
}

ZOVERR change_text(const SettingKey &setting, size_t longest)
{
    std::string value(longest + 1, 0);
    SettingsTextCopyOut(value.data(), value.size());
    value.resize(std::strlen(value.c_str()));
    return setting.setText(setting, value);
}

ZOVERR change_setting(const char *line)
{
    if (!SettingsTextLoadLine(line))
        return ZOV_NO_MEMORY;
    int32_t key = -1;
    if (!SettingsTextParseKey(&key, setting_names().data(), int32_t(setting_names().size())))
        return ZOV_UNKNOWN_KEY;
    if (key < 0)
        return ZOV_OK;
    const SettingKey *setting = &setting_keys()[size_t(key)];
    if (setting->name == "Text Size A" && names_small_letters(line))
        ++setting;
    return setting->setText ? change_text(*setting, std::strlen(line))
           : setting->set   ? change_number(*setting)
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
