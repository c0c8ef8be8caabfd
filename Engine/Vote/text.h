// The characters of objects, where they lie in their result.
#pragma once

#include <algorithm>
#include <span>

#include "qvkit/vote.h"

namespace voting {

using Codes = std::span<const uint16_t>; // internal codes

inline Codes text_of(const CVoteRes &result, uint32_t first, uint32_t count)
{
    const CVStrI text = result.GetStringIndex(first, count);
    return {result.GetString(text), text.length};
}

inline bool same(Codes a, Codes b) { return std::equal(a.begin(), a.end(), b.begin(), b.end()); }

} // namespace voting
