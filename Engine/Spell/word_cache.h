// The answers to the words asked about lately, so that a page's words are looked up once.
//
// Words share places by their hash; the newer one stays. A word that is too long for a place is not kept.
#pragma once

#include <array>
#include <cstring>
#include <string_view>

#include "zovtypes.h"

namespace spell {

class WordCache {
public:
    // Where a word would stand.
    struct Place {
        uint8_t length = 0;
        bool good;
        char16_t word[15]; // two places fill a cache line

        bool holds(std::u16string_view other) const { return length && other == std::u16string_view(word, length); }
        void keep(std::u16string_view newer, bool isGood)
        {
            if (newer.size() > std::size(word))
                return;
            length = uint8_t(newer.size());
            good = isGood;
            newer.copy(word, length);
        }
    };

    Place &place_of(std::u16string_view word)
    {
        constexpr uint64_t ODD = 0x9E3779B97F4A7C15u;
        uint64_t hash = word.size();
        for (; word.size() >= 4; word.remove_prefix(4)) {
            uint64_t four;
            std::memcpy(&four, word.data(), sizeof four);
            hash = (hash ^ four) * ODD;
            hash ^= hash >> 32;
        }
        for (char16_t letter : word)
            hash = hash << 16 ^ letter ^ hash >> 48;
        return places_[hash * ODD >> (64 - BITS)];
    }

private:
    static constexpr int BITS = 11; // a page has some hundred different words

    std::array<Place, size_t(1) << BITS> places_{};
};

} // namespace spell
