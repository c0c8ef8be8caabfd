// The answers to the words asked about lately, so that a page's words are looked up once.
//
// Words share places by their hash; the newer one stays. A word that is too long for a place is not kept.
#pragma once

#include <algorithm>
#include <cstring>
#include <string_view>
#include <vector>

#include "zovtypes.h"

namespace spell {

class WordCache {
public:
    WordCache() : m_places(Places) {}

    // Null when the word is not known.
    const bool *find(std::u16string_view word) const
    {
        const Place &place = m_places[place_of(word)];
        return place.length && word == std::u16string_view(place.word, place.length) ? &place.good : nullptr;
    }

    void keep(std::u16string_view word, bool good)
    {
        Place &place = m_places[place_of(word)];
        if (word.size() > std::size(place.word))
            return;
        place.length = uint8_t(word.size());
        place.good = good;
        word.copy(place.word, word.size());
    }

private:
    static constexpr size_t Places = 2048;
    struct Place {
        uint8_t length = 0;
        bool good;
        char16_t word[31]; // fills a cache line
    };

    static size_t place_of(std::u16string_view word)
    {
        uint64_t hash = 0;
        for (char16_t letter : word)
            hash = (hash ^ letter) * 0x9E3779B97F4A7C15u;
        return hash >> 53;
    }

    std::vector<Place> m_places;
};

} // namespace spell
