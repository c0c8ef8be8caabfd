// A user dictionary of the registry. Checks run side by side; changes, loading and saving run alone.
#pragma once

#include <mutex>
#include <optional>
#include <string>

#include "Platform/locks.h"
#include "Spell/dictionary.h"
#include "Spell/user_words.h"

namespace spell {

// Reads the file of a user dictionary again when it has changed since. Pages in work see the old words or the new ones.
void refresh_user_dictionary(HDICT dictionary);

class UserDictionary : public Dictionary {
public:
    // An empty file name makes an empty dictionary.
    UserDictionary(std::string file, std::string codeSet);

    // A file that cannot be read leaves the words as they are.
    ZOVERR load();
    void refresh();
    ZOVERR open() override { return ZOV_OK; }
    void close() override;
    ZOVERR check(std::u16string_view word, uint32_t &verdict) override; // in the default section
    std::vector<std::u16string> suggestions(std::u16string_view) override { return {}; }

    // False when there is no such section.
    bool check_in(std::string_view section, std::u16string_view word, uint32_t &verdict, bool sameCase = false) const;
    // That of the settings, else the first.
    std::string default_section() const;

    // What the entries of chk.h work on.
    struct Contents {
        UserWords words;
        std::string file;
        bool changed = false;
        size_t nextSection = 0;
        // The section whose words are listed, by its place.
        size_t listed = SIZE_MAX, nextWord = 0;

        std::string section_name(const char *name) const; // the default one for null and ""
        Section *find(const char *name) const;            // null when there is none
    };

    template <class Call>
    auto read(Call &&call) const
    {
        std::lock_guard lock(mutex_);
        return call(contents_);
    }
    template <class Call>
    auto edit(Call &&call)
    {
        std::lock_guard lock(mutex_);
        return call(contents_);
    }

private:
    const std::string codeSet_;
    mutable platform::RecursiveMutex mutex_; // a host that is asked what to do about a full disk may ask the dictionary
    Contents contents_;
    std::optional<std::string> loaded_; // the state of the file then
};

} // namespace spell
