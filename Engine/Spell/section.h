// A section of a user dictionary: words and patterns with attributes and replacements.
//
// Plain words come first, in order of the alphabet; patterns follow as they were added. Words are found in any case,
// though words that differ in case alone are words of their own. Checks may run side by side, changes run alone.
#pragma once

#include <atomic>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/locks.h"
#include "Spell/pattern.h"
#include "zovtypes.h"

namespace spell {

struct Entry {
    static constexpr uint32_t IS_PATTERN = 1;

    std::u16string word;
    uint32_t attributes = 0;
    std::u16string replacement;
    std::unique_ptr<const Pattern> pattern;

    bool is_pattern() const { return attributes & IS_PATTERN; }
    // Whether files can hold it.
    bool fits() const;
};

// Finds plain words by their letters, without regard to case. Words that differ in case alone stand one after the other.
class WordIndex {
public:
    void reset(size_t count);
    bool add_new(const Entry &entry); // false when the word is there already
    void remove(const Entry &entry);
    // The word itself, else one that differs in case; null when there is none.
    const Entry *find(std::u16string_view word) const;

private:
    struct Place {
        uint32_t hash = 0;
        const Entry *entry = nullptr; // null: free
    };
    size_t first(uint32_t hash) const { return hash & (places_.size() - 1); }
    void make_room();
    void put(Place place);

    std::vector<Place> places_;
    size_t used_ = 0; // deleted ones included
};

class Section {
public:
    explicit Section(std::string name) : name(std::move(name)) {}

    std::string name;
    uint32_t attributes = 0;

    size_t size() const { return entries_.size(); }
    const Entry &operator[](size_t place) const
    {
        sort();
        return *entries_[place];
    }
    size_t latest() const { return latest_; }

    // Verdict 4 for a word, 3 for a pattern, 0 when it is neither.
    uint32_t check(std::u16string_view word, bool sameCase = false) const;
    // The replacement that belongs to the last check; empty when there is none.
    ZOVERR last_replacement(std::u16string &replacement) const;

    ZOVERR add(Entry entry);
    ZOVERR remove(std::u16string_view word, uint32_t attributes);
    // For files: takes the entries all at once and drops what is there twice. Patterns that cannot be understood stay,
    // so that the next save does not lose them.
    void fill(std::deque<Entry> entries);

private:
    using Entries = std::vector<Entry *>;

    Entries::const_iterator place_of(std::u16string_view word) const;
    size_t find(std::u16string_view word, uint32_t attributes) const; // size() when it is not there
    const Entry *match(std::u16string_view word, bool sameCase) const;
    void sort() const;

    std::deque<Entry> store_;     // where the entries lie
    std::vector<Entry *> vacant_; // deleted ones, for those added next
    mutable Entries entries_;
    WordIndex index_;  // of the plain words
    size_t plain_ = 0; // words among them
    size_t latest_ = 0;

    struct LastCheck {
        const Entry *entry = nullptr;
        std::u16string word;
    };
    // Words of a file are put in order when somebody lists them; checks go by the index.
    mutable std::atomic<bool> isSorted_{true};
    mutable platform::Mutex lastMutex_; // and for sorting
    mutable LastCheck last_;
};

} // namespace spell
