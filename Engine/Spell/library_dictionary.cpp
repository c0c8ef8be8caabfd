/*
 * Answers checks, suggestions and completions from a dictionary behind a loaded spell module,
 * whose entries are bound by name. open() loads the module, opens a word list or a file in it and
 * learns its code set; until then check() answers CHK_NOT_CHECKED, and suggestions() and
 * complete() return nothing. encode() turns a word into UTF-16 or the module's 8-bit set before
 * the module sees it, and 8-bit results are converted back. One mutex guards the handle, the word
 * buffers and the cache, and shut() releases what open() acquired.
 */
#include "Spell/library_dictionary.h"

#include <algorithm>

#include "CHR/characters.h"
#include "Ground/entry_table.h"
#include "Ground/text.h"
#include "Platform/ascii.h"
#include "Platform/forks.h"
#include "Platform/library.h"
#include "Spell/check_handle.h"

namespace spell {
namespace {

constexpr int MOST_SUGGESTIONS = 1000; // against a module that never ends
enum { SetNameSize = 80 };

// Additional word lists say their field and maker in their names.
uint32_t dictionary_id(const SPLANGREC &record)
{
    std::string_view text = record.text;
    // The low byte of the language is the base, and the name adds bits above it. An additional
    // list of language 9 whose name starts with "DMD " and contains "Medic" gets 0xC000 | 0x4A00 |
    // 9 = 0xCA09.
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
    // For "cat", the suggestion "cut" has equal length and two letters in place, which gives -14.
    // "cast" gives 11 - 14 - 3 = -6, its t being one place off, so "cut" comes first.
    return 11 * lengths - 7 * common_places(word, suggestion) - 3 * shifted;
}

} // namespace

SpellModule::SpellModule(const std::string &path)
{
    std::string why;
    module_ = platform::open_library(path.c_str(), why);
    if (!module_)
        return;
    complete = bind_entries(module_, {{"SP_Init", &init},
                                      {"SP_Close", &close},
                                      {"SP_GetCodePage", &codePage},
                                      {"SP_IsGoodWord", &isGoodWord},
                                      {"SP_SuggFirst", &suggestFirst},
                                      {"SP_SuggNext", &suggestNext},
                                      {"SP_WildFirst", &wildFirst},
                                      {"SP_WildNext", &wildNext}}) == ZOV_OK;
    // Looked up apart from the others, so that a module without it still counts as complete.
    // open_file() tests the pointer before calling it.
    load = reinterpret_cast<SP_LOAD_FN *>(platform::library_entry(module_, "SP_Load"));
}

SpellModule::~SpellModule()
{
    if (module_)
        platform::close_library(module_);
}

LibraryDictionary::LibraryDictionary(const WordList &list) : path_(list.module), list_(list.record)
{
    description_.handle = handle();
    description_.language = int32_t(list.record.language);
    description_.kind = list.record.additional ? CHK_KIND_ADDITIONAL : CHK_KIND_LANGUAGE;
    copy_text(description_.text, sizeof description_.text, list.record.text);
    id_ = dictionary_id(list.record);
}

// list_ stays empty, which is how open() knows to take the file route. Language and text are
// filled in by open_file(), once the module has read the file.
LibraryDictionary::LibraryDictionary(const std::string &file) : path_(file) { description_.kind = CHK_KIND_ADDITIONAL; }

LibraryDictionary::~LibraryDictionary() { close(); }

ZOVERR LibraryDictionary::open()
{
    std::lock_guard lock(mutex_);
    if (open_)
        return ZOV_OK;
    const platform::Undivided opening;
    // path_ names the module only for a word list. For a dictionary file it is the file's own
    // path, so the module comes from file_module().
    if (!module_)
        module_ = std::make_unique<SpellModule>(list_ ? path_ : file_module());
    ZOVERR result = module_->complete ? list_ ? open_list() : open_file() : ZOV_SPELL_MODULE;
    // No handle is open after a failure here, so dropping the module is enough. If find_code_set()
    // fails, the handle is open already and shut() has to close it first.
    if (result) {
        module_ = nullptr;
        return result;
    }
    result = find_code_set();
    if (result) {
        shut();
        return result;
    }
    // Each opening starts with a new cache, so no answer outlives the module that gave it.
    cache_ = std::make_unique<WordCache>();
    open_ = true;
    return ZOV_OK;
}

ZOVERR LibraryDictionary::open_list() { return module_->init(&*list_, &handle_) ? ZOV_SPELL_MODULE : ZOV_OK; }

ZOVERR LibraryDictionary::open_file()
{
    SPFILEINFO info = {};
    if (!module_->load || module_->load(path_.c_str(), &handle_, &info))
        return ZOV_SPELL_MODULE;
    if (!description_.text[0]) { // later openings change nothing that others may be reading
        info.text[sizeof info.text - 1] = 0;
        description_.language = int32_t(info.language);
        copy_text(description_.text, sizeof description_.text, info.text);
    }
    return ZOV_OK;
}

ZOVERR LibraryDictionary::find_code_set()
{
    char name[SetNameSize] = "";
    if (module_->codePage(handle_, name, sizeof name))
        return ZOV_SPELL_ENGINE;
    name[sizeof name - 1] = 0;
    codePage_ = name;
    unicode_ = ascii::same(name, "Unicode");
    if (unicode_)
        return ZOV_OK;
    if (ChrCreateTmpSet(name, &set_))
        return ZOV_SPELL_ENGINE;
    // One entry for each of the 65536 UTF-16 units, so encode() can index it with any letter
    // without a range check. Letters that the directory does not place below CHR_COUNT keep their
    // 0.
    byteOf_.assign(size_t(UINT16_MAX) + 1, 0);
    const chr::Directory &places = chr::characters().by16[PREDEF16_UNICODE];
    for (size_t letter = 0; letter < byteOf_.size(); ++letter)
        if (uint16_t index = places[uint16_t(letter)]; index < CHR_COUNT)
            byteOf_[letter] = char(set_->codes[index]);
    return ZOV_OK;
}

void LibraryDictionary::close()
{
    std::lock_guard lock(mutex_);
    if (open_)
        shut();
}

void LibraryDictionary::shut()
{
    // The handle must be closed while the module is still loaded, because dropping module_ unloads
    // the code behind its entries. The caller holds mutex_.
    module_->close(handle_);
    module_ = nullptr;
    ChrFreeTmpSet(set_);
    set_ = nullptr;
    cache_ = nullptr;
    open_ = false;
}

// False when the module's code set lacks a letter.
bool LibraryDictionary::encode(std::u16string_view word)
{
    if (unicode_) {
        letters_ = word;
        return true;
    }
    // The result goes to bytes_ or letters_, which the queries then read. After a false return
    // bytes_ is only partly written, so callers must not pass it on.
    bytes_.resize(word.size());
    char *byte = bytes_.data();
    const char *byteOf = byteOf_.data();
    for (char16_t letter : word)
        if (!(*byte++ = byteOf[letter]))
            return false;
    return true;
}

bool LibraryDictionary::ask()
{
    uint32_t found = 0;
    const void *word = unicode_ ? static_cast<const void *>(letters_.c_str()) : bytes_.c_str();
    // The entry returns nonzero on failure, so a failed query counts as a word not found.
    return !module_->isGoodWord(handle_, word, &found) && found;
}

ZOVERR LibraryDictionary::check(std::u16string_view word, uint32_t &verdict)
{
    std::lock_guard lock(mutex_);
    verdict = CHK_NOT_CHECKED;
    if (!open_)
        return ZOV_OK;
    WordCache::Place &place = cache_->place_of(word);
    // A place may hold another word, hence the holds() test before its answer is used. A word that
    // the code set cannot express is kept as not found without asking the module.
    bool isKnown = place.holds(word);
    bool good = isKnown ? place.good : encode(word) && ask();
    if (!isKnown)
        place.keep(word, good);
    verdict = good ? CHK_FOUND : CHK_NOT_FOUND;
    return ZOV_OK;
}

std::vector<std::u16string> LibraryDictionary::suggestions(std::u16string_view word)
{
    std::lock_guard lock(mutex_);
    if (!open_ || !encode(word))
        return {};
    ask(); // suggestions are those for the word asked about last
    // A Unicode module's suggestions stay in the order it gives them; only 8-bit ones are sorted
    // by distance().
    if (unicode_)
        return suggested<char16_t>();
    std::vector<std::string> words = suggested<char>();
    auto likelier = [&](const std::string &a, const std::string &b) {
        return distance(bytes_, a) < distance(bytes_, b);
    };
    // Stable, so that suggestions of equal distance keep the module's order.
    std::stable_sort(words.begin(), words.end(), likelier);
    std::vector<std::u16string> result;
    for (const std::string &bytes : words) {
        char16_t text[SP_TEXT];
        // A suggestion that does not convert is dropped, and text is read only after a successful
        // conversion.
        if (!ChrConvTmpSetFromBit82UnicodeString(bytes.c_str(), set_, text))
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
    // Ends when an entry returns nonzero, when it sets more to 0, or after MOST_SUGGESTIONS words.
    for (uint32_t end = module_->suggestFirst(handle_, text, &more);
         !end && more && words.size() < size_t(MOST_SUGGESTIONS); end = module_->suggestNext(handle_, text, &more)) {
        text[SP_TEXT - 1] = 0;
        words.push_back(text);
    }
    return words;
}

template <class Character>
std::basic_string<Character> LibraryDictionary::completed(const std::basic_string<Character> &pattern)
{
    // Both ends are given to std::equal, so the lengths must agree too: "c?t" accepts "cat" and
    // "cut" but not "cart".
    auto fits = [&](std::basic_string_view<Character> match) {
        auto same = [](Character asked, Character found) { return asked == '?' || asked == found; };
        return std::equal(pattern.begin(), pattern.end(), match.begin(), match.end(), same);
    };
    Character text[SP_TEXT] = {};
    uint32_t found = 0;
    // Counts matches that do not fit as well, so the search is bounded even when none of them do.
    int tries = 0;
    for (uint32_t end = module_->wildFirst(handle_, pattern.c_str(), text, &found);
         !end && found && tries < MOST_SUGGESTIONS; end = module_->wildNext(handle_, text, &found), ++tries) {
        text[SP_TEXT - 1] = 0;
        if (fits(text))
            return text;
    }
    return {};
}

std::u16string LibraryDictionary::complete(std::u16string_view pattern)
{
    std::u16string asked(pattern);
    // This must come before the next replacement. For "a?" followed by UNREAD the result is "a~?";
    // in the other order both places would become "~" and no wildcard would be left.
    std::replace(asked.begin(), asked.end(), u'?', u'~'); // the letter itself, which no word has
    std::replace(asked.begin(), asked.end(), UNREAD, u'?');
    std::lock_guard lock(mutex_);
    if (!open_ || !encode(asked))
        return {};
    if (unicode_)
        return completed(letters_);
    char16_t text[SP_TEXT];
    // A match that cannot be converted is reported like no match, as an empty string.
    return ChrConvTmpSetFromBit82UnicodeString(completed(bytes_).c_str(), set_, text) ? u"" : text;
}

std::string LibraryDictionary::code_page()
{
    std::lock_guard lock(mutex_);
    return codePage_;
}

} // namespace spell
