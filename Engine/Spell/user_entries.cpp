// User dictionaries for hosts: their sections and words, listed and edited.
//
// Null out pointers are passed over. The place of a listing is kept with the dictionary.
#include "Ground/guard.h"
#include "Ground/text.h"
#include "Spell/registry.h"
#include "Spell/settings.h"
#include "Spell/user_dictionary.h"

using namespace spell;

namespace {

using Contents = UserDictionary::Contents;

template <class Call>
ZOVERR with_dictionary(HDICT handle, Call &&call)
{
    return guarded([&]() -> ZOVERR {
        if (!handle)
            return ZOV_SPELL_NO_DICTIONARY;
        DictionaryPointer found = find_dictionary(handle);
        if (!found || found->description().kind != CHK_KIND_USER)
            return ZOV_SPELL_HANDLE;
        return call(static_cast<UserDictionary &>(*found));
    });
}

template <class Call>
ZOVERR read(HDICT handle, Call &&call)
{
    return with_dictionary(handle, [&](UserDictionary &dictionary) -> ZOVERR { return dictionary.read(call); });
}

template <class Call>
ZOVERR edit(HDICT handle, Call &&call)
{
    return with_dictionary(handle, [&](UserDictionary &dictionary) -> ZOVERR { return dictionary.edit(call); });
}

// A section by its name, or by its place.
template <class Call>
ZOVERR read_section(HDICT handle, const char *name, Call &&call)
{
    return read(handle, [&](const Contents &contents) -> ZOVERR {
        const Section *section = contents.find(name);
        return section ? call(*section) : ZOV_SPELL_SECTION;
    });
}

template <class Call>
ZOVERR read_section(HDICT handle, uint32_t index, Call &&call)
{
    return read(handle, [&](const Contents &contents) -> ZOVERR {
        return index < contents.words.sections.size() ? call(*contents.words.sections[index]) : ZOV_SPELL_SECTION;
    });
}

template <class Value>
void give(Value *out, size_t value)
{
    if (out)
        *out = Value(value);
}

// size in characters.
void give(char16_t *text, size_t size, std::u16string_view from)
{
    if (text && size)
        text[from.copy(text, size - 1)] = 0;
}

ZOVERR next_section(Contents &contents, char *name, uint32_t size)
{
    bool more = contents.nextSection < contents.words.sections.size();
    copy_text(name, size, more ? contents.words.sections[contents.nextSection++]->name.c_str() : "");
    return more ? ZOV_OK : ZOV_SPELL_NO_MORE;
}

ZOVERR next_word(Contents &contents, char16_t *word, uint32_t size, uint32_t *attributes)
{
    const auto &sections = contents.words.sections;
    give(word, size / sizeof *word, {});
    if (contents.listed >= sections.size() || contents.nextWord >= sections[contents.listed]->size())
        return ZOV_SPELL_NO_MORE;
    const Entry &entry = (*sections[contents.listed])[contents.nextWord++];
    give(word, size / sizeof *word, entry.word);
    give(attributes, entry.attributes);
    return ZOV_OK;
}

// Files end a name with its line.
bool can_name_section(std::string_view name)
{
    constexpr size_t LONGEST = 4069;
    return name.size() <= LONGEST && name.find_first_of("\r\n") == name.npos;
}

void delete_section(Contents &contents, size_t place)
{
    contents.words.sections.erase(contents.words.sections.begin() + ptrdiff_t(place));
    contents.listed = SIZE_MAX;
}

ZOVERR give_replacement(const Section &section, char16_t *replacement, uint32_t size, uint32_t *replaced)
{
    std::u16string text;
    ZOVERR result = section.last_replacement(text);
    give(replacement, size, text);
    give(replaced, !text.empty());
    return result;
}

} // namespace

// ---- sections ----

ZOVERR ChkGetSectNum(HDICT dictionary, uint32_t *count)
{
    return read(dictionary, [&](const Contents &contents) {
        give(count, contents.words.sections.size());
        return ZOV_OK;
    });
}

