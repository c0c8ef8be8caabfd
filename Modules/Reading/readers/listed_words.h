// In small print letters run together, and the network reads "southem". A word that is in no list of the language becomes one
// that is where a letter or two make the difference, and the network gave those a chance, too.
#pragma once

#include "decoder.h"

namespace reading {

KnownAs known_as(const Model &model, std::u32string_view word);

// allowed: as decode() has them.
void prefer_listed_words(const Model &model, const Likelihoods &read, const std::vector<bool> &allowed,
                         std::vector<ReadSign> &signs);

// Tells where a word that is in no list makes two or three that are.
void find_joined_words(const Model &model, std::vector<ReadSign> &signs);

} // namespace reading
