// What a converter module answers when it is asked for its formats, and the format that a host has chosen. Each family of
// modules has a table of its own; its rows begin with the name shown to people, the code and the ending.
#pragma once

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <span>
#include <string>

#include "convmodule.h"

constexpr size_t LONGEST_ANSWER = 512;

template <class Offer>
int32_t tell_offer(std::span<const Offer> offers, uint32_t what, uint32_t index, char *text)
{
    if (what == CONV_COUNT)
        return int32_t(offers.size());
    if (index >= offers.size() || !text)
        return 0;
    const Offer &offer = offers[index];
    const std::string missing = what == CONV_MISSING && offer.missing ? offer.missing() : "";
    const char *answer = what == CONV_NAME        ? offer.name
                         : what == CONV_CODE      ? offer.code
                         : what == CONV_EXTENSION ? offer.extension
                                                  : missing.c_str();
    std::snprintf(text, LONGEST_ANSWER, "%s", answer);
    return 0;
}

// Null for a code that the module does not know.
template <class Offer>
const Offer *find_offer(std::span<const Offer> offers, const char *code)
{
    const auto found =
        std::find_if(offers.begin(), offers.end(), [=](const Offer &known) { return !std::strcmp(known.code, code); });
    return found == offers.end() ? nullptr : &*found;
}