ZOVERR ChkGetSect(HDICT dictionary, uint32_t index, char *name, uint32_t size)
{
    copy_text(name, size, "");
    return read_section(dictionary, index, [&](const Section &section) {
        copy_text(name, size, section.name.c_str());
        return ZOV_OK;
    });
}

ZOVERR ChkGetSectionIndex(HDICT dictionary, const char *section, int32_t *index)
{
    return read(dictionary, [&](const Contents &contents) {
        size_t place = contents.words.find(contents.section_name(section));
        give(index, place < contents.words.sections.size() ? place : size_t(-1));
        return ZOV_OK;
    });
}

ZOVERR ChkGetFirstUDSection(HDICT dictionary, char *name, uint32_t size, uint32_t *count)
{
    return edit(dictionary, [&](Contents &contents) {
        give(count, contents.words.sections.size());
        contents.nextSection = 0;
        return next_section(contents, name, size);
    });
}

ZOVERR ChkGetNextUDSection(HDICT dictionary, char *name, uint32_t size)
{
    return edit(dictionary, [&](Contents &contents) { return next_section(contents, name, size); });
}

ZOVERR ChkGetSectionAttributes(HDICT dictionary, const char *name, uint32_t *attributes)
{
    return read_section(dictionary, name, [&](const Section &section) {
        give(attributes, section.attributes);
        return ZOV_OK;
    });
}

ZOVERR ChkSetSectionAttributes(HDICT dictionary, const char *name, uint32_t attributes)
{
    return edit(dictionary, [&](Contents &contents) -> ZOVERR {
        Section *section = contents.find(name);
        if (!section)
            return ZOV_SPELL_SECTION;
        section->attributes = attributes;
        contents.changed = true;
        return ZOV_OK;
    });
}

ZOVERR ChkCreateUDSection(HDICT dictionary, const char *section)
{
    return edit(dictionary, [&](Contents &contents) -> ZOVERR {
        std::string name = contents.section_name(section);
        if (!can_name_section(name))
            return ZOV_SPELL_WORD_REFUSED;
        contents.words.add_section(name);
        contents.changed = true;
        return ZOV_OK;
    });
}

ZOVERR ChkDeleteUDSection(HDICT dictionary, const char *section)
{
    return edit(dictionary, [&](Contents &contents) -> ZOVERR {
        size_t place = contents.words.find(contents.section_name(section));
        if (place == contents.words.sections.size())
            return ZOV_SPELL_SECTION;
        delete_section(contents, place);
        contents.changed = true;
        return ZOV_OK;
    });
}

// ---- words ----

ZOVERR ChkGetSectWordNum(HDICT dictionary, uint32_t index, uint32_t *count)
{
    give(count, 0);
    return read_section(dictionary, index, [&](const Section &section) {
        give(count, section.size());
        return ZOV_OK;
    });
}

ZOVERR ChkGetSectWord(HDICT dictionary, uint32_t index, uint32_t wordIndex, char16_t *word, uint32_t size,
                      uint32_t *attributes, char16_t *replacement, uint32_t replacementSize)
{
    return read_section(dictionary, index, [&](const Section &section) -> ZOVERR {
        if (wordIndex >= section.size())
            return ZOV_SPELL_NO_MORE;
        const Entry &entry = section[wordIndex];
        give(word, size / sizeof *word, entry.word);
        give(attributes, entry.attributes);
        give(replacement, replacementSize / sizeof *replacement, entry.replacement);
        return ZOV_OK;
    });
}

ZOVERR ChkGetSectLatestInsertPos(HDICT dictionary, uint32_t index, int32_t *position)
{
    return read_section(dictionary, index, [&](const Section &section) {
        give(position, section.latest());
        return ZOV_OK;
    });
}

