// Arrays for the caller of an exported function, who frees them with the program allocator.
#pragma once

#include <algorithm>
#include <vector>

#include "zovcore.h"

// No items give a null array.
template <class Item>
void hand_out(const std::vector<Item> &items, Item **array, int32_t *count)
{
    *array = nullptr;
    *count = 0;
    if (items.empty())
        return;
    auto *block = static_cast<Item *>(ZovMemAlloc(ZOV_MEM_PLAIN, items.size() * sizeof(Item)));
    if (!block)
        throw ZOV_NO_MEMORY;
    std::copy(items.begin(), items.end(), block);
    *array = block;
    *count = int32_t(items.size());
}
