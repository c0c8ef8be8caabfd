// The table of settings.
//
// Most rows are a name, the names of its values, and the functions or the field that hold it. Document output is kept
// in four records that are changed together: its lines wait until the last of them ("Retain Under") comes.
#include "OCRMGR/settings/setting_keys.h"

#include <algorithm>
#include <cstdio>
#include <functional>
#include <iterator>
#include <map>

#include "Ground/language_names.h"
#include "OCRMGR/engines/engines.h"
#include "OCRMGR/settings/engine_settings.h"
#include "chr.h"

namespace {

using Number = std::optional<int32_t>;
using Text = std::optional<std::string>;

// ---- names of values ----

constexpr SettingName YES_NO[] = {{0, "No"}, {1, "Yes"}};
// The first six are single bits and the rest are sums of them: 31 is 1+2+4+8+16 and so leaves out
// "Plus Letters", 6 is 2+4, and 33 is 32+1.
constexpr SettingName FILTERS[] = {{1, "Numerals"},
                                   {2, "Upper Case Letters"},
                                   {4, "Lower Case Letters"},
                                   {8, "Punctuation Letters"},
                                   {16, "Miscellaneous"},
                                   {32, "Plus Letters"},
                                   {31, "All"},
                                   {6, "Letters Only"},
                                   {33, "Numbers Plus"}};
constexpr SettingName TRADEOFFS[] = {
    {TRADEOFF_ACCURATE, "Accurate"}, {TRADEOFF_BALANCED, "Balanced"}, {TRADEOFF_FAST, "Fast"}};
constexpr SettingName DECOMPOSITIONS[] = {{0, "Auto"}, {1, "Legacy"}, {2, "Standard"}};
// The numbers are not in sequence: "No" is 3 and no name stands for 2, so the position in the list
// must not be taken for the value.
constexpr SettingName TABLE_SEARCHES[] = {{0, "Auto"}, {1, "New"}, {3, "No"}};
constexpr SettingName METHODS[] = {{FM_DEFAULT, "Default"},
                                   {FM_OMNIFONT, "Omni Font"},
                                   {FM_DOT9, "9 Pin Dot Matrix"},
                                   {FM_BARCODE, "Bar Code"},
                                   {FM_OMR, "OMR"},
                                   {FM_ICR, "ICR"},
                                   {FM_BRAILLE, "Braille"},
                                   {FM_DOT24, "Dotmatrix 24"},
                                   {FM_OCRA, "OCRA"},
                                   {FM_OCRB, "OCRB"},
                                   {FM_MICR, "MICR"},
                                   {FM_BARCODE2D, "Barcode2D"},
                                   {FM_NO_OCR, "no OCR"}};
constexpr SettingName HANDPRINT_METHODS[] = {{0, "Normal"}, {1, "Safe"}};
constexpr SettingName DATABASES[] = {{0, "Euro"}, {1, "USA"}};
constexpr SettingName CHARACTER_SPACES[] = {{0, "Self Detection"}, {1, "Proportional"}, {2, "Equidistant"}};
constexpr SettingName CONTEXTS[] = {{0, "Line Context"}, {1, "No Context"}, {2, "Hard Context"}};
constexpr SettingName LINE_NUMBERS[] = {{0, "Multi Lines"}, {1, "One Line"}, {2, "One Char"}};
constexpr SettingName ACCURACIES[] = {{0, "Poor"}, {1, "Firm"}, {2, "Depend On"}};
// Here "Yes" is 2 and "No" is 1, because 0 is taken by "Auto". YES_NO cannot stand in for this
// list.
constexpr SettingName FRAMES[] = {{0, "Auto"}, {2, "Yes"}, {1, "No"}};
constexpr SettingName SENSITIVITIES[] = {{0, "Normal"}, {1, "Low"}, {2, "Lower"}, {3, "Lowest"}};
constexpr SettingName ASIAN_NAMES[] = {
    {0, "Japanese"}, {1, "Chinese Simplified"}, {2, "Chinese Traditional"}, {3, "Korean"}};
constexpr SettingName ASIAN_FORMATS[] = {{0, "Text"}, {1, "XML"}, {2, "RTF"}};
// "Fromat" has to stay: saved settings spell it so, and with another word they would not be read.
constexpr SettingName OUTPUT_LEVELS[] = {{0, "Full Format"}, {1, "Part Format"}, {2, "Drop Fromat"}, {3, "MBT"}};
// Used by the output rows whose key ends in "def". Each has a partner row with the same name
// without "def", which holds the value itself.
constexpr SettingName SOURCES[] = {{0, "No"}, {1, "Auto"}, {2, "Predefined"}};
constexpr SettingName PAPERS[] = {{0, "A4"},      {1, "A0"},     {2, "A1"},         {3, "A2"},
                                  {4, "A3"},      {5, "A5"},     {6, "A6"},         {7, "A7"},
                                  {8, "B0"},      {9, "B1"},     {10, "B2"},        {11, "B3"},
                                  {12, "B4"},     {13, "B5"},    {14, "B6"},        {15, "B7"},
                                  {16, "Letter"}, {17, "Legal"}, {18, "Executive"}, {19, "From Image Maximum"}};
constexpr SettingName ORIENTATIONS[] = {{0, "Portrait"}, {1, "Landscape"}};
// This numbering belongs to the output records alone and differs from the one behind language_key:
// Slovak is 31 here and 17 there. A number must not be carried from one to the other.
constexpr SettingName OUTPUT_LANGUAGES[] = {{0, "No Language"},
                                            {1, "Albanian"},
                                            {2, "French"},
                                            {3, "French Belgian"},
                                            {4, "Norwegian Nynorsk"},
                                            {5, "Polish"},
                                            {6, "Bahasa"},
                                            {7, "Catalan"},
                                            {8, "Croato Serbian Latin"},
                                            {9, "Czech"},
                                            {10, "Danish"},
                                            {11, "Dutch"},
                                            {12, "Dutch Belgian"},
                                            {13, "English Australian"},
                                            {14, "English UK"},
                                            {15, "English US"},
                                            {16, "Finnish"},
                                            {17, "French Canadian"},
                                            {18, "French Swiss"},
                                            {19, "German"},
                                            {20, "German Swiss"},
                                            {21, "Greek"},
                                            {22, "Hungarian"},
                                            {23, "Icelandic"},
                                            {24, "Italian"},
                                            {25, "Italian Swiss"},
                                            {26, "Norwegian"},
                                            {27, "Portuguese Brazilian"},
                                            {28, "Portuguese"},
                                            {29, "Rhaeto Romanic"},
                                            {30, "Romanian"},
                                            {31, "Slovak"},
                                            {32, "Spanish Castilian"},
                                            {33, "Spanish Mexican"},
                                            {34, "Swedish"},
                                            {35, "Turkish"},
                                            {36, "Serbo Croatian Cyrillic"},
                                            {37, "Bulgarian"},
                                            {38, "Russian"},
                                            {39, "Ukrainian"}};
constexpr SettingName GRAPHICS[] = {{0, "None"}, {1, "BW"}, {2, "Gray"}, {3, "True Color"}, {4, "Original"}};
constexpr SettingName TABLE_METHODS[] = {{0, "Use Tabs"}, {1, "Use Cells"}};
constexpr SettingName LINE_SPACINGS[] = {{0, "Half"}, {1, "One"}, {2, "One and Half"}, {3, "Double"}};
constexpr SettingName ALIGNMENTS[] = {{0, "Left"}, {1, "Right"}, {2, "Center"}, {3, "Justify"}};

// ---- values behind a pair of functions ----

template <class Value, ZOVERR (*Get)(Value *)>
Number number_of(const SettingKey &)
{
    // The value starts at zero, but a failing Get is answered with no number at all, so a failure
    // cannot be mistaken for a real 0. Get is a template argument, which makes each instance a
    // plain function that fits the table's column.
    Value value{};
    return Get(&value) == ZOV_OK ? Number(static_cast<int32_t>(value)) : std::nullopt;
}

template <class Value, ZOVERR (*Set)(Value)>
ZOVERR set_number(const SettingKey &, int32_t value)
{
    // The cast lets one int32_t column serve unsigned setters too. For a uint32_t setter a -1
    // arrives as 4294967295, and judging it is left to Set.
    return Set(static_cast<Value>(value));
}

// Expands to two initialisers with a comma between them, the getter and then the setter. It
// therefore fits only where a row expects both number functions side by side.
#define BEHIND(Value, Get, Set) number_of<Value, Get>, set_number<Value, Set>

// ---- values among the engines' settings ----

#define KEPT(field)                                                                                                    \
    [](const SettingKey &) -> Number { return static_cast<int32_t>(engine_settings().field); },                        \
        [](const SettingKey &, int32_t value) {                                                                        \
            return with_engine_settings(                                                                               \
                [&](EngineSettings &settings) { settings.field = static_cast<decltype(settings.field)>(value); });     \
        }

// Replaces one group of bits and leaves its neighbours. With shift 2 and mask 3, word 27 and value
// 1 give 27 & ~12 = 19, then 19 | 4 = 23. A value too large for the group is cut by the mask, so 5
// counts as 1 there.
template <int32_t Shift, int32_t Mask>
uint32_t with_bits(uint32_t word, int32_t value)
{
    return (word & ~uint32_t(Mask << Shift)) | uint32_t(value & Mask) << Shift;
}

// For settings that share a word. Reading shifts first and masks then: 23 with shift 2 and mask 3
// is 5 & 3 = 1. The write reads the old word and stores the new one inside a single
// with_engine_settings call, so a change to neighbouring bits made by another thread is not lost.
#define KEPT_BITS(field, shift, mask)                                                                                  \
    [](const SettingKey &) -> Number { return static_cast<int32_t>(engine_settings().field >> shift & mask); },        \
        [](const SettingKey &, int32_t value) {                                                                        \
            return with_engine_settings([&](EngineSettings &settings) {                                                \
                settings.field = static_cast<decltype(settings.field)>(with_bits<shift, mask>(settings.field, value)); \
            });                                                                                                        \
        }

// The row's argument is the bar code type, given by with(type) when the table is built.
Number barcode(const SettingKey &key) { return static_cast<int32_t>(engine_settings().barcodes[key.argument]); }

ZOVERR set_barcode(const SettingKey &key, int32_t value)
{
    return with_engine_settings([&](EngineSettings &settings) { settings.barcodes[key.argument] = value != 0; });
}

// ---- characters ----

constexpr uint32_t MOST_CODES = 257;

// Internal codes travel as their bytes, the low one first. None of their bytes is 0.
std::string bytes_of(const uint16_t *codes)
{
    std::string bytes;
    // The walk ends at the first 0, so codes must be closed by one. The code 0x0141 becomes the
    // bytes 41 and 01.
    for (; *codes; ++codes)
        bytes += {char(*codes & 0xFF), char(*codes >> 8)};
    return bytes;
}

// The way back from bytes_of: the bytes 41 and 01 become 0x0141. A single byte left at the end is
// dropped, so callers check the length first. The closing 0 is added even for an empty text, and
// so the result always has a first element.
std::vector<uint16_t> codes_of(const std::string &bytes)
{
    std::vector<uint16_t> codes;
    for (size_t i = 0; i + 1 < bytes.size(); i += 2)
        codes.push_back(static_cast<uint16_t>(uint8_t(bytes[i]) | uint8_t(bytes[i + 1]) << 8));
    codes.push_back(0);
    return codes;
}

template <ZOVERR (*Get)(uint32_t, uint16_t *)>
Text more_characters(const SettingKey &)
{
    // Zeroed so that the list is closed wherever Get stops short of the end. The size handed to
    // Get is in bytes, 514 for the 257 places, and not the number of codes.
    uint16_t codes[MOST_CODES] = {};
    return Get(sizeof codes, codes) == ZOV_OK ? Text(bytes_of(codes)) : std::nullopt;
}

template <ZOVERR (*Set)(const uint16_t *)>
ZOVERR set_more_characters(const SettingKey &, const std::string &bytes)
{
    // An odd length cannot be whole codes and is refused before Set is called. The temporary
    // vector lives until the call returns, so its pointer is good during Set but must not be
    // needed later. An empty text hands over a list with only the closing 0.
    return bytes.size() % 2 ? ZOV_UNKNOWN_KEY : Set(codes_of(bytes).data());
}

template <ZOVERR (*Get)(uint16_t *)>
Text symbol(const SettingKey &)
{
    // The second place stays 0 and closes the list for bytes_of. If the symbol itself is 0 the
    // text comes out empty.
    uint16_t code[2] = {};
    return Get(code) == ZOV_OK ? Text(bytes_of(code)) : std::nullopt;
}

template <ZOVERR (*Set)(uint16_t)>
ZOVERR set_symbol(const SettingKey &, const std::string &bytes)
{
    // Exactly one code is expected, so anything but two bytes is refused and the symbol stays as
    // it was.
    return bytes.size() == 2 ? Set(codes_of(bytes)[0]) : ZOV_UNKNOWN_KEY;
}

Text code_page(const SettingKey &)
{
    char name[64] = "";
    return ChrGetInfo(sizeof name, name, 0, nullptr, nullptr) == ZOV_OK ? Text(name) : std::nullopt;
}

ZOVERR set_code_page(const SettingKey &, const std::string &name) { return ChrSetExport(name.c_str()); }

Number enabled_language(const SettingKey &key)
{
    LANG_ENA languages{};
    return ChrGetLanguages(languages) == ZOV_OK ? Number(languages[key.argument] != 0) : std::nullopt;
}

// The languages can only be set as a whole list, so the present one is read, one entry is changed
// and the list is set again. If the reading fails its code is answered and nothing is set; going
// on would switch off the other languages, as the list starts at zero.
ZOVERR set_language(const SettingKey &key, int32_t on)
{
    LANG_ENA languages{};
    if (ZOVERR code = ChrGetLanguages(languages))
        return code;
    languages[key.argument] = on != 0;
    return OcrSetLanguages(languages);
}

// ---- the omnifont engine ----

// A tree that nobody named begins with "|".
Text user_tree(const SettingKey &)
{
    char name[1024] = "";
    // Without the engine, after a failing call or for an unnamed tree the answer is an empty text,
    // not a missing one. set_user_tree in turn takes an empty text as nothing to do, so such a
    // setting can be read back without harm.
    if (!core_module().loaded() || OcrGetTree(name, sizeof name) != ZOV_OK || name[0] == '|')
        return "";
    return name;
}

ZOVERR set_user_tree(const SettingKey &, const std::string &name)
{
    // An empty name, or an engine that is not loaded, counts as success and OcrLoadTree is not
    // called. Settings saved with a tree can thus be read where the engine is absent.
    return name.empty() || !core_module().loaded() ? ZOV_OK : OcrLoadTree(name.c_str());
}

// This function hands back the mode itself instead of filling a pointer, so number_of does not
// fit. The table pairs this getter with set_number by hand for that reason.
Number engine_mode(const SettingKey &) { return static_cast<int32_t>(OcrGetOmniFontEngineMode()); }

template <int32_t OCore::Settings::*Size>
Number text_size(const SettingKey &)
{
    // Read straight from the kept settings, since OcrGetTextSizes answers both sizes and each row
    // stands for one.
    return core_module().settings.*Size;
}

template <int32_t OCore::Settings::*Size>
ZOVERR set_text_size(const SettingKey &, int32_t value)
{
    // One size changes and both are sent, because OcrSetTextSizes takes the pair. With capitals 30
    // and small 20 kept, setting small to 22 calls it with 30 and 22. The reference is to the
    // settings themselves, not to a copy.
    OCore::Settings &settings = core_module().settings;
    settings.*Size = value;
    return OcrSetTextSizes(settings.capitals, settings.small);
}

// ---- spelling ----

// Some languages are called otherwise in settings than elsewhere.
std::string language_key(int32_t language)
{
    // These spellings are part of the keys that saved settings carry, so they have to stay as they
    // are. They are looked up before LANGUAGE_NAMES and take its place for those three numbers.
    constexpr SettingName OTHERS[] = {{9, "Portuquese"}, {17, "Slovak"}, {19, "Sloven"}};
    constexpr int32_t FIRST_CYRILLIC = 28, LAST_CYRILLIC = 34;
    for (const SettingName &other : OTHERS)
        if (other.value == language)
            return other.name;
    const bool cyrillic = language >= FIRST_CYRILLIC && language <= LAST_CYRILLIC;
    // LANGUAGE_NAMES is indexed without a check, so only 0 to ZOV_LANGUAGES - 1 may come here.
    // Numbers 28 to 34 get " (Cyrillic)" added to their names.
    return std::string(LANGUAGE_NAMES[language]) + (cyrillic ? " (Cyrillic)" : "");
}

// "Auto", "No" and the languages' names; their numbers begin with those of the first two.
constexpr int32_t NO_LANGUAGE = -1;

// The two numbers below 0 have to be caught here, before language_key uses the rest as an index.
// EVERY_LANGUAGE must therefore lie directly below NO_LANGUAGE: set_spelling_language counts up
// from it, and a number between them would reach the array as a negative index.
std::string spelling_name(int32_t language)
{
    return language == EVERY_LANGUAGE ? "Auto" : language == NO_LANGUAGE ? "No" : language_key(language);
}

Text spelling_language(const SettingKey &)
{
    int32_t language = EVERY_LANGUAGE;
    if (OcrGetSpLang(&language) != ZOV_OK)
        return std::nullopt;
    // A number outside the known range is shown as "Auto", which also keeps it from reaching
    // LANGUAGE_NAMES as an index.
    if (language < EVERY_LANGUAGE || language >= ZOV_LANGUAGES)
        language = EVERY_LANGUAGE;
    return spelling_name(language);
}

ZOVERR set_spelling_language(const SettingKey &, const std::string &name)
{
    // The name is found by making the name of each language in turn, "Auto" and "No" first, so
    // reading and writing cannot drift apart. The first match is set; a name that fits none leaves
    // the language as it was.
    for (int32_t language = EVERY_LANGUAGE; language < ZOV_LANGUAGES; ++language)
        if (SettingsTextNameEquals(spelling_name(language).c_str(), name.c_str()))
            return OcrSetSpLang(language);
    return ZOV_UNKNOWN_KEY;
}

struct UserDictionary {
    // Creating the struct reads the dictionary. Members are initialised in the order they are
    // declared, so code has to stay last: moved up, its call would fill the two buffers and their
    // own initialisers would then empty them again.
    char file[512] = "", section[512] = "";
    ZOVERR code = OcrGetUserDictionary(file, sizeof file, section, sizeof section);
};

Text user_dictionary(const SettingKey &)
{
    const UserDictionary now;
    return now.code == ZOV_OK ? Text(now.file) : std::nullopt;
}

ZOVERR set_user_dictionary(const SettingKey &, const std::string &file)
{
    // Only the file is named here, with a null for the section. The section has a line of its own,
    // which comes after this one in the table.
    return OcrSetUserDictionary(file.c_str(), nullptr);
}

Text default_section(const SettingKey &)
{
    const UserDictionary now;
    return now.code == ZOV_OK ? Text(now.section) : std::nullopt;
}

ZOVERR set_default_section(const SettingKey &, const std::string &section)
{
    const UserDictionary now;
    // The section can only be set along with its file, so the present file is read and handed back
    // with it. With no file set there is nothing to attach the section to, and the answer is that
    // of the reading, ZOV_OK.
    return now.code == ZOV_OK && now.file[0] ? OcrSetUserDictionary(now.file, section.c_str()) : now.code;
}

Text vertical_dictionary(const SettingKey &)
{
    char file[512] = "";
    return OcrGetVerticalDictionary(file, sizeof file) == ZOV_OK ? Text(file) : std::nullopt;
}

ZOVERR set_vertical_dictionary(const SettingKey &, const std::string &file)
{
    return OcrSetVerticalDictionary(file.c_str());
}

// ---- document output ----

struct OutputRecords {
    // Creating the struct fetches the present records. As in UserDictionary, code must remain the
    // last member, because its call fills the four above it after they have been zeroed.
    OUTDOCUMENT document{};
    OUTPARAGRAPH paragraph{};
    OUTCHARACTER character{};
    OUTMARK mark{};
    ZOVERR code = OcrGetOutputParameters(&document, &paragraph, &character, &mark);
};

// Changes that wait, by key. Lines of one text are read by one thread.
thread_local std::map<std::string, std::function<void(OutputRecords &)>> waiting;

// Fetches the present records, applies the waiting changes and sets the four at once, so fields
// without a line keep their values. The map applies changes in the order of their keys, not of the
// lines; that does no harm as each key writes a place of its own.
ZOVERR store_waiting()
{
    OutputRecords records;
    if (records.code == ZOV_OK) {
        for (const auto &change : waiting)
            change.second(records);
        records.code = OcrSetOutputParameters(&records.document, &records.paragraph, &records.character, &records.mark);
    }
    // Has to come after OcrSetOutputParameters: the font names in the records point into texts
    // held by the waiting changes, and clearing frees them. The changes are dropped after a
    // failure as well, so they cannot slip into the next set.
    waiting.clear();
    return records.code;
}

// Compared with the key's name to know when to store. The row of this name must stay the last of
// the output rows; a change read after it would wait and miss the storing.
constexpr char LAST_OUTPUT_KEY[] = "Retain Under";

// Reading fetches the records anew and does not show changes that still wait. Writing only notes
// the change under its key, so a second line with the same key replaces the first. It answers
// ZOV_OK at once; a failure in storing comes out with the "Retain Under" line.
#define OUTPUT(field)                                                                                                  \
    [](const SettingKey &) -> Number {                                                                                 \
        const OutputRecords records;                                                                                   \
        return records.code == ZOV_OK ? Number(records.field) : std::nullopt;                                          \
    },                                                                                                                 \
        [](const SettingKey &key, int32_t value) {                                                                     \
            waiting[key.name] = [value](OutputRecords &records) { records.field = value; };                            \
            return key.name == LAST_OUTPUT_KEY ? store_waiting() : ZOV_OK;                                             \
        }

Text font(const SettingKey &key)
{
    const OutputRecords records;
    if (records.code != ZOV_OK)
        return std::nullopt;
    // A place without a font holds a null, which is answered as an empty text; set_font turns an
    // empty text back into a null.
    const char *name = records.character.FontNames[key.argument];
    return name ? name : "";
}

ZOVERR set_font(const SettingKey &key, const std::string &name)
{
    // The name is copied into the change, since the caller's text may be gone by the time it is
    // applied. The record then gets a pointer into that copy, which lives as long as the entry in
    // waiting.
    waiting[key.name] = [name, place = key.argument](OutputRecords &records) {
        records.character.FontNames[place] = name.empty() ? nullptr : name.c_str();
    };
    return ZOV_OK;
}

Text margins(const SettingKey &)
{
    const OutputRecords records;
    if (records.code != ZOV_OK)
        return std::nullopt;
    std::string list;
    // The comma goes before each number but the first, giving a text such as "10,20,30,40", the
    // form that set_margins reads.
    for (int32_t margin : records.document.nMargins)
        list += (list.empty() ? "" : ",") + std::to_string(margin);
    return list;
}

ZOVERR set_margins(const SettingKey &key, const std::string &list)
{
    int32_t margins[4] = {};
    char more = 0;
    // Exactly four conversions are wanted. "1,2,3" gives three, and "1,2,3,4x" gives five because
    // %c catches what follows, so both are refused. The width of 9 keeps each number within
    // int32_t: a tenth digit is not a comma and ends the reading early.
    if (std::sscanf(list.c_str(), "%9d,%9d,%9d,%9d%c", &margins[0], &margins[1], &margins[2], &margins[3], &more) != 4)
        return ZOV_UNKNOWN_KEY;
    // Capturing by value copies the whole array, so the change does not depend on this function's
    // variables when it runs later.
    waiting[key.name] = [=](OutputRecords &records) {
        std::copy(std::begin(margins), std::end(margins), records.document.nMargins);
    };
    return ZOV_OK;
}

Text text_format(const SettingKey &)
{
    char name[512] = "";
    return OcrGetTextFormat(name, sizeof name) == ZOV_OK ? Text(name) : std::nullopt;
}

// A format whose converter is not there leaves the one that is set.
ZOVERR set_text_format(const SettingKey &, const std::string &name)
{
    // The result is dropped on purpose and success answered, so a missing converter does not count
    // as a failed line.
    OcrSetTextFormat(name.c_str());
    return ZOV_OK;
}

Number output_level(const SettingKey &)
{
    uint32_t level = 0;
    // Only the lower 16 bits are answered, so a level of 0x10002 reads as 2, "Drop Fromat" in
    // OUTPUT_LEVELS.
    return OcrGetOutputLevel(&level) == ZOV_OK ? Number(level & 0xFFFF) : std::nullopt;
}

// Begins a new set of output lines.
ZOVERR set_output_level(const SettingKey &, int32_t level)
{
    // Drops changes left over from a set that never reached its last line, which would otherwise
    // be stored with this one. The rows that wait must therefore come after "Output Level" in the
    // table.
    waiting.clear();
    return OcrSetOutputLevel(static_cast<uint32_t>(level));
}

// ---- modules ----

// The keys stand for the objects of the recognition modules in their order, whatever they are called; the last one is
// page decomposition.
constexpr const char *RESIDENCY[] = {"mMTX", "mKEL", "mDOT",    "mBAR",  "mOMR", "mHNR", "mRER",   "mBRA",
                                     "mMAT", "mSEA", "mPLUS2W", "mDCMP", "mGLK", "mASN", "mPLUS3W"};

// The rows are numbered from 1, so the last of the 15 has the argument 15, equal to the size of
// the list. That is the row called "mPLUS3W"; "mDCMP" is number 12 and goes to the recognition
// modules like the others.
bool is_decomposition(const SettingKey &key) { return key.argument == int32_t(std::size(RESIDENCY)); }

Number resident(const SettingKey &key)
{
    int32_t on = decomp_module().resident;
    if (!is_decomposition(key))
        OcrGetRMResident(key.argument, &on);
    return on;
}

ZOVERR set_resident(const SettingKey &key, int32_t on)
{
    if (!is_decomposition(key))
        return OcrSetRMResident(key.argument, on);
    // Page decomposition is not reached through OcrSetRMResident, so its flag is set directly,
    // with any number but 0 counting as on.
    decomp_module().resident = on != 0;
    return ZOV_OK;
}

// The texts for engines. Plug-ins have no module: their objects live for one call.
struct EngineText {
    const char *name;
    // A function rather than an address, so the object is looked up when the setting is used and
    // not when the table is made. Null marks the plug-ins.
    OModule *(*module)();
};
// Fixes the module number at compile time, which gives engine_of the form without arguments that
// EngineText asks for.
template <int32_t Number>
OModule *engine()
{
    return engine_of(Number);
}
// Does the same for modules reached by a function that answers a reference: it calls the function
// and takes the address.
template <auto &Module>
OModule *object()
{
    return &Module();
}
// The rows of this part carry their position here as argument, counted from 0, and
// with_engine_text uses it as the index. New entries need no number of their own, as add_modules
// counts them.
constexpr EngineText ENGINE_TEXTS[] = {{"KELSpecParams", object<core_module>},
                                       {"DecompSpecParams", object<decomp_module>},
                                       {"DotSpecParams", object<dot_module>},
                                       {"BarSpecParams", engine<RM_BAR>},
                                       {"OmrSpecParams", engine<RM_OMR>},
                                       {"HnrSpecParams", engine<RM_HNR>},
                                       {"RerSpecParams", engine<RM_RER>},
                                       {"BrailSpecParams", engine<RM_BRA>},
                                       {"MatSpecParams", engine<RM_MAT>},
                                       {"SeaSpecParams", engine<RM_SEA>},
                                       {"MtxSpecParams", object<page_module>},
                                       {"SplSpecParams", object<spell_module>},
                                       {"PiiSpecParams", nullptr},
                                       {"PirSpecParams", nullptr},
                                       {"AtmSpecParams", object<output_module>},
                                       {"PlusSpecParams", object<voter_module>},
                                       {"GlimRokSpecParams", object<third_module>},
                                       {"AsianSpecParams", engine<RM_ASN>}};

// Answers null for the two plug-in rows. The callers turn that into a missing text on reading and
// ZOV_UNKNOWN_KEY on writing.
OModule *with_engine_text(const SettingKey &key)
{
    const EngineText &text = ENGINE_TEXTS[key.argument];
    return text.module ? text.module() : nullptr;
}

Text engine_text(const SettingKey &key)
{
    const OModule *module = with_engine_text(key);
    return module ? Text(module->spec_params()) : std::nullopt;
}

ZOVERR set_engine_text(const SettingKey &key, const std::string &text)
{
    OModule *module = with_engine_text(key);
    if (!module)
        return ZOV_UNKNOWN_KEY;
    // An empty text is taken as nothing to say and the module keeps the parameters it has.
    // Otherwise the length is passed along and does not count a closing zero.
    return text.empty() ? ZOV_OK : module->SetSpecParams(text.data(), static_cast<int32_t>(text.size()));
}

// ---- the table ----

SettingKey text_key(const char *name, Text (*get)(const SettingKey &),
                    ZOVERR (*set)(const SettingKey &, const std::string &), bool quoted = true)
{
    // A row for a text has no names of values and null in both number columns; the two text
    // functions stand in their place. The part and the argument are filled in later, by Table::add
    // and with().
    return {name, {}, nullptr, nullptr, get, set, quoted};
}

#define MORE_CHARACTERS(Get, Set) more_characters<Get>, set_more_characters<Set>
#define SYMBOL(Get, Set) symbol<Get>, set_symbol<Set>
// Gives the getter and setter for one field of OCore::Settings, chosen by a pointer to member, so
// both sizes share the same two functions.
#define TEXT_SIZE(field) text_size<&OCore::Settings::field>, set_text_size<&OCore::Settings::field>

class Table {
public:
    // The order in which rows are added is the order of the final table. It matters where one line
    // depends on an earlier one, as in the output rows.
    std::vector<SettingKey> keys;

