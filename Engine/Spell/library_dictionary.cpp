#include "Spell/library_dictionary.h"

#include <algorithm>

#include "Ground/text.h"
#include "CHR/characters.h"
#include "CHR/names.h"

namespace spell {
namespace {

constexpr size_t MostSuggestions = 1000; // against a module that never ends
enum { SetNameSize = 80 };

// Additional word lists say their field and maker in their names.
uint32_t dictionary_id(const SPLANGREC &record)
{
    std::string_view text = record.text;
    uint32_t id = record.language & 0xFF;
    if (text.starts_with("Inso "))
        id |= 0x8000;
    if (text.starts_with("DMD "))
        id |= 0xC000;
    if (!record.additional)
        return id | 0x500;
    if (text.find("Medic") != text.npos)
        return id | 0x4A00;
    return id | (text.find("Legal") != text.npos ? 0x4E00 : 0x4200);
}

// Letters that two words have in the same places.
int common_places(std::string_view a, std::string_view b)
{
    int count = 0;
    for (size_t i = 0; i < std::min(a.size(), b.size()); ++i)
        count += a[i] == b[i];
    return count;
}

// Lower for a likelier suggestion: closeness in length counts most, then letters in place, then letters one place off.
int distance(std::string_view word, std::string_view suggestion)
{
    int lengths = std::abs(int(word.size()) - int(suggestion.size()));
    int shifted = (word.empty() ? 0 : common_places(word.substr(1), suggestion)) +
                  (suggestion.empty() ? 0 : common_places(word, suggestion.substr(1)));
    return 11 * lengths - 7 * common_places(word, suggestion) - 3 * shifted;
}

} // namespace

SpellModule::SpellModule(const std::string &path)
{
    std::string why;
    m_module = platform::open_library(path.c_str(), why);
    if (!m_module)
        return;
    SP_WILDFIRST_FN *wildFirst;
    SP_WILDNEXT_FN *wildNext;
    complete = bind(m_module, "SP_Init", init) && bind(m_module, "SP_Close", close) &&
               bind(m_module, "SP_GetCodePage", codePage) && bind(m_module, "SP_IsGoodWord", isGoodWord) &&
               bind(m_module, "SP_SuggFirst", suggestFirst) && bind(m_module, "SP_SuggNext", suggestNext) &&
               bind(m_module, "SP_WildFirst", wildFirst) && bind(m_module, "SP_WildNext", wildNext);
    bind(m_module, "SP_Load", load);
}

SpellModule::~SpellModule()
{
    if (m_module)
        platform::close_library(m_module);
}

LibraryDictionary::LibraryDictionary(const WordList &list) : m_path(list.module), m_list(list.record)
{
    m_description.handle = handle();
    m_description.language = int32_t(list.record.language);
    m_description.kind = list.record.additional ? CHK_KIND_ADDITIONAL : CHK_KIND_LANGUAGE;
    copy_text(m_description.text, sizeof m_description.text, list.record.text);
    m_id = dictionary_id(list.record);
}

LibraryDictionary::LibraryDictionary(const std::string &file) : m_path(file)
{
    m_description.kind = CHK_KIND_ADDITIONAL;
}

LibraryDictionary::~LibraryDictionary() { close(); }

ZOVERR LibraryDictionary::open()
{
    std::lock_guard lock(m_mutex);
    if (m_open)
        return ZOV_OK;
    if (!m_module)
        m_module = std::make_unique<SpellModule>(m_list ? m_path : file_module());
    ZOVERR result = m_module->complete ? m_list ? open_list() : open_file() : ZOV_SPELL_MODULE;
    if (result) {
        m_module = nullptr;
        return result;
    }
    m_open = true;
    result = find_code_set();
    if (result)
        shut();
    else
        m_cache = std::make_unique<WordCache>();
    return result;
}

ZOVERR LibraryDictionary::open_list() { return m_module->init(&*m_list, &m_handle) ? ZOV_SPELL_MODULE : ZOV_OK; }

ZOVERR LibraryDictionary::open_file()
{
    SPFILEINFO info = {};
    if (!m_module->load || m_module->load(m_path.c_str(), &m_handle, &info))
        return ZOV_SPELL_MODULE;
    if (!m_description.text[0]) { // later openings change nothing that others may be reading
        info.text[sizeof info.text - 1] = 0;
        m_description.language = int32_t(info.language);
        copy_text(m_description.text, sizeof m_description.text, info.text);
    }
    return ZOV_OK;
}

ZOVERR LibraryDictionary::find_code_set()
{
    char name[SetNameSize] = "";
    if (m_module->codePage(m_handle, name, sizeof name))
        return ZOV_SPELL_ENGINE;
    name[sizeof name - 1] = 0;
    m_unicode = chr::equal_ignoring_case(name, "Unicode");
    if (m_unicode)
        return ZOV_OK;
    if (ChrCreateTmpSet(name, &m_set))
        return ZOV_SPELL_ENGINE;
    m_byteOf.assign(size_t(UINT16_MAX) + 1, 0);
    const chr::Directory &places = chr::characters().by16[PREDEF16_UNICODE];
    for (size_t letter = 0; letter < m_byteOf.size(); ++letter)
        if (uint16_t index = places[uint16_t(letter)]; index < CHR_COUNT)
            m_byteOf[letter] = char(m_set->codes[index]);
    return ZOV_OK;
}

void LibraryDictionary::close()
{
    std::lock_guard lock(m_mutex);
    if (m_open)
        shut();
}

void LibraryDictionary::shut()
{
    m_module->close(m_handle);
    m_module = nullptr;
    ChrFreeTmpSet(m_set);
    m_set = nullptr;
    m_cache = nullptr;
    m_open = false;
}

// False when the module's code set lacks a letter.
bool LibraryDictionary::encode(std::u16string_view word)
{
    if (m_unicode) {
        m_letters = word;
        return true;
    }
    m_bytes.resize(word.size());
    char *byte = m_bytes.data();
    const char *byteOf = m_byteOf.data();
    for (char16_t letter : word)
        if (!(*byte++ = byteOf[letter]))
            return false;
    return true;
}

bool LibraryDictionary::ask()
{
    uint32_t found = 0;
    const void *word = m_unicode ? static_cast<const void *>(m_letters.c_str()) : m_bytes.c_str();
    return !m_module->isGoodWord(m_handle, word, &found) && found;
}

ZOVERR LibraryDictionary::check(std::u16string_view word, uint32_t &verdict)
{
    std::lock_guard lock(m_mutex);
    verdict = CHK_NOT_CHECKED;
    if (!m_open)
        return ZOV_OK;
    WordCache::Place &place = m_cache->place_of(word);
    bool isKnown = place.holds(word);
    bool good = isKnown ? place.good : encode(word) && ask();
    if (!isKnown)
        place.keep(word, good);
    verdict = good ? CHK_FOUND : CHK_NOT_FOUND;
    return ZOV_OK;
}

std::vector<std::u16string> LibraryDictionary::suggestions(std::u16string_view word)
{
    std::lock_guard lock(m_mutex);
    if (!m_open || !encode(word))
        return {};
    ask(); // suggestions are those for the word asked about last
    if (m_unicode)
        return suggested<char16_t>();
    std::vector<std::string> words = suggested<char>();
    auto likelier = [&](const std::string &a, const std::string &b) {
        return distance(m_bytes, a) < distance(m_bytes, b);
    };
    std::stable_sort(words.begin(), words.end(), likelier);
    std::vector<std::u16string> result;
    for (const std::string &bytes : words) {
        char16_t text[SP_TEXT];
        if (!ChrConvTmpSetFromBit82UnicodeString(bytes.c_str(), m_set, text))
            result.push_back(text);
    }
    return result;
}

template <class Character>
std::vector<std::basic_string<Character>> LibraryDictionary::suggested()
{
    std::vector<std::basic_string<Character>> words;
    Character text[SP_TEXT] = {};
    uint32_t more = 0;
    for (uint32_t end = m_module->suggestFirst(m_handle, text, &more); !end && more && words.size() < MostSuggestions;
         end = m_module->suggestNext(m_handle, text, &more)) {
        text[SP_TEXT - 1] = 0;
        words.push_back(text);
    }
    return words;
}

} // namespace spell
