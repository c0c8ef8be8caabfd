// Many small items of one size out of few large blocks.
#include "kernels.h"

#include <algorithm>
#include <cstdlib>
#include <new>

ObjectPool::ObjectPool(uint32_t itemSize, uint32_t itemsPerBlock)
    : m_itemSize((std::max<uint32_t>(itemSize, sizeof(Link)) + 7) & ~7u), m_itemsPerBlock(itemsPerBlock) {}

ObjectPool::~ObjectPool() { releaseAll(); }

void *ObjectPool::allocate()
{
    if (!m_free) {
        // The first eight bytes of a block lead to the next block.
        char *block = static_cast<char *>(std::malloc(sizeof(Link) + size_t{m_itemSize} * m_itemsPerBlock));
        if (!block)
            return nullptr;
        m_blocks = new (block) Link{m_blocks};
        for (size_t i = m_itemsPerBlock; i-- > 0;)
            m_free = new (block + sizeof(Link) + i * m_itemSize) Link{m_free};
    }
    Link *item = m_free;
    m_free = item->next;
    return item;
}

void ObjectPool::release(void *item)
{
    if (item)
        m_free = new (item) Link{m_free};
}

void ObjectPool::releaseAll()
{
    while (m_blocks) {
        Link *block = m_blocks;
        m_blocks = block->next;
        std::free(block);
    }
    m_free = nullptr;
}

void PoolFreeAll(ObjectPool *pool) { pool->releaseAll(); }
