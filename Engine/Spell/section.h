// A section of a user dictionary: words and patterns with attributes and replacements.
//
// Plain words come first, in order of the alphabet; patterns follow as they were added. Words are found in any case,
// though words that differ in case alone are words of their own. Checks may run side by side, changes run alone.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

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

class Section {
public:
    explicit Section(std::string name) : name(std::move(name)) {}

    std::string name;
    uint32_t attributes = 0;

    size_t size() const { return entries_.size(); }
    const Entry &operator[](size_t place) const { return *entries_[place]; }
    size_t latest() const { return latest_; }

    // Verdict 4 for a word, 3 for a pattern, 0 when it is neither.
    uint32_t check(std::u16string_view word, bool sameCase = false) const;
    // The replacement that belongs to the last check; empty when there is none.
    ZOVERR last_replacement(std::u16string &replacement) const;

    ZOVERR add(Entry entry);
    ZOVERR remove(std::u16string_view word, uint32_t attributes);
    // For files: takes the entries all at once and drops what is there twice. Patterns that cannot be understood stay,
    // so that the next save does not lose them.
    void fill(std::vector<Entry> entries);

private:
    using Entries = std::vector<std::unique_ptr<Entry>>;

    Entries::const_iterator place_of(std::u16string_view word) const;
    size_t find(std::u16string_view word, uint32_t attributes) const; // size() when it is not there
    size_t match(std::u16string_view word, bool sameCase) const;

    Entries entries_;
    size_t plain_ = 0; // words among them
    size_t latest_ = 0;

    struct LastCheck {
        const Entry *entry = nullptr;
        std::u16string word;
    };
    mutable std::mutex lastMutex_;
    mutable LastCheck last_;
};

} // namespace spell