ZOVERR ChkGetFirstUDWord(HDICT dictionary, const char *name, char16_t *word, uint32_t size, uint32_t *attributes,
                         uint32_t *count)
{
    return edit(dictionary, [&](Contents &contents) -> ZOVERR {
        size_t place = contents.words.find(contents.section_name(name));
        if (place == contents.words.sections.size())
            return ZOV_SPELL_SECTION;
        give(count, contents.words.sections[place]->size());
        contents.listed = place;
        contents.nextWord = 0;
        return next_word(contents, word, size, attributes);
    });
}

ZOVERR ChkGetNextUDWord(HDICT dictionary, char16_t *word, uint32_t size, uint32_t *attributes)
{
    return edit(dictionary, [&](Contents &contents) { return next_word(contents, word, size, attributes); });
}

ZOVERR ChkAddUDWord(HDICT dictionary, const char *name, const char16_t *word, uint32_t attributes)
{
    return edit(dictionary, [&](Contents &contents) -> ZOVERR {
        std::string sectionName = contents.section_name(name);
        if (!word || !*word || !can_name_section(sectionName))
            return ZOV_SPELL_WORD_REFUSED;
        Section *section = contents.find(name);
        bool isNew = !section;
        if (isNew)
            section = &contents.words.add_section(sectionName);
        Entry entry;
        entry.word = word;
        entry.attributes = attributes;
        ZOVERR result = section->add(std::move(entry));
        if (result && isNew) // a refused word leaves no empty section behind
            contents.words.sections.pop_back();
        contents.changed = true;
        return result;
    });
}

ZOVERR ChkDeleteUDWord(HDICT dictionary, const char *name, const char16_t *word, uint32_t attributes)
{
    return edit(dictionary, [&](Contents &contents) -> ZOVERR {
        size_t place = contents.words.find(contents.section_name(name));
        if (place == contents.words.sections.size())
            return ZOV_SPELL_SECTION;
        ZOVERR result = contents.words.sections[place]->remove(word ? word : u"", attributes);
        if (result == ZOV_SPELL_NO_MORE)
            delete_section(contents, place);
        contents.changed = true;
        return result;
    });
}

ZOVERR ChkReplaceWord(HDICT dictionary, const char *name, const char16_t *word, char16_t *replacement, uint32_t size,
                      uint32_t *verdict, uint32_t *replaced)
{
    give(replacement, size, {});
    give(replaced, 0);
    // Alone, so that the replacement is that of this word.
    return edit(dictionary, [&](Contents &contents) -> ZOVERR {
        const Section *section = contents.find(name);
        if (!section)
            return ZOV_SPELL_SECTION;
        give(verdict, section->check(word ? word : u""));
        return give_replacement(*section, replacement, size, replaced);
    });
}

ZOVERR ChkGetLastReplacement(HDICT dictionary, const char *name, char16_t *replacement, uint32_t size,
                             uint32_t *replaced)
{
    give(replacement, size, {});
    give(replaced, 0);
    return read_section(dictionary, name,
                        [&](const Section &section) { return give_replacement(section, replacement, size, replaced); });
}

// ---- the file ----

ZOVERR ChkIsUDChanged(HDICT dictionary, uint32_t *changed)
{
    return read(dictionary, [&](const Contents &contents) {
        give(changed, contents.changed);
        return ZOV_OK;
    });
}

ZOVERR ChkGetUDName(HDICT dictionary, char *name, uint32_t size)
{
    return read(dictionary, [&](const Contents &contents) {
        copy_text(name, size, contents.file.c_str());
        return ZOV_OK;
    });
}

ZOVERR ChkSaveUD(HDICT dictionary, const char *file, uint32_t format, const char *codeSet)
{
    return edit(dictionary, [&](Contents &contents) -> ZOVERR {
        std::string name = file ? file : user_dictionary_setting();
        if (name.empty())
            return ZOV_SPELL_OPEN;
        if (format > uint32_t(SaveAs::AS_LOADED))
            return ZOV_PARAMETER;
        if (file)
            contents.file = name;
        ZOVERR result = save_user_words(contents.words, name, SaveAs(format), codeSet ? codeSet : "");
        if (!result)
            contents.changed = false;
        return result;
    });
}
