// What hosts do with a user dictionary: list and edit its sections and words, save it.
//
// Null out pointers are passed over; sizes of 16-bit texts are in bytes unless said otherwise. The place of a listing is
// kept with the dictionary. A null or empty section name stands for the default section.
#pragma once

#include "Spell/user_dictionary.h"

namespace spell {

ZOVERR section_count(UserDictionary &dictionary, uint32_t *count);
ZOVERR section_name(UserDictionary &dictionary, uint32_t index, char *name, uint32_t size);
ZOVERR section_index(UserDictionary &dictionary, const char *section, int32_t *index);
ZOVERR first_section(UserDictionary &dictionary, char *name, uint32_t size, uint32_t *count);
ZOVERR next_section(UserDictionary &dictionary, char *name, uint32_t size);
ZOVERR section_attributes(UserDictionary &dictionary, const char *section, uint32_t *attributes);
ZOVERR set_section_attributes(UserDictionary &dictionary, const char *section, uint32_t attributes);
ZOVERR create_section(UserDictionary &dictionary, const char *section);
ZOVERR delete_section(UserDictionary &dictionary, const char *section);

// What is handed out of a word.
struct WordOut {
    char16_t *word;
    uint32_t size;
    uint32_t *attributes;
    char16_t *replacement = nullptr;
    uint32_t replacementSize = 0;
};
ZOVERR word_count(UserDictionary &dictionary, uint32_t section, uint32_t *count);
ZOVERR word_at(UserDictionary &dictionary, uint32_t section, uint32_t index, const WordOut &out);
ZOVERR latest_word(UserDictionary &dictionary, uint32_t section, int32_t *position);
ZOVERR first_word(UserDictionary &dictionary, const char *section, const WordOut &out, uint32_t *count);
ZOVERR next_word(UserDictionary &dictionary, const WordOut &out);
ZOVERR add_word(UserDictionary &dictionary, const char *section, const char16_t *word, uint32_t attributes,
                const char16_t *replacement);
ZOVERR delete_word(UserDictionary &dictionary, const char *section, const char16_t *word, uint32_t attributes);
// size in characters.
ZOVERR replace_word(UserDictionary &dictionary, const char *section, const char16_t *word, char16_t *replacement,
                    uint32_t size, uint32_t *verdict, uint32_t *replaced);
ZOVERR latest_replacement(UserDictionary &dictionary, const char *section, char16_t *replacement, uint32_t size,
                          uint32_t *replaced);

ZOVERR is_changed(UserDictionary &dictionary, uint32_t *changed);
ZOVERR file_name(UserDictionary &dictionary, char *name, uint32_t size);
// Without a name it is that of the settings.
ZOVERR save(UserDictionary &dictionary, const char *file, SaveAs format, const char *codeSet);

} // namespace spell
