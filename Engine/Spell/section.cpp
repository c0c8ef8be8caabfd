#include "Spell/section.h"

#include <algorithm>
#include <bit>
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

const LowerCase &lower_case()
{
    static const LowerCase &table = *new LowerCase;
    return table;
}

// Below 0, 0 or above 0, as the words stand in the alphabet without regard to case.
int compare(std::u16string_view a, std::u16string_view b)
{
    const LowerCase &lower = lower_case();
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

// The same for words that differ in case alone.
uint32_t hash_of(std::u16string_view word)
{
    const LowerCase &lower = lower_case();
    uint64_t hash = word.size();
    for (char16_t letter : word)
        hash = (hash ^ lower.of[letter]) * 0x9E3779B97F4A7C15u;
    return uint32_t(hash >> 32);
}

// A word to be sorted. Most are told apart by their first letters, without a look at the entry itself.
struct Sorted {
    uint64_t letters[3];
    Entry *entry;

    explicit Sorted(Entry &entry) : letters{}, entry(&entry)
    {
        constexpr size_t IN_EACH = 4;
        for (size_t i = 0; i < std::size(letters) * IN_EACH; ++i) {
            const uint64_t letter = i < entry.word.size() ? lower_case().of[entry.word[i]] : 0;
            letters[i / IN_EACH] = letters[i / IN_EACH] << 16 | letter;
        }
    }
    bool operator<(const Sorted &other) const
    {
        for (size_t i = 0; i < std::size(letters); ++i)
            if (letters[i] != other.letters[i])
                return letters[i] < other.letters[i];
        return comes_before(entry->word, other.entry->word);
    }
};

const Entry DELETED; // leaves no gap in the index

} // namespace

void WordIndex::reset(size_t count)
{
    places_.assign(std::bit_ceil(2 * count + 16), {});
    used_ = 0;
}

void WordIndex::put(Place place)
{
    size_t i = first(place.hash);
    while (places_[i].entry)
        i = (i + 1) & (places_.size() - 1);
    places_[i] = place;
    ++used_;
}

void WordIndex::make_room()
{
    if (2 * (used_ + 1) <= places_.size())
        return;
    std::vector<Place> old = std::move(places_);
    std::erase_if(old, [](const Place &place) { return !place.entry || place.entry == &DELETED; });
    reset(old.size());
    for (const Place &place : old)
        put(place);
}

bool WordIndex::add_new(const Entry &entry)
{
    make_room();
    const uint32_t hash = hash_of(entry.word);
    size_t i = first(hash);
    for (; places_[i].entry; i = (i + 1) & (places_.size() - 1))
        if (places_[i].hash == hash && places_[i].entry->word == entry.word)
            return false;
    places_[i] = {hash, &entry};
    ++used_;
    return true;
}

void WordIndex::remove(const Entry &entry)
{
    for (size_t i = first(hash_of(entry.word)); places_[i].entry; i = (i + 1) & (places_.size() - 1))
        if (places_[i].entry == &entry) {
            places_[i].entry = &DELETED;
            return;
        }
}

const Entry *WordIndex::find(std::u16string_view word) const
{
    const Entry *found = nullptr;
    if (places_.empty())
        return nullptr;
    const uint32_t hash = hash_of(word);
    for (size_t i = first(hash); places_[i].entry; i = (i + 1) & (places_.size() - 1)) {
        const Place &place = places_[i];
        if (place.hash != hash || place.entry == &DELETED || compare(place.entry->word, word))
            continue;
        if (place.entry->word == word)
            return place.entry;
        found = place.entry;
    }
    return found;
}

bool Entry::fits() const
{
    constexpr size_t MOST_BYTES = 4080;
    constexpr std::u16string_view SECTION_END = u"\x0A0D\x0909";
    auto isPlain = [&](const std::u16string &text) {
        return text.find(SECTION_END) == text.npos && text.find(u'\0') == text.npos;
    };
    return (word.size() + 1 + replacement.size() + 1) * sizeof(char16_t) + sizeof attributes <= MOST_BYTES &&
           isPlain(word) && isPlain(replacement);
}

