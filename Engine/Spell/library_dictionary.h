// A dictionary that a spell module opens: a word list of a language, or a dictionary file.
#pragma once

#include <memory>
#include <mutex>
#include <optional>

#include "Platform/locks.h"
#include "Spell/dictionary.h"
#include "Spell/installed_word_lists.h"
#include "Spell/word_cache.h"
#include "chr.h"

namespace spell {

// Entries of a loaded module.
struct SpellModule {
    explicit SpellModule(const std::string &path);
    ~SpellModule();
    SpellModule(const SpellModule &) = delete;
    SpellModule &operator=(const SpellModule &) = delete;

    bool complete = false;
    SP_INIT_FN *init = nullptr;
    SP_LOAD_FN *load = nullptr; // null in modules without dictionary files
    SP_CLOSE_FN *close = nullptr;
    SP_CODEPAGE_FN *codePage = nullptr;
    SP_WORD_FN *isGoodWord = nullptr;
    SP_SUGGEST_FN *suggestFirst = nullptr, *suggestNext = nullptr;
    SP_WILDFIRST_FN *wildFirst = nullptr;
    SP_WILDNEXT_FN *wildNext = nullptr;

private:
    void *module_ = nullptr;
};

class LibraryDictionary : public Dictionary {
public:
    explicit LibraryDictionary(const WordList &list);
    explicit LibraryDictionary(const std::string &file);
    ~LibraryDictionary() override;

    ZOVERR open() override;
    void close() override;
    ZOVERR check(std::u16string_view word, uint32_t &verdict) override;
    std::vector<std::u16string> suggestions(std::u16string_view word) override;
    // A known word that has any letter where the pattern has UNREAD; empty when there is none.
    std::u16string complete(std::u16string_view pattern);

    std::string code_page();

private:
    ZOVERR open_list();
    ZOVERR open_file();
    ZOVERR find_code_set();
    void shut();
    bool encode(std::u16string_view word);
    bool ask();
    template <class Character>
    std::vector<std::basic_string<Character>> suggested();
    template <class Character>
    std::basic_string<Character> completed(const std::basic_string<Character> &pattern);

    const std::string path_; // of the module, or of the dictionary file
    const std::optional<SPLANGREC> list_;

    platform::Mutex mutex_; // for all that follows
    std::unique_ptr<SpellModule> module_;
    bool open_ = false;
    uint32_t handle_ = 0;
    std::string codePage_;
    bool unicode_ = false;
    EXPORTSET *set_ = nullptr; // of the module's 8-bit words
    std::vector<char> byteOf_; // each letter in that set, 0 where it lacks the letter
    std::string bytes_;        // the word asked about last
    std::u16string letters_;
    std::unique_ptr<WordCache> cache_;
};

} // namespace spell
