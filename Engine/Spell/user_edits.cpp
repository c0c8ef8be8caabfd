/*
 * Lists, edits and saves the sections and words of a user dictionary. Each operation makes one
 * call of read or edit, so its lookup and its work share one hold of the lock. Listings keep their
 * place in Contents, so callers of the same dictionary share it, and next_word has nothing to give
 * before first_word has chosen a section. Edits set the changed flag, which keeps a refresh from
 * replacing them until save clears it.
 */
#include "Spell/user_edits.h"

#include "Ground/text.h"
#include "Spell/settings.h"

namespace spell {
namespace {

using Contents = UserDictionary::Contents;

// A section by its name, or by its place.
template <class Call>
ZOVERR read_section(const UserDictionary &dictionary, const char *name, Call &&call)
{
    // The section is used inside the call only, since another thread may erase it once the lock is
    // released.
    return dictionary.read([&](const Contents &contents) -> ZOVERR {
        const Section *section = contents.find(name);
        return section ? call(*section) : ZOV_SPELL_SECTION;
    });
}

template <class Call>
ZOVERR read_section(const UserDictionary &dictionary, uint32_t index, Call &&call)
{
    return dictionary.read([&](const Contents &contents) -> ZOVERR {
        // Tested under the lock of the work itself: a place that was good when the host counted
        // may be gone by now, and gives ZOV_SPELL_SECTION.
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
    // copy returns how many characters it took, and the zero goes right behind them: size 4 and
    // "house" give "hou" and the zero. With size 0, size - 1 would wrap around, hence the test.
    if (text && size)
        text[from.copy(text, size - 1)] = 0;
}

void give(const WordOut &out, const Entry &entry)
{
    // Bytes become characters: 10 bytes take 4 letters and the zero, and an odd byte is left
    // unused.
    give(out.word, out.size / sizeof *out.word, entry.word);
    give(out.attributes, entry.attributes);
    give(out.replacement, out.replacementSize / sizeof *out.replacement, entry.replacement);
}

ZOVERR give_next_section(Contents &contents, char *name, uint32_t size)
{
    // At the end the name is emptied and the place stays, so further calls give ZOV_SPELL_NO_MORE
    // again.
    bool more = contents.nextSection < contents.words.sections.size();
    copy_text(name, size, more ? contents.words.sections[contents.nextSection++]->name.c_str() : "");
    return more ? ZOV_OK : ZOV_SPELL_NO_MORE;
}

ZOVERR give_next_word(Contents &contents, const WordOut &out)
{
    const auto &sections = contents.words.sections;
    // The end of the list thus leaves an empty word, not the one before. Attributes and
    // replacement keep their old values then.
    give(out.word, out.size / sizeof *out.word, {});
    // The first test also covers SIZE_MAX, for no listing, and keeps the index of the second in
    // range.
    if (contents.listed >= sections.size() || contents.nextWord >= sections[contents.listed]->size())
        return ZOV_SPELL_NO_MORE;
    give(out, (*sections[contents.listed])[contents.nextWord++]);
    return ZOV_OK;
}

// Files end a name with its line.
bool can_name_section(std::string_view name)
{
    constexpr size_t LONGEST = 4069;
    return name.size() <= LONGEST && name.find_first_of("\r\n") == name.npos;
}

void drop_section(Contents &contents, size_t place)
{
    contents.words.sections.erase(contents.words.sections.begin() + ptrdiff_t(place));
    // Erasing moves the later sections down: after place 0 goes, a kept 1 would mean the section
    // that was 2. So the listing ends.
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

ZOVERR section_count(UserDictionary &dictionary, uint32_t *count)
{
    give(count, dictionary.read([](const Contents &contents) { return contents.words.sections.size(); }));
    return ZOV_OK;
}

ZOVERR section_name(UserDictionary &dictionary, uint32_t index, char *name, uint32_t size)
{
    // A place out of range leaves an empty name.
    copy_text(name, size, "");
    return read_section(dictionary, index, [&](const Section &section) {
        copy_text(name, size, section.name.c_str());
        return ZOV_OK;
    });
}

ZOVERR section_index(UserDictionary &dictionary, const char *section, int32_t *index)
{
    return dictionary.read([&](const Contents &contents) {
        size_t place = contents.words.find(contents.section_name(section));
        // A missing section is no error here: the result is ZOV_OK, and size_t(-1) becomes -1 in
        // the int32_t.
        give(index, place < contents.words.sections.size() ? place : size_t(-1));
        return ZOV_OK;
    });
}

ZOVERR first_section(UserDictionary &dictionary, char *name, uint32_t size, uint32_t *count)
{
    // Count and first name come from one hold of the lock, so they agree.
    return dictionary.edit([&](Contents &contents) {
        give(count, contents.words.sections.size());
        contents.nextSection = 0;
        return give_next_section(contents, name, size);
    });
}

ZOVERR next_section(UserDictionary &dictionary, char *name, uint32_t size)
{
    return dictionary.edit([&](Contents &contents) { return give_next_section(contents, name, size); });
}

ZOVERR section_attributes(UserDictionary &dictionary, const char *name, uint32_t *attributes)
{
    return read_section(dictionary, name, [&](const Section &section) {
        give(attributes, section.attributes);
        return ZOV_OK;
    });
}

ZOVERR set_section_attributes(UserDictionary &dictionary, const char *name, uint32_t attributes)
{
    return dictionary.edit([&](Contents &contents) -> ZOVERR {
        Section *section = contents.find(name);
        if (!section)
            return ZOV_SPELL_SECTION;
        section->attributes = attributes;
        contents.changed = true;
        return ZOV_OK;
    });
}

ZOVERR create_section(UserDictionary &dictionary, const char *section)
{
    return dictionary.edit([&](Contents &contents) -> ZOVERR {
        // The name is settled first, so null creates the default section: in an empty dictionary
        // with none set, that is DEFAULT_SECTION.
        std::string name = contents.section_name(section);
        if (!can_name_section(name))
            return ZOV_SPELL_WORD_REFUSED;
        contents.words.add_section(name);
        contents.changed = true;
        return ZOV_OK;
    });
}

ZOVERR delete_section(UserDictionary &dictionary, const char *section)
{
    return dictionary.edit([&](Contents &contents) -> ZOVERR {
        size_t place = contents.words.find(contents.section_name(section));
        if (place == contents.words.sections.size())
            return ZOV_SPELL_SECTION;
        // If the default came from the order of the sections, the one that is now first takes its
        // place.
        drop_section(contents, place);
        contents.changed = true;
        return ZOV_OK;
    });
}

// ---- words ----

ZOVERR word_count(UserDictionary &dictionary, uint32_t index, uint32_t *count)
{
    give(count, 0);
    return read_section(dictionary, index, [&](const Section &section) {
        give(count, section.size());
        return ZOV_OK;
    });
}

ZOVERR word_at(UserDictionary &dictionary, uint32_t section, uint32_t index, const WordOut &out)
{
    return read_section(dictionary, section, [&](const Section &found) -> ZOVERR {
        // Unlike next_word, this leaves the word untouched when there is none.
        if (index >= found.size())
            return ZOV_SPELL_NO_MORE;
        give(out, found[index]);
        return ZOV_OK;
    });
}

ZOVERR latest_word(UserDictionary &dictionary, uint32_t index, int32_t *position)
{
    return read_section(dictionary, index, [&](const Section &section) {
        give(position, section.latest());
        return ZOV_OK;
    });
}

ZOVERR first_word(UserDictionary &dictionary, const char *name, const WordOut &out, uint32_t *count)
{
    return dictionary.edit([&](Contents &contents) -> ZOVERR {
        size_t place = contents.words.find(contents.section_name(name));
        if (place == contents.words.sections.size())
            return ZOV_SPELL_SECTION;
        // Given before the first word is fetched, so an empty section reports 0 together with
        // ZOV_SPELL_NO_MORE.
        give(count, contents.words.sections[place]->size());
        contents.listed = place;
        contents.nextWord = 0;
        return give_next_word(contents, out);
    });
}

ZOVERR next_word(UserDictionary &dictionary, const WordOut &out)
{
    return dictionary.edit([&](Contents &contents) { return give_next_word(contents, out); });
}

ZOVERR add_word(UserDictionary &dictionary, const char *name, const char16_t *word, uint32_t attributes,
                const char16_t *replacement)
{
    return dictionary.edit([&](Contents &contents) -> ZOVERR {
        std::string sectionName = contents.section_name(name);
        if (!word || !*word || !can_name_section(sectionName))
            return ZOV_SPELL_WORD_REFUSED;
        Section *section = contents.find(name);
        bool isNew = !section;
        // A missing section is made on the way, so hosts need not call create_section first.
        if (isNew)
            section = &contents.words.add_section(sectionName);
        Entry entry;
        entry.word = word;
        entry.attributes = attributes;
        // A string cannot be assigned from a null pointer; no replacement is kept as an empty one.
        entry.replacement = replacement ? replacement : u"";
        ZOVERR result = section->add(std::move(entry));
        // pop_back rests on add_section putting the new section last.
        if (result && isNew) // a refused word leaves no empty section behind
            contents.words.sections.pop_back();
        contents.changed = true;
        return result;
    });
}

ZOVERR delete_word(UserDictionary &dictionary, const char *name, const char16_t *word, uint32_t attributes)
{
    return dictionary.edit([&](Contents &contents) -> ZOVERR {
        size_t place = contents.words.find(contents.section_name(name));
        if (place == contents.words.sections.size())
            return ZOV_SPELL_SECTION;
        ZOVERR result = contents.words.sections[place]->remove(word ? word : u"", attributes);
        // This answer of remove has the whole section dropped, and any listing ended with it. The
        // host still gets ZOV_SPELL_NO_MORE as the result.
        if (result == ZOV_SPELL_NO_MORE)
            drop_section(contents, place);
        contents.changed = true;
        return result;
    });
}

ZOVERR replace_word(UserDictionary &dictionary, const char *name, const char16_t *word, char16_t *replacement,
                    uint32_t size, uint32_t *verdict, uint32_t *replaced)
{
    // Cleared first, so that a missing section leaves no old replacement; the verdict is not
    // touched in that case.
    give(replacement, size, {});
    give(replaced, 0);
    // Alone, so that the replacement is that of this word.
    return dictionary.edit([&](Contents &contents) -> ZOVERR {
        const Section *section = contents.find(name);
        if (!section)
            return ZOV_SPELL_SECTION;
        // Has to come before give_replacement, which asks the section for what this check found.
        give(verdict, section->check(word ? word : u""));
        return give_replacement(*section, replacement, size, replaced);
    });
}

ZOVERR latest_replacement(UserDictionary &dictionary, const char *name, char16_t *replacement, uint32_t size,
                          uint32_t *replaced)
{
    give(replacement, size, {});
    give(replaced, 0);
    // Makes no check of its own, so the answer belongs to the last one in this section, whoever
    // asked for it.
    return read_section(dictionary, name,
                        [&](const Section &section) { return give_replacement(section, replacement, size, replaced); });
}

// ---- the file ----

ZOVERR is_changed(UserDictionary &dictionary, uint32_t *changed)
{
    give(changed, dictionary.read([](const Contents &contents) { return contents.changed; }));
    return ZOV_OK;
}

ZOVERR file_name(UserDictionary &dictionary, char *name, uint32_t size)
{
    return dictionary.read([&](const Contents &contents) {
        copy_text(name, size, contents.file.c_str());
        return ZOV_OK;
    });
}

ZOVERR save(UserDictionary &dictionary, const char *file, SaveAs format, const char *codeSet)
{
    return dictionary.edit([&](Contents &contents) -> ZOVERR {
        // Only null stands for the settings. An empty name is taken as given and ends in
        // ZOV_SPELL_OPEN.
        std::string name = file ? file : user_dictionary_setting();
        if (name.empty())
            return ZOV_SPELL_OPEN;
        // A given name becomes that of the dictionary even if writing then fails; file_name and
        // refresh go by it from now on. A name from the settings is not kept.
        if (file)
            contents.file = name;
        ZOVERR result = save_user_words(contents.words, name, format, codeSet ? codeSet : "");
        // After a failure the edits still count as unsaved, so a refresh does not replace them.
        if (!result)
            contents.changed = false;
        return result;
    });
}

} // namespace spell
