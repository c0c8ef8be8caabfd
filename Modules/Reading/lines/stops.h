// What a full stop looks like beside its letters.
#pragma once

#include "lines/ink.h"

namespace reading {

struct Print {
    Box box;
    std::span<const Run> ink;
};

Print print_of(const Ink &ink, uint32_t blob);

// Pixels between two prints, in the rows of the first; INT_MAX where the other has no ink beside it.
int room_between(const Print &stop, const Print &other);

constexpr float ROOM = 0.15f; // from a stop to the foot of the next letter, in heights of a letter

// `next` is empty behind the last letter of a line.
bool is_stop(const Print &stop, const Print &last, const Print &next, int height, float leastRoom = ROOM);

} // namespace reading
