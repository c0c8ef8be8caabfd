// What an amount is, for all corrections that ask: figures, a point or a comma, and two figures for the cents, as "12.50"
// and "1,250.80".
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "print/zones.h"

namespace reading {

struct Amount {
    static constexpr size_t CENTS = 2;

    size_t first, mark; // places in its line: of the first figure, and of the point or comma
    size_t end() const { return mark + 1 + CENTS; }
};

// What may be wrong with one.
struct Misread {
    std::u16string_view figures = {}; // letters that may be some
    bool spaces = false;              // "4. 00" and "4.0 0"
};

// The amount with this mark before its cents; "1.250.80" and "11.30.15" are none.
std::optional<Amount> amount_at(std::span<const ReadLetter> line, size_t mark, const Misread &misread = {});

// "from 11.30 to 14.30": text goes on behind it. Hours are written so, and do not tell how a page writes its amounts.
bool is_in_sentence(const ReadLine &line, const Amount &amount);

// "4. 00" and "4.0 0": a till gives the point no more room than a figure, where a space would have its own. But "2. 40 WASHERS" stands
// in a list.
bool has_false_spaces(const ReadLine &line, const Amount &amount);

} // namespace reading
