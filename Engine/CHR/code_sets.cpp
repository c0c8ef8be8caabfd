// The list of code sets, and sets made ready for conversion.
#include "CHR/code_sets.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <string>

#include "CHR/set_file.h"
#include "Ground/text.h"
#include "Ground/whole_file.h"
#include "Platform/ascii.h"
#include "Platform/files.h"
#include "Platform/library.h"
#include "Platform/locks.h"

namespace chr {
namespace {

// A row's position is the number of its set: Code Page 437 is 0 and Windows ANSI is 2. Those
// numbers are compared with the CODESET constants and select the column in value_in, so rows must
// not be moved or inserted without changing these as well.
constexpr struct {
    const char *name, *description;
    uint32_t kind, fontCharset;
    const char *tag;
    uint32_t codePage;
} BUILT_IN[] = {
    {"Code Page 437", "DOS Latin US    ", CODEPAGE_DOS, 255, "", 437},
    {"Roman 8", "For HP printers ", CODEPAGE_OTHER, 255, "", 0},
    {"Windows ANSI", "Code Page 1252  ", CODEPAGE_WINDOWS, 0, "", 1252},
    {"Greek-ELOT", "DOS Greek       ", CODEPAGE_DOS, 255, "", 0},
    {"Greek-MEMOTEK", "DOS Greek       ", CODEPAGE_DOS, 255, "", 0},
    {"Windows Greek", "Code Page 1253  ", CODEPAGE_WINDOWS, 161, "Greek", 1253},
    {"Windows Eastern", "Code Page 1250  ", CODEPAGE_WINDOWS, 238, "CE", 1250},
    {"Windows Turkish", "Code Page 1254  ", CODEPAGE_WINDOWS, 162, "Tur", 1254},
    {"Windows Baltic", "Code Page 1257  ", CODEPAGE_WINDOWS, 186, "Baltic", 1257},
    {"Windows Cyrillic", "Code Page 1251  ", CODEPAGE_WINDOWS, 204, "Cyr", 1251},
    {"Inso Latin 2", "Special CodePage", CODEPAGE_SPECIAL, 255, "", 0},
    {"Inso Greek 7", "Special CodePage", CODEPAGE_SPECIAL, 255, "", 0},
    {"Inso Cyrillic 5", "Special CodePage", CODEPAGE_SPECIAL, 255, "", 0},
    {"Bit7 for RTF", "Special CodePage", CODEPAGE_SPECIAL, 255, "", 0},
    {"Macintosh", "MAC Western     ", CODEPAGE_MAC, 0, "", 0},
    {"Mac INSO Latin 2", "MAC CE          ", CODEPAGE_MAC, 238, "", 0},
    {"Mac Central EU", "PT 202          ", CODEPAGE_MAC, 238, "", 0},
    {"Mac Primus CEu", "MAC CE          ", CODEPAGE_MAC, 238, "", 0},
    {"Unicode", "multilingual    ", CODEPAGE_MULTILINGUAL, 255, "", 0},
    {"WordPerfect", "multilingual    ", CODEPAGE_MULTILINGUAL, 255, "", 0},
    {"Hyper", "Special CodePage", CODEPAGE_SPECIAL, 255, "", 0},
    {"Vorel-Tarvik", "Special CodePage", CODEPAGE_SPECIAL, 255, "", 0},
};
// Catches a row added or removed, but not two rows exchanged.
static_assert(std::size(BUILT_IN) == CODESET_BUILT_IN);

// Each string is indexed by byte minus 0x80, so it must hold 128 characters, with '?' where the
// page has none.
constexpr struct {
    uint32_t number;
    const char16_t *upperHalf;
} CODE_PAGES[] = {
#include "CHR/code_pages.inc"
};

// Hosts see Windows sets first, special ones never.
void find_order(CodeSetList &list)
{
    // The outer loop gives the kinds their rank, the inner one keeps sets of a kind in order of
    // number. Among the built-in sets Windows ANSI, number 2, comes to place 0, and Code Page 437,
    // number 0, to place 6 behind the six Windows sets.
    for (uint32_t kind : {CODEPAGE_WINDOWS, CODEPAGE_DOS, CODEPAGE_MAC, CODEPAGE_MULTILINGUAL, CODEPAGE_OTHER})
        for (uint32_t number = 0; number < list.sets.size(); ++number)
            if (list.sets[number].kind == kind) {
                // The two directions are kept together: order leads from place to number, the
                // set's own field from number to place. It must be read before the push, while the
                // size is still the new place.
                list.sets[number].order = int32_t(list.order.size());
                list.order.push_back(number);
            }
}

std::shared_ptr<CodeSetList> built_in_sets()
{
    auto list = std::make_shared<CodeSetList>();
    for (const auto &set : BUILT_IN) {
        CODEPAGEINFO &info = list->sets.emplace_back();
        copy_text(info.name, sizeof info.name, set.name);
        copy_text(info.description, sizeof info.description, set.description);
        copy_text(info.charsetTag, sizeof info.charsetTag, set.tag);
        info.kind = set.kind;
        info.fontCharset = set.fontCharset;
        info.codePage = set.codePage;
        // Stays -1 for the kinds that find_order leaves out.
        info.order = -1;
    }
    return list;
}

// The current list, replaced as a whole and never changed once published. Whoever took it from
// code_sets keeps a consistent old list after a reload, and the descriptors in it stay valid as
// long as that pointer is held.
struct Known {
    platform::Mutex mutex;
    std::shared_ptr<const CodeSetList> list;