    void add(SettingPart part, std::initializer_list<SettingKey> rows)
    {
        for (const SettingKey &row : rows)
            add(part, row);
    }
    void add(SettingPart part, SettingKey row)
    {
        // The part is written here, so rows in the lists above leave it out and a row cannot
        // disagree with the group it is added to.
        row.part = part;
        keys.push_back(std::move(row));
    }
};

void add_general(Table &table)
{
    // A row with YES_NO or another list has names for its values; an empty {} means a plain
    // number. Rows made by text_key hold a text.
    table.add(SettingPart::CHARACTERS,
              {{"Enabled Characters", FILTERS, BEHIND(uint32_t, ChrGetEnachrs, ChrSetEnachrs)},
               text_key("Languages Plus", MORE_CHARACTERS(ChrGetLanguagesplus, ChrSetLanguagesplus)),
               text_key("Numbers Plus", MORE_CHARACTERS(ChrGetEnabledplus, ChrSetEnabledplus)),
               {"Tradeoff", TRADEOFFS, BEHIND(uint32_t, OcrGetMethod, OcrSetMethod)},
               text_key("Code Page", code_page, set_code_page),
               text_key("Rejection Symbol", SYMBOL(ChrGetRejected, ChrSetRejected)),
               text_key("Missing Symbol", SYMBOL(ChrGetMissing, ChrSetMissing))});
    table.add(SettingPart::LAYOUT,
              {{"Decomp Method", DECOMPOSITIONS, BEHIND(uint32_t, OcrGetDecompMethod, OcrSetDecompMethod)},
               {"NongriddedParse", TABLE_SEARCHES,
                BEHIND(uint32_t, OcrGetNongriddedTableParse, OcrSetNongriddedTableParse)}});
    table.add(SettingPart::DECOMPOSITION,
              {{"Force Single Column", YES_NO, BEHIND(uint32_t, OcrGetForceSingleColumn, OcrSetForceSingleColumn)}});
    table.add(SettingPart::CORE, {{"Faxed Original", YES_NO, BEHIND(uint32_t, OcrGetFaxed, OcrSetFaxed)},
                                  {"Sure Text", YES_NO, BEHIND(uint32_t, OcrGetSureText, OcrSetSureText)},
                                  {"Text Size A", {}, TEXT_SIZE(capitals)},
                                  {"Text Size a", {}, TEXT_SIZE(small)},
                                  {"Proportional", {}, BEHIND(int32_t, OcrGetProporcText, OcrSetProporcText)},
                                  text_key("User Tree", user_tree, set_user_tree)});
    table.add(SettingPart::ENGINES,
              {{"Default OCR Type", METHODS, BEHIND(int32_t, OcrGetDefaultOcr, OcrSetDefaultOcr)},
               {"Engine Selection", {}, engine_mode, set_number<uint32_t, OcrSetOmniFontEngineMode>},
               {"Time Out", {}, BEHIND(int32_t, OcrGetRMTimeOut, OcrSetRMTimeOut)}});
}

void add_zone_engines(Table &table)
{
    table.add(SettingPart::HANDPRINT, {{"Icr Box Height", {}, KEPT(handprint.box.height)},
                                       {"Icr Box width", {}, KEPT(handprint.box.width)},
                                       {"Icr Box Space", {}, KEPT(handprint.box.space)},
                                       {"Icr Spaces", YES_NO, KEPT(handprint.spaces)},
                                       {"Icr Method", HANDPRINT_METHODS, KEPT(handprint.method)},
                                       {"Icr Database", DATABASES, KEPT(handprint.database)}});
    // Two words are shared by several rows. Flags has one bit each for noise and slope; mode has
    // three groups of two bits, at 0, 2 and 4. "Equidistant" (2), "No Context" (1) and "One Line"
    // (1) make 2 + 4 + 16 = 22. A new row must take bits that none of these use.
    table.add(SettingPart::HANDPRINT2, {{"Noise Reduction", YES_NO, KEPT_BITS(handprint2.record.flags, 0, 1)},
                                        {"Line Slope Correction", YES_NO, KEPT_BITS(handprint2.record.flags, 1, 1)},
                                        {"Character Spaces", CHARACTER_SPACES, KEPT_BITS(handprint2.record.mode, 0, 3)},
                                        {"Line Context", CONTEXTS, KEPT_BITS(handprint2.record.mode, 2, 3)},
                                        {"Line Numbers", LINE_NUMBERS, KEPT_BITS(handprint2.record.mode, 4, 3)},
                                        {"Load Param File", YES_NO, KEPT(handprint2.record.loadParameterFile)},
                                        {"Line Space", {}, KEPT(handprint2.record.lineSpace)},
                                        {"Base Line", {}, KEPT(handprint2.record.baseline)},
                                        {"Space Minimum", {}, KEPT(handprint2.record.spaceMinimum)},
                                        {"Space Maximum", {}, KEPT(handprint2.record.spaceMaximum)},
                                        {"Zone Slope", {}, KEPT(handprint2.record.zoneSlope)},
                                        {"Accuracy", ACCURACIES, KEPT(handprint2.accuracy)},
                                        {"Confidence", {}, KEPT(handprint2.confidence)},
                                        {"Space R", YES_NO, KEPT(handprint2.spaces)}});
    const char *name = nullptr;
    // The loop needs no count: it ends at the null name that closes the list, or when the type is
    // refused. The counter goes into the row as its argument and so becomes the index into
    // barcodes.
    for (int32_t type = 0; OcrBarGetTypeName(type, &name) == ZOV_OK && name; ++type) {
        std::string single = name; // one of the types is called with two blanks elsewhere
        // One blank of the first pair is removed, turning "EAN/UPC  with" into "EAN/UPC with". The
        // key differs from what OcrBarGetTypeName answers in that one case.
        if (size_t blanks = single.find("  "); blanks != std::string::npos)
            single.erase(blanks, 1);
        table.add(SettingPart::BARCODES, SettingKey{single, YES_NO, barcode, set_barcode}.with(type));
    }
    table.add(SettingPart::MARKS, {{"Omr Fill", YES_NO, KEPT(markFill)},
                                   {"Omr Frame", FRAMES, KEPT(markFrame)},
                                   {"Omr Sensity", SENSITIVITIES, KEPT(markSensitivity)}});
    table.add(SettingPart::ASIAN, {{"AsnLanguage", ASIAN_NAMES, KEPT(asian.language)},
                                   {"AsnOutput Format", ASIAN_FORMATS, KEPT(asian.format)},
                                   {"AsnFull Character Set", YES_NO, KEPT(asian.fullCharacterSet)},
                                   {"AsnDetailed Output in XML", YES_NO, KEPT(asian.detailedXml)},
                                   {"AsnVertPunc", YES_NO, KEPT(asian.verticalPunctuation)}});
}

void add_output(Table &table)
{
    // The order carries meaning. "Output Level" drops old changes, the rows after it wait, and
    // "Retain Under" stores them together, so a new row belongs between those two. Spellings such
    // as "Alingment" are the keys themselves, and correcting one would make a different key.
    table.add(SettingPart::OUTPUT, {text_key("Text Format", text_format, set_text_format),
                                    {"Output Level", OUTPUT_LEVELS, output_level, set_output_level},
                                    {"Paper Size def", SOURCES, OUTPUT(document.PaperSize)},
                                    {"Paper Size", PAPERS, OUTPUT(document.nPaperSize)},
                                    {"Orientation", ORIENTATIONS, OUTPUT(document.nOrientation)},
                                    {"Output Language def", SOURCES, OUTPUT(document.Language)},
                                    {"Output Language", OUTPUT_LANGUAGES, OUTPUT(document.nLanguage)},
                                    {"Retain Graphics", GRAPHICS, OUTPUT(document.RetainGraphics)},
                                    {"Text in Boxes", YES_NO, OUTPUT(document.TextInBoxes)},
                                    {"Page Margins def", SOURCES, OUTPUT(document.Margins)},
                                    text_key("Page Margins", margins, set_margins, false),
                                    {"Retain Page Breaks", YES_NO, OUTPUT(document.RetainpageBreaks)},
                                    {"Table Method", TABLE_METHODS, OUTPUT(document.TableMethod)},
                                    {"Space Before def", SOURCES, OUTPUT(paragraph.SpaceBefore)},
                                    {"Space Before", {}, OUTPUT(paragraph.nSpaceBefore)},
                                    {"First Line Indent def", SOURCES, OUTPUT(paragraph.ParagraphIndent)},
                                    {"First Line Indent", {}, OUTPUT(paragraph.nFirstLineIndent)},
                                    {"Line Spacing def", SOURCES, OUTPUT(paragraph.LineSpacing)},
                                    {"Line Spacing", LINE_SPACINGS, OUTPUT(paragraph.nLineSpacing)},
                                    {"Alingment def", SOURCES, OUTPUT(paragraph.Alignment)},
                                    {"Alingment", ALIGNMENTS, OUTPUT(paragraph.nAlignment)},
                                    {"Fontname def", SOURCES, OUTPUT(character.OutPutFont)},
                                    text_key("Font0", font, set_font).with(0),
                                    text_key("Font1", font, set_font).with(1),
                                    text_key("Font2", font, set_font).with(2),
                                    text_key("Font3", font, set_font).with(3),
                                    text_key("Font4", font, set_font).with(4),
                                    {"Character Size", {}, OUTPUT(character.nCharacterSize)},
                                    {"Retain Bold", YES_NO, OUTPUT(character.RetainBold)},
                                    {"Retain Italic", YES_NO, OUTPUT(character.RetainItalic)},
                                    {"Retain Under", YES_NO, OUTPUT(character.RetainUnderline)}});
}

void add_spelling(Table &table)
{
    // "User Dictionary" has to come before "Default Section": the first sets the file without a
    // section, and the second attaches a section to the file that is then set. In the other order
    // the section would be given to the old file.
    table.add(SettingPart::SPELLING, {text_key("Spelling Language", spelling_language, set_spelling_language, false),
                                      {"Spell Checking", YES_NO, BEHIND(uint32_t, OcrGetSpell, OcrSetSpell)},
                                      {"Correction", YES_NO, BEHIND(uint32_t, OcrGetCorrection, OcrSetCorrection)},
                                      {"Suspection Level", {}, BEHIND(uint32_t, OcrGetSuspect, OcrSetSuspect)},
                                      text_key("User Dictionary", user_dictionary, set_user_dictionary),
                                      text_key("Default Section", default_section, set_default_section),
                                      text_key("Vertical Dictionary", vertical_dictionary, set_vertical_dictionary)});
}

void add_modules(Table &table)
{
    // Raised before use, so the modules are numbered from 1, as is_decomposition expects. The
    // engine texts below start again at 0 because their number is an index.
    int32_t number = 0;
    for (const char *name : RESIDENCY)
        table.add(SettingPart::RESIDENCY, SettingKey{name, YES_NO, resident, set_resident}.with(++number));
    number = 0;
    for (const EngineText &text : ENGINE_TEXTS)
        table.add(SettingPart::ENGINE_TEXTS, text_key(text.name, engine_text, set_engine_text).with(number++));
}

} // namespace

