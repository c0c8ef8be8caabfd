#include "Spell/section.h"

#include <algorithm>
#include <set>

#include "chr.h"

namespace spell {
namespace {

struct LowerCase {
    std::vector<char16_t> of;
    LowerCase() : of(size_t(UINT16_MAX) + 1)
    {
        for (size_t letter = 0; letter < of.size(); ++letter) {
            of[letter] = char16_t(letter);
            ChrUConv2Lower(&of[letter]);
        }
    }
};

// Below 0, 0 or above 0, as the words stand in the alphabet without regard to case.
int compare(std::u16string_view a, std::u16string_view b)
{
    static const LowerCase &lower = *new LowerCase;
    size_t common = std::min(a.size(), b.size());
    for (size_t i = 0; i < common; ++i)
        if (int difference = lower.of[a[i]] - lower.of[b[i]])
            return difference;
    return int(a.size() > b.size()) - int(a.size() < b.size());
}

bool comes_before(std::u16string_view a, std::u16string_view b)
{
    int difference = compare(a, b);
    return difference ? difference < 0 : a < b;
}

} // namespace

bool Entry::fits() const
{
    constexpr size_t MOST_BYTES = 4080;
    constexpr std::u16string_view SECTION_END = u"\x0A0D\x0909";
    return (word.size() + 1 + replacement.size() + 1) * sizeof(char16_t) + sizeof attributes <= MOST_BYTES &&
           word.find(SECTION_END) == word.npos && replacement.find(SECTION_END) == replacement.npos;
}

Section::Entries::const_iterator Section::place_of(std::u16string_view word) const
{
    return std::lower_bound(
        entries_.begin(), entries_.begin() + ptrdiff_t(plain_), word,
        [](const auto &entry, std::u16string_view other) { return comes_before(entry->word, other); });
}

size_t Section::find(std::u16string_view word, uint32_t attributes) const
{
    if (!(attributes & Entry::IS_PATTERN)) {
        size_t place = size_t(place_of(word) - entries_.begin());
        return place < plain_ && entries_[place]->word == word ? place : size();
    }
    auto same = [&](const auto &entry) { return entry->attributes == attributes && entry->word == word; };
    return size_t(std::find_if(entries_.begin() + ptrdiff_t(plain_), entries_.end(), same) - entries_.begin());
}

size_t Section::match(std::u16string_view word, bool sameCase) const
{
    // Words that differ in case stand side by side, this one's place is among them.
    size_t place = size_t(place_of(word) - entries_.begin());
    auto fits = [&](const Entry &entry) { return sameCase ? entry.word == word : !compare(entry.word, word); };
    if (place < plain_ && fits(*entries_[place]))
        return place;
    if (place > 0 && fits(*entries_[place - 1]))
        return place - 1;
    auto matches = [&](const auto &entry) { return entry->pattern->matches(word, sameCase); };
    return size_t(std::find_if(entries_.begin() + ptrdiff_t(plain_), entries_.end(), matches) - entries_.begin());
}

uint32_t Section::check(std::u16string_view word, bool sameCase) const
{
    size_t found = match(word, sameCase);
    std::lock_guard lock(lastMutex_);
    last_.entry = found < size() ? entries_[found].get() : nullptr;
    if (!last_.entry)
        return CHK_REJECTED;
    last_.word = word;
    return last_.entry->is_pattern() ? CHK_FOUND : CHK_FOUND_USER;
}

ZOVERR Section::last_replacement(std::u16string &replacement) const
{
    replacement.clear();
    std::lock_guard lock(lastMutex_);
    if (!last_.entry || last_.entry->replacement.empty())
        return ZOV_OK;
    if (!last_.entry->is_pattern())
        replacement = last_.entry->replacement;
    else if (!last_.entry->pattern->replace(last_.word, last_.entry->replacement, replacement))
        return ZOV_SPELL_PATTERN;
    return ZOV_OK;
}

ZOVERR Section::add(Entry entry)
{
    if (entry.word.empty() || !entry.fits())
        return ZOV_SPELL_WORD_REFUSED;
    if (find(entry.word, entry.attributes) < size())
        return ZOV_SPELL_WORD_PRESENT;
    auto place = entries_.cend();
    if (entry.is_pattern()) {
        entry.pattern = std::make_unique<Pattern>(entry.word);
        if (!entry.pattern->is_valid())
            return ZOV_SPELL_PATTERN;
    } else {
        place = place_of(entry.word);
    }
    bool plain = !entry.is_pattern();
    latest_ = size_t(entries_.insert(place, std::make_unique<Entry>(std::move(entry))) - entries_.begin());
    plain_ += plain;
    last_ = {};
    return ZOV_OK;
}

ZOVERR Section::remove(std::u16string_view word, uint32_t attributes)
{
    size_t place = find(word, attributes);
    if (place == size())
        return ZOV_SPELL_WORD_REFUSED;
    last_ = {};
    plain_ -= !entries_[place]->is_pattern();
    entries_.erase(entries_.begin() + ptrdiff_t(place));
    return entries_.empty() ? ZOV_SPELL_NO_MORE : ZOV_OK;
}

void Section::fill(std::vector<Entry> entries)
{
    std::vector<std::unique_ptr<Entry>> patterns;
    std::set<std::pair<uint32_t, std::u16string_view>> known;
    entries_.clear();
    for (Entry &entry : entries) {
        auto kept = std::make_unique<Entry>(std::move(entry));
        if (!kept->is_pattern()) {
            entries_.push_back(std::move(kept));
        } else if (known.emplace(kept->attributes, kept->word).second) {
            kept->pattern = std::make_unique<Pattern>(kept->word);
            patterns.push_back(std::move(kept));
        }
    }
    std::stable_sort(entries_.begin(), entries_.end(),
                     [](const auto &a, const auto &b) { return comes_before(a->word, b->word); });
    entries_.erase(
        std::unique(entries_.begin(), entries_.end(), [](const auto &a, const auto &b) { return a->word == b->word; }),
        entries_.end());
    plain_ = entries_.size();
    std::move(patterns.begin(), patterns.end(), std::back_inserter(entries_));
    latest_ = 0;
    last_ = {};
}

} // namespace spell
