// Many small items of one size out of few large blocks.
#include <algorithm>
#include <cstdlib>
#include <new>

#include "qvkit/kernels.h"

ObjectPool::ObjectPool(uint32_t itemSize, uint32_t itemsPerBlock)
    : itemSize_((std::max<uint32_t>(itemSize, sizeof(Link)) + 7) & ~7u), itemsPerBlock_(itemsPerBlock)
{
}

ObjectPool::~ObjectPool() { releaseAll(); }

void *ObjectPool::allocate()
{
    if (!free_) {
        // The first eight bytes of a block lead to the next block.
        char *block = static_cast<char *>(std::malloc(sizeof(Link) + size_t{itemSize_} * itemsPerBlock_));
        if (!block)
            return nullptr;
        blocks_ = new (block) Link{blocks_};
        for (size_t i = itemsPerBlock_; i-- > 0;)
            free_ = new (block + sizeof(Link) + i * itemSize_) Link{free_};
    }
    Link *item = free_;
    free_ = item->next;
    return item;
}

void ObjectPool::release(void *item)
{
    if (item)
        free_ = new (item) Link{free_};
}

void ObjectPool::releaseAll()
{
    while (blocks_) {
        Link *block = blocks_;
        blocks_ = block->next;
        std::free(block);
    }
    free_ = nullptr;
}

void PoolFreeAll(ObjectPool *pool) { pool->releaseAll(); }