Section::Entries::const_iterator Section::place_of(std::u16string_view word) const
{
    return std::lower_bound(
        entries_.begin(), entries_.begin() + ptrdiff_t(plain_), word,
        [](const auto &entry, std::u16string_view other) { return comes_before(entry->word, other); });
}

size_t Section::find(std::u16string_view word, uint32_t attributes) const
{
    sort();
    if (!(attributes & Entry::IS_PATTERN)) {
        size_t place = size_t(place_of(word) - entries_.begin());
        return place < plain_ && entries_[place]->word == word ? place : size();
    }
    auto same = [&](const auto &entry) { return entry->attributes == attributes && entry->word == word; };
    return size_t(std::find_if(entries_.begin() + ptrdiff_t(plain_), entries_.end(), same) - entries_.begin());
}

const Entry *Section::match(std::u16string_view word, bool sameCase) const
{
    const Entry *known = index_.find(word);
    if (known && (!sameCase || known->word == word))
        return known;
    auto matches = [&](const Entry *entry) { return entry->pattern->matches(word, sameCase); };
    auto pattern = std::find_if(entries_.begin() + ptrdiff_t(plain_), entries_.end(), matches);
    return pattern == entries_.end() ? nullptr : *pattern;
}

uint32_t Section::check(std::u16string_view word, bool sameCase) const
{
    const Entry *found = match(word, sameCase);
    std::lock_guard lock(lastMutex_);
    last_.entry = found;
    if (!found)
        return CHK_REJECTED;
    last_.word = word;
    return found->is_pattern() ? CHK_FOUND : CHK_FOUND_USER;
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
    if (vacant_.empty())
        vacant_.push_back(&store_.emplace_back());
    Entry &added = *vacant_.back();
    vacant_.pop_back();
    added = std::move(entry);
    const auto at = entries_.insert(place, &added); // may move the others
    latest_ = size_t(at - entries_.begin());
    if (!added.is_pattern()) {
        index_.add_new(added);
        ++plain_;
    }
    last_ = {};
    return ZOV_OK;
}

ZOVERR Section::remove(std::u16string_view word, uint32_t attributes)
{
    size_t place = find(word, attributes);
    if (place == size())
        return ZOV_SPELL_WORD_REFUSED;
    last_ = {};
    Entry &removed = *entries_[place];
    if (!removed.is_pattern()) {
        index_.remove(removed);
        --plain_;
    }
    removed = {};
    vacant_.push_back(&removed);
    entries_.erase(entries_.begin() + ptrdiff_t(place));
    return entries_.empty() ? ZOV_SPELL_NO_MORE : ZOV_OK;
}

void Section::sort() const
{
    if (isSorted_)
        return;
    std::lock_guard lock(lastMutex_);
    if (isSorted_)
        return;
    std::vector<Sorted> words;
    words.reserve(plain_);
    for (size_t i = 0; i < plain_; ++i)
        words.emplace_back(*entries_[i]);
    std::sort(words.begin(), words.end());
    std::transform(words.begin(), words.end(), entries_.begin(), [](const Sorted &word) { return word.entry; });
    isSorted_ = true;
}

void Section::fill(std::deque<Entry> entries)
{
    store_ = std::move(entries);
    vacant_.clear();
    entries_.clear();
    index_.reset(store_.size());
    std::vector<Entry *> patterns;
    std::set<std::pair<uint32_t, std::u16string_view>> known;
    entries_.reserve(store_.size());
    for (Entry &entry : store_) {
        if (!entry.is_pattern()) {
            if (index_.add_new(entry))
                entries_.push_back(&entry);
        } else if (known.emplace(entry.attributes, entry.word).second) {
            entry.pattern = std::make_unique<Pattern>(entry.word);
            patterns.push_back(&entry);
        }
    }
    plain_ = entries_.size();
    isSorted_ = false;
    entries_.insert(entries_.end(), patterns.begin(), patterns.end());
    latest_ = 0;
    last_ = {};
}

} // namespace spell
