#include "Spell/user_words.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <optional>

#include "CHR/characters.h"
#include "Ground/byte_order.h"
#include "Ground/whole_file.h"
#include "Ground/wide_text.h"
#include "Platform/ascii.h"
#include "Spell/code_set.h"
#include "utf8.h"

namespace spell {
namespace {

constexpr std::string_view HEADER = "Hollbeck internal user dictionary \n\r",
                           CONTEXT_HEADER = "Morvandel internal user dictionary\n\r", SECTION_END = "\r\n\t\t",
                           UTF8_MARK = "\xEF\xBB\xBF", LANGUAGE_LINE = "#LID";
constexpr size_t LONGEST_LISTED = 63, LONGEST_NAME = 4069, LOOK_AT = 36;
constexpr char16_t CODES_END = 0x0A0D, SECTION_END_2 = 0x0909, BYTE_ORDER_MARK = 0xFEFF, SWAPPED_MARK = 0xFFFE;

char16_t unit(std::string_view bytes, size_t place)
{
    return char16_t(uint8_t(bytes[place]) | uint8_t(bytes[place + 1]) << 8);
}

// ---- which kind of file ----

bool are_codes(std::string_view start)
{
    for (size_t i = 0; i + 1 < start.size(); i += 2)
        if (unit(start, i) != CODES_END && chr::characters().exact(unit(start, i)) >= CHR_COUNT)
            return false;
    return true;
}

bool is_utf16(std::string_view start)
{
    for (size_t i = 0; i + 1 < start.size() && unit(start, i); i += 2) {
        char16_t letter = unit(start, i);
        bool isMark = i == 0 && (letter == BYTE_ORDER_MARK || letter == SWAPPED_MARK);
        if (!isMark && letter != u'\r' && letter != u'\n' && ChrConvUnicode2Index(letter) < 0)
            return false;
    }
    return true;
}

bool is_text(std::string_view start)
{
    for (size_t i = 0; i < start.size(); ++i)
        if (uint8_t(start[i]) < ' ' && start[i] != '\r' && start[i] != '\n')
            return i + 1 < start.size() && !start[i + 1];
    return true;
}

std::optional<WordFile> kind_of(std::string_view bytes)
{
    std::string_view start = bytes.substr(0, LOOK_AT);
    if (start == CONTEXT_HEADER || start.starts_with(HEADER.substr(0, HEADER.size() - 1)))
        return WordFile::SECTIONS;
    if (are_codes(start))
        return WordFile::CODES;
    if (is_utf16(start))
        return WordFile::UTF16;
    if (is_text(start))
        return WordFile::BYTES;
    return std::nullopt;
}

// ---- sections ----

class SectionReader {
public:
    explicit SectionReader(std::string_view bytes) : bytes_(bytes) {}

    // False for a section that is not whole; what there is of it is added.
    bool read(UserWords &words)
    {
        size_t end = bytes_.find("\r\n");
        if (end == bytes_.npos || end > LONGEST_NAME)
            return false;
        Section &section = words.add_section(std::string(bytes_.substr(0, end)));
        bytes_.remove_prefix(end + 2);
        std::deque<Entry> entries;
        bool whole = number(section.attributes) && read_entries(entries);
        section.fill(std::move(entries));
        return whole;
    }

private:
    bool number(uint32_t &value)
    {
        if (bytes_.size() < sizeof value)
            return false;
        value = low32(reinterpret_cast<const uint8_t *>(bytes_.data()));
        bytes_.remove_prefix(sizeof value);
        return true;
    }

    // False at the end of the section or of the file.
    bool text(std::u16string &text)
    {
        text.clear();
        for (; bytes_.size() >= 2; bytes_.remove_prefix(2)) {
            char16_t letter = unit(bytes_, 0);
            if (bytes_.starts_with(SECTION_END)) {
                bytes_.remove_prefix(SECTION_END.size());
                atEnd_ = true;
                return false;
            }
            if (!letter) {
                bytes_.remove_prefix(2);
                return true;
            }
            text += letter;
        }
        return false;
    }

    bool read_entries(std::deque<Entry> &entries)
    {
        atEnd_ = false;
        for (Entry entry; text(entry.word) && number(entry.attributes) && text(entry.replacement); entry = {}) {
            if (!entry.fits())
                return false;
            if (!entry.word.empty())
                entries.push_back(std::move(entry));
        }
        return atEnd_;
    }

