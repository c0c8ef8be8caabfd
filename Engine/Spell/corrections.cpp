#include "Spell/corrections.h"

#include <algorithm>

#include "chr.h"
#include "img.h"

namespace spell {
namespace {

constexpr char16_t SOFT_HYPHEN = 0xAD;

bool may_stand_in(const CZone *zone, uint16_t code)
{
    uint32_t sets = 0;
    return !zone || !zone->charsetMask || (!ChrIsChrenabledInSet(code, &sets) && sets & zone->charsetMask);
}

int doubt_of(const LETTER &letter) { return letter.doubt & LETTER_DOUBT_MASK; }

bool is_accepted(std::u16string word, const Accept &accept)
{
    std::erase(word, SOFT_HYPHEN);
    return accept(word);
}

// Words with one changed letter first, then with more. From the left, so that the last letters change soonest.
class Alternatives {
public:
    Alternatives(std::span<const LETTER> letters, uint8_t leastDoubt, const CZone *zone, std::u16string &word,
                 const Accept &accept)
        : word_(word), accept_(accept), others_(word.size())
    {
        for (size_t i = 0; i < letters.size(); ++i) {
            const uint16_t first = letters[i].alt1, second = letters[i].alt2;
            if (doubt_of(letters[i]) < leastDoubt || !first || first == CHR_REJECTED || !may_stand_in(zone, first))
                continue;
            add(i, first);
            if (second && second != CHR_REJECTED)
                add(i, second);
        }
    }

    bool search()
    {
        const size_t most = std::min<size_t>(MOST_CHANGES, word_.size() / 4 + 1);
        for (size_t changes = 1; changes <= most; ++changes)
            if (change(0, changes))
                return true;
        return false;
    }

private:
    // A long word with many doubtful letters has hundreds of thousands of readings; the likely ones come first.
    static constexpr int MOST_TRIED = 3000;
    static constexpr size_t MOST_CHANGES = 3;

    // Signs are left as they were read: nearly any word is known with another sign at its end, so worn ones would be changed
    // at random. Nor does a letter become a digit, as every number is known.
    void add(size_t place, uint16_t other)
    {
        const char16_t own = word_[place];
        if (ChrUIsAlNum(own) && ChrIsAlNum(other) && (ChrUIsDigit(own) || !ChrIsDigit(other)))
            others_[place] += I2U(other);
    }

    bool change(size_t from, size_t changes)
    {
        if (!changes)
            return tried_++ < MOST_TRIED && is_accepted(word_, accept_);
        for (size_t i = from; i < word_.size() && tried_ < MOST_TRIED; ++i) {
            const char16_t own = word_[i];
            for (char16_t other : others_[i]) {
                word_[i] = other;
                if (change(i + 1, changes - 1))
                    return true;
            }
            word_[i] = own;
        }
        return false;
    }

    std::u16string &word_;
    const Accept &accept_;
    std::vector<std::u16string> others_;
    int tried_ = 0;
};

} // namespace

bool correct_by_alternatives(std::span<const LETTER> letters, uint8_t leastDoubt, const CZone *zone,
                             std::u16string &word, const Accept &accept)
{
    return Alternatives(letters, leastDoubt, zone, word, accept).search();
}

bool correct_by_confusion(std::span<const LETTER> letters, uint8_t leastDoubt, const CZone &zone,
                          const std::u16string &word, int32_t recognitionModule, const Confusions &table,
                          const Accept &accept, Correction &correction)
{
    auto fits = [&](char16_t letter) { return may_stand_in(&zone, U2I(letter)); };
    for (size_t place = 0; place < word.size(); ++place)
        for (size_t taken = 1; taken <= 2 && place + taken <= word.size(); ++taken) {
            if (std::max(doubt_of(letters[place]), doubt_of(letters[place + taken - 1])) < leastDoubt)
                continue;
            const std::vector<std::u16string> *meant = table.meant(recognitionModule, word.substr(place, taken));
            for (size_t i = 0; meant && i < meant->size(); ++i) {
                const std::u16string &given = (*meant)[i];
                if (!std::all_of(given.begin(), given.end(), fits))
                    break;
                if (is_accepted(std::u16string(word).replace(place, taken, given), accept)) {
                    correction = {place, taken, given};
                    return true;
                }
            }
        }
    return false;
}

} // namespace spell
