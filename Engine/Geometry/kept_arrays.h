// Arrays of a measurement that the caller may keep: blocks of the program allocator.
#pragma once

#include "Ground/hand_out.h"

// Frees an array and says so in the record.
template <class Item>
void drop(Item *&array, int32_t &count)
{
    ZovMemFree(array);
    array = nullptr;
    count = 0;
}