    std::string_view bytes_;
    bool atEnd_ = false;
};

// ---- lists ----

void fill_default(UserWords &words, std::deque<Entry> list)
{
    std::erase_if(list, [](const Entry &entry) { return entry.word.empty() || !entry.fits(); });
    if (!list.empty())
        words.add_section(DEFAULT_SECTION).fill(std::move(list));
}

// Long lines go on as the next word.
ZOVERR read_units(std::string_view bytes, UserWords &words)
{
    std::deque<Entry> list(1);
    ZOVERR result = ZOV_OK;
    for (size_t i = 0; i + 1 < bytes.size() && !result; i += 2) {
        char16_t letter = unit(bytes, i);
        bool codes = words.kind == WordFile::CODES;
        if (!codes && (letter == BYTE_ORDER_MARK || letter == SWAPPED_MARK))
            continue;
        if (codes ? letter == CODES_END : letter == u'\r' || letter == u'\n') {
            list.emplace_back();
            continue;
        }
        if (codes && ChrConv2Unicode(letter, &letter))
            result = ZOV_SPELL_CHARACTER;
        if (list.back().word.size() == LONGEST_LISTED)
            list.emplace_back();
        if (!result)
            list.back().word += letter;
    }
    if (result)
        list.pop_back();
    fill_default(words, std::move(list));
    return result;
}

// False when the text is not valid.
bool from_utf8(std::string_view text, std::u16string &letters)
{
    constexpr char32_t REPLACEMENT = 0xFFFD;
    while (!text.empty()) {
        const size_t before = text.size();
        const char32_t letter = take_character(text);
        if (letter == REPLACEMENT && before - text.size() == 1) // it stands for a byte
            return false;
        utf16_units(letter, [&](char16_t unit) { letters += unit; });
    }
    return true;
}

// The Windows set for the first language of a locale: languages in any script that have none of their own go by that of
// English. A context of its own keeps pages that are read meanwhile as they are.
std::string set_of_locale(std::string_view number)
{
    uint32_t locale = 0;
    number.remove_prefix(std::min(number.find_first_not_of(' '), number.size()));
    std::from_chars(number.data(), number.data() + number.size(), locale);
    int32_t language = 0;
    while (language < ZOV_LANGUAGES && chr::characters().languages[size_t(language)].lcid != locale)
        ++language;
    if (language == ZOV_LANGUAGES)
        throw ZOV_SPELL_CHARACTER;
    LANG_ENA languages = {};
    languages[language] = 1;
    std::unique_ptr<tagCHRCONTEXT, decltype(&HChrFree)> context(HChrCloneDefault(), HChrFree);
    char name[sizeof CODEPAGEINFO::name] = "Windows Ansi";
    uint32_t none;
    HChrSetExport(context.get(), name);
    if (HChrSetLanguages(context.get(), languages) ||
        HChrRecommend8bitCodePage(context.get(), CODEPAGE_WINDOWS, sizeof name, name, &none))
        throw ZOV_SPELL_CHARACTER;
    return name;
}

bool is_ascii(std::string_view text)
{
    return std::none_of(text.begin(), text.end(), [](char byte) { return uint8_t(byte) >= 0x80; });
}

std::vector<std::string_view> lines_of(std::string_view text)
{
    std::vector<std::string_view> lines;
    while (!text.empty()) {
        auto endsLine = [](char byte) { return byte == '\r' || byte == '\n'; };
        size_t end = size_t(std::find_if(text.begin(), text.end(), endsLine) - text.begin());
        if (end)
            lines.push_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return lines;
}

ZOVERR read_text(std::string_view text, const std::string &codeSet, UserWords &words)
{
    std::u16string letters;
    bool hasMark = text.starts_with(UTF8_MARK);
    text.remove_prefix(hasMark ? UTF8_MARK.size() : 0);
    std::vector<std::string_view> lines = lines_of(text);
    words.codeSet = codeSet;
    if (!lines.empty() && lines[0].starts_with(LANGUAGE_LINE)) {
        words.codeSet = set_of_locale(lines[0].substr(LANGUAGE_LINE.size()));
        words.languageLine = std::string(lines[0]) + "\r\n";
        lines.erase(lines.begin());
    } else if (hasMark || (codeSet.empty() && !is_ascii(text) && from_utf8(text, letters))) {
        words.kind = WordFile::UTF8;
    }
    CodeSet set(words.codeSet.empty() ? DEFAULT_CODE_SET : words.codeSet);
    std::deque<Entry> list;
    ZOVERR result = ZOV_OK;
    for (std::string_view line : lines) {
        std::u16string &word = list.emplace_back().word;
        if (!(words.kind == WordFile::UTF8 ? from_utf8(line, word) : set.decode(line, word))) {
            list.pop_back();
            result = ZOV_SPELL_CHARACTER;
            break;
        }
        word.resize(std::min(word.size(), LONGEST_LISTED));
    }
    fill_default(words, std::move(list));
    return result;
}

// ---- writing ----

void put_number(std::string &bytes, uint32_t value)
{
    uint8_t four[4];
    put_low32(four, value);
    bytes.append(reinterpret_cast<char *>(four), sizeof four);
}

void put_units(std::string &bytes, std::u16string_view text)
{
    for (char16_t letter : text)
        (bytes += char(letter)) += char(letter >> 8);
}

std::string as_sections(const UserWords &words, std::string_view header)
{
    std::string bytes(header);
    for (const auto &section : words.sections) {
        (bytes += section->name) += "\r\n";
        put_number(bytes, section->attributes);
        for (size_t i = 0; i < section->size(); ++i) {
            const Entry &entry = (*section)[i];
            put_units(bytes, {entry.word.c_str(), entry.word.size() + 1});
            put_number(bytes, entry.attributes);
            put_units(bytes, {entry.replacement.c_str(), entry.replacement.size() + 1});
        }
        bytes += SECTION_END;
    }
    return bytes;
}

// Words that the code set cannot hold are left out.
std::string as_list(const Section &section, WordFile kind, const std::string &codeSet)
{
    std::optional<CodeSet> set;
    if (kind == WordFile::BYTES)
        set.emplace(codeSet);
    std::string bytes;
    for (size_t i = 0; i < section.size(); ++i) {
        const std::u16string &word = section[i].word;
        std::string line;
        if (kind == WordFile::UTF16)
            put_units(bytes, word + u"\r\n");
        else if (kind == WordFile::UTF8)
            bytes += to_utf8(word) + "\r\n";
        else if (set->encode(word, line))
            bytes += line + "\r\n";
    }
    return bytes;
}

} // namespace

size_t UserWords::find(std::string_view name) const
{
    size_t place = 0;
    while (place < sections.size() && sections[place]->name != name)
        ++place;
    return place;
}

Section &UserWords::add_section(std::string name)
{
    return *sections.emplace_back(std::make_unique<Section>(std::move(name)));
}

ZOVERR read_user_words(const std::string &file, const std::string &codeSet, UserWords &words)
{
    std::string bytes;
    if (ZOVERR result = read_whole_file(file, bytes))
        return result;
    words = {};
    if (bytes.empty())
        return ZOV_OK;
    std::optional<WordFile> kind = kind_of(bytes);
    if (!kind)
        return ZOV_SPELL_CHARACTER;
    words.kind = *kind;
    if (words.kind == WordFile::BYTES)
        return read_text(bytes, codeSet, words);
    if (words.kind != WordFile::SECTIONS)
        return read_units(bytes, words);
    std::string_view header = std::string_view(bytes).substr(0, HEADER.size());
    if (header != HEADER && header != CONTEXT_HEADER)
        return ZOV_SPELL_CHARACTER;
    SectionReader reader(std::string_view(bytes).substr(HEADER.size()));
    while (reader.read(words)) {}
    return ZOV_OK;
}

ZOVERR save_user_words(const UserWords &words, const std::string &file, SaveAs format, const std::string &codeSet)
{
    if (format == SaveAs::CONTEXTS)
        return write_whole_file(file, as_sections(words, CONTEXT_HEADER));
    WordFile kind = format == SaveAs::SECTIONS ? WordFile::SECTIONS
                    : format == SaveAs::BYTES  ? WordFile::BYTES
                    : format == SaveAs::UTF16  ? WordFile::UTF16
                                               : words.kind;
    if (kind == WordFile::SECTIONS || kind == WordFile::CODES)
        return write_whole_file(file, as_sections(words, HEADER));
    if (words.sections.size() > 1)
        return ZOV_SPELL_CHARACTER;
    const bool asLoaded = format == SaveAs::AS_LOADED, tellsSet = asLoaded && !words.languageLine.empty();
    std::string set = tellsSet || (asLoaded && codeSet.empty()) ? words.codeSet : codeSet;
    if (set.empty())
        set = DEFAULT_CODE_SET;
    if (kind == WordFile::BYTES && ascii::same(set, "Unicode"))
        kind = WordFile::UTF16;
    const std::string list = words.sections.empty() ? "" : as_list(*words.sections[0], kind, set);
    return write_whole_file(file, (tellsSet ? words.languageLine : "") + list);
}

} // namespace spell
