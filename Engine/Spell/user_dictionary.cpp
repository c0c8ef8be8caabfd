/*
 * Keeps the words of a user dictionary in step with its file and answers checks from them. Loading
 * fills a separate set of words without the lock and swaps it in under the lock, so a check sees
 * the old set or the new one. Refreshing compares the state of the file with the one kept at
 * loading.
 */
#include "Spell/user_dictionary.h"

#include "Ground/text.h"
#include "Platform/files.h"
#include "Spell/registry.h"
#include "Spell/settings.h"
#include "file_state.h"

namespace spell {
namespace {

std::string describe(const std::string &file)
{
    constexpr size_t LONGEST = 51;
    // Without a separator find_last_of gives npos, and npos + 1 is 0, so the whole name stays.
    std::string name = file.substr(file.find_last_of("/\\") + 1);
    return "User dict: " + (name.empty() ? "Noname" : name.substr(0, LONGEST));
}

std::string state_of(const std::string &file) { return file_state(platform::existing_name(file)); }

} // namespace

void refresh_user_dictionary(HDICT dictionary)
{
    DictionaryPointer found = find_dictionary(dictionary);
    if (found && found->description().kind == CHK_KIND_USER)
        static_cast<UserDictionary &>(*found).refresh();
}

UserDictionary::UserDictionary(std::string file, std::string codeSet) : codeSet_(std::move(codeSet))
{
    description_.kind = CHK_KIND_USER;
    description_.language = -3;
    description_.handle = handle();
    copy_text(description_.text, sizeof description_.text, describe(file).c_str());
    contents_.file = std::move(file);
}

ZOVERR UserDictionary::load()
{
    std::string file = read([](const Contents &contents) { return contents.file; });
    if (file.empty())
        return ZOV_OK;
    // Taken before reading: if the file changes meanwhile, the kept state no longer fits and the
    // next refresh reads it again.
    const std::string state = state_of(file);
    UserWords words;
    ZOVERR result = read_user_words(file, codeSet_, words);
    if (!result)
        edit([&](Contents &contents) {
            std::swap(contents.words, words);
            // The place of a listing belonged to the old sections. SIZE_MAX ends it until
            // first_word starts another.
            contents.listed = SIZE_MAX;
            loaded_ = state;
        });
    return result;
}

void UserDictionary::refresh()
{
    // Edits not yet saved win over a newer file. A dictionary never loaded has no state, which
    // differs from any string, so it is loaded.
    if (read([&](const Contents &contents) { return !contents.changed && state_of(contents.file) != loaded_; }))
        load();
}

void UserDictionary::close()
{
    edit([](Contents &contents) { contents.words.sections.clear(); });
}

ZOVERR UserDictionary::check(std::u16string_view word, uint32_t &verdict)
{
    verdict = CHK_NOT_FOUND;
    return check_in({}, word, verdict) ? ZOV_OK : ZOV_SPELL_SECTION;
}

bool UserDictionary::check_in(std::string_view section, std::u16string_view word, uint32_t &verdict,
                              bool sameCase) const
{
    return read([&](const Contents &contents) {
        const Section *found = contents.find(std::string(section).c_str());
        if (found)
            verdict = found->check(word, sameCase);
        return found != nullptr;
    });
}

std::string UserDictionary::default_section() const
{
    return read([](const Contents &contents) { return contents.section_name(nullptr); });
}

std::string UserDictionary::Contents::section_name(const char *name) const
{
    if (name && *name)
        return name;
    if (std::string set = user_section_setting(); !set.empty())
        return set;
    return words.sections.empty() ? DEFAULT_SECTION : words.sections[0]->name;
}

Section *UserDictionary::Contents::find(const char *name) const
{
    size_t place = words.find(section_name(name));
    return place < words.sections.size() ? words.sections[place].get() : nullptr;
}

} // namespace spell