const std::vector<SettingKey> &setting_keys()
{
    // Built on the first call and never changed or freed. Pointers to rows and to their names
    // therefore stay good until the program ends, which engine_text_of and setting_names depend
    // on.
    static const std::vector<SettingKey> &keys = *new std::vector<SettingKey>([] {
        Table table;
        add_general(table);
        // One row for each language, with its number as argument. Building the key with
        // language_key gives these rows the same names that the spelling language uses.
        for (int32_t language = 0; language < ZOV_LANGUAGES; ++language)
            table.add(SettingPart::LANGUAGES,
                      SettingKey{language_key(language), YES_NO, enabled_language, set_language}.with(language));
        add_zone_engines(table);
        add_output(table);
        add_spelling(table);
        add_modules(table);
        return table.keys;
    }());
    return keys;
}

const SettingKey *engine_text_of(const OModule &module)
{
    // Compares the address of the object, not its name, and answers the first row that fits. The
    // plug-in rows give null and can never match a real module; a module without a row answers
    // null.
    for (const SettingKey &key : setting_keys())
        if (key.part == SettingPart::ENGINE_TEXTS && with_engine_text(key) == &module)
            return &key;
    return nullptr;
}

const std::vector<SettingName> &setting_names()
{
    static const std::vector<SettingName> &names = *new std::vector<SettingName>([] {
        std::vector<SettingName> list;
        // The number of a name is its position in the table, starting at 0, so adding or moving a
        // row shifts the numbers after it. The names are not copied: they point into the rows,
        // which are never changed.
        for (const SettingKey &key : setting_keys())
            list.push_back({static_cast<int32_t>(list.size()), key.name.c_str()});
        return list;
    }());
    return names;
}