    Known() { reset(); }
    void reset()
    {
        auto sets = built_in_sets();
        find_order(*sets);
        list = sets;
    }
};

Known &known()
{
    // Allocated and never destroyed, so that calls made while the process ends still find the
    // mutex and the list.
    static Known &sets = *new Known;
    return sets;
}

// Adds only the descriptors to the list. The codes are dropped here and read again by read_codes
// when a set is really wanted.
void read_definitions(const char *file, const std::string &text, CodeSetList &list)
{
    SetFileReader reader(text);
    SetDefinition definition;
    while (SetFileReader::Found found = reader.next(definition)) {
        // A definition that is not valid is passed over, and the ones behind it in the file still
        // count.
        if (found != SetFileReader::Valid)
            continue;
        // The file name must be kept with the descriptor, since read_codes opens the file again by
        // it.
        copy_text(definition.info.file, sizeof definition.info.file, file);
        definition.info.order = -1;
        list.sets.push_back(definition.info);
    }
}

ZOVERR read_codes(const CODEPAGEINFO &info, EXPORTSET &set)
{
    std::string text;
    SetDefinition definition;
    // The file may have changed since it was listed, so the offset is compared with the present
    // length and the definition is checked once more. A nonzero answer from read_whole_file means
    // failure.
    if (read_whole_file(platform::home_folder() + info.file, text) || size_t(info.offset) > text.size() ||
        SetFileReader(text, size_t(info.offset)).next(definition) != SetFileReader::Valid)
        return ZOV_CHR_SET_FILE;
    // Copied only after the checks, so a failed read leaves the codes of the set as they were.
    std::copy(definition.codes.begin(), definition.codes.end(), set.codes);
    return ZOV_OK;
}

// A byte stands for the first character that has it, but an ASCII byte always for its own.
void find_characters(EXPORTSET &set)
{
    // CHR_COUNT marks a byte without a character. Sets of two bytes keep it everywhere, as
    // character_of looks their values up in the table instead.
    std::fill(std::begin(set.characters), std::end(set.characters), uint16_t(CHR_COUNT));
    if (set.width != 1)
        return;
    // Runs backwards so that the lowest place is written last and wins. If places 10 and 40 both
    // have the value 0xB4, the byte first gets 40 and then 10. A code of 0 means that the set
    // lacks the character.
    for (int i = CHR_COUNT - 1; i >= 0; --i)
        if (set.codes[i])
            set.characters[uint8_t(set.codes[i])] = uint16_t(i);
    // Corrects the first loop where an earlier place shares an ASCII byte. The character takes its
    // byte back only if the set really gives it that value.
    for (char16_t ascii = ' '; ascii <= '~'; ++ascii) {
        uint16_t index = index_of_unicode(ascii);
        if (set.codes[index] == ascii)
            set.characters[ascii] = index;
    }
}

// The letter without its accent. Those of i and j have a dot.
uint16_t plain_letter(const CHRINFO &row)
{
    // A code has the accent in its high byte and the base letter in its low byte. For i that gives
    // 0x2A69, '*' being 0x2A; a plain i without the dot would be another code.
    uint8_t accent = row.base == 'i' || row.base == 'j' ? '*' : uint8_t(NO_ACCENT);
    return characters().byCode[uint16_t(accent << 8 | row.base)];
}

template <class Values>
ZOVERR value_or_stand_in(uint16_t index, uint16_t &value, Values &&valueAt)
{
    value = index < CHR_COUNT ? valueAt(index) : uint16_t(0);
    if (value)
        return ZOV_OK;
    if (index >= CHR_COUNT)
        return ZOV_CHR_UNKNOWN;
    const Characters &table = characters();
    // Tried in this order, the nearest likeness first. An entry may be CHR_COUNT when the table
    // has no such code, hence the range test in the loop.
    uint16_t candidates[] = {plain_letter(table.rows[index]),
                             missingSymbol,
                             table.byCode[0x205E],
                             table.byCode[0x2040],
                             table.byCode[0x2023],
                             table.byCode[0x2026],
                             table.byCode[0x202A]};
    for (uint16_t candidate : candidates)
        if (candidate < CHR_COUNT && (value = valueAt(candidate)))
            return ZOV_CHR_NO_EQUIVALENT;
    // Last resort: the first character in the table that the set has at all. The value stays 0
    // only for a set without characters, such as the one of no_set.
    for (uint16_t candidate = 0; candidate < CHR_COUNT && !value; ++candidate)
        value = valueAt(candidate);
    return ZOV_CHR_NO_EQUIVALENT;
}

} // namespace

std::shared_ptr<const CodeSetList> code_sets()
{
    std::lock_guard lock(known().mutex);
    return known().list;
}

// Starts again from the built-in sets, so repeated calls do not pile up duplicates. Sets from
// files are numbered from CODESET_BUILT_IN onwards, in the order in which the files are found.
ZOVERR load_code_sets()
{
    auto list = built_in_sets();
    for (const std::string &file : platform::find_files(platform::home_folder() + "*.set")) {
        std::string text;
        // A file that cannot be read is left out without failing the whole load.
        if (!read_whole_file(platform::home_folder() + file, text))
            read_definitions(file.c_str(), text, *list);
    }
    find_order(*list);
    // The files are read before the lock is taken, so other threads wait only for the exchange of
    // the pointer.
    std::lock_guard lock(known().mutex);
    known().list = list;
    return ZOV_OK;
}

void drop_loaded_sets()
{
    std::lock_guard lock(known().mutex);
    known().reset();
}

// The first match wins, so a built-in set hides one of the same name from a file. A null name
// gives NO_SET.
uint32_t find_set(const CodeSetList &list, const char *name)
{
    // Spaces at the end do not count on either side. For a text of spaces only, find_last_not_of
    // gives npos, and npos + 1 wraps to 0, which leaves an empty text.
    auto withoutEnd = [](std::string_view text) { return text.substr(0, text.find_last_not_of(' ') + 1); };
    if (name)
        for (uint32_t number = 0; number < list.sets.size(); ++number)
            if (ascii::same(withoutEnd(list.sets[number].name), withoutEnd(name)))
                return number;
    return NO_SET;
}

ExportSet no_set()
{
    static const ExportSet &empty = *new ExportSet([] {
        // Static because the set keeps a pointer to it; readers of info need no test for null.
        static const CODEPAGEINFO nameless = {};
        auto set = std::make_shared<OwnedSet>();
        set->info = &nameless;
        set->number = NO_SET;
        set->width = 1;
        find_characters(*set);
        return set;
    }());
    return empty;
}

// Fills a set that the caller provides. After an error it may be filled in part and must not be
// used.
ZOVERR make_set(uint32_t number, OwnedSet &set)
{
    constexpr uint8_t WORD_PERFECT6 = 0xF0;
    // The list is stored in the set before info is pointed into it. Without that a reload could
    // free the descriptor under a set still in use.
    set.list = code_sets();
    if (number >= set.list->sets.size())
        return ZOV_CHR_ARGUMENT;
    bool builtIn = number < CODESET_BUILT_IN;
    set.info = &set.list->sets[number];
    set.number = number;
    // Values from set files always take one byte; of the built-in sets, those from CODESET_BIT8 on
    // take two.
    set.width = builtIn && number >= CODESET_BIT8 ? 2 : 1;
    set.flavour = number == CODESET_WORDPERFECT ? WORD_PERFECT6 : 0;
    if (builtIn) {
        for (size_t i = 0; i < CHR_COUNT; ++i)
            set.codes[i] = value_in(characters().rows[i], number);
    } else if (ZOVERR result = read_codes(*set.info, set)) {
        return result;
    }
    // Must follow the codes and the width, from which the way back is worked out.
    find_characters(set);
    return ZOV_OK;
}

uint16_t character_of(const EXPORTSET &set, uint16_t value)
{
    if (set.width == 1)
        return value <= 0xFF ? set.characters[value] : uint16_t(CHR_COUNT);
    // The tables of two-byte sets are numbered from CODESET_UNICODE, which is therefore taken off
    // the set's number.
    return characters().by16[set.number - CODESET_UNICODE][value];
}

ZOVERR value_of(const EXPORTSET &set, uint16_t index, uint16_t &value)
{
    return value_or_stand_in(index, value, [&](uint16_t i) { return set.codes[i]; });
}

ZOVERR built_in_value_of(uint32_t set, uint16_t index, uint16_t &value)
{
    return value_or_stand_in(index, value, [&](uint16_t i) { return value_in(characters().rows[i], set); });
}

char16_t from_code_page(uint32_t codePage, uint8_t byte)
{
    // Only the upper half is looked up, so bytes below 0x80 give 0, as do gaps marked '?' and
    // pages that are not listed.
    for (auto [number, upperHalf] : CODE_PAGES)
        if (number == codePage && byte >= 0x80 && upperHalf[byte - 0x80] != '?')
            return upperHalf[byte - 0x80];
    return 0;
}

} // namespace chr
