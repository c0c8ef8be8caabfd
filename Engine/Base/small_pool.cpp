// Pool for blocks of up to 128 bytes, in sixteen classes eight bytes apart.
//
// A class takes pages of about 20 kB and hands out their blocks in address order, given-back blocks first.
// When the last block of a class comes back, its pages go to the spare pages that all classes share.

#include <atomic>
#include <cstdint>
#include <cstdlib>

#include "Platform/threads_alone.h"
#include "baselib.h"

namespace {

constexpr int Step = 8, Classes = 16, LargestBlock = Step * Classes;
constexpr int PageSize = 20168;
constexpr int StringOverhead = 2; // a length byte before the text, its end behind it

struct Page {
    Page *next;
    uint64_t size_class;
    char blocks[PageSize - 2 * sizeof(void *)];
};

struct FreeBlock {
    FreeBlock *next;
};

struct SizeClass {
    FreeBlock *free = nullptr;
    char *fresh = nullptr, *fresh_end = nullptr; // blocks of the newest page that were never used
    Page *pages = nullptr;
    int used = 0;
    int page_count = 0;
};

struct Pool {
    SizeClass classes[Classes + 1];
    SizeClass isolated[Classes + 1];
    Page *spare = nullptr;
    int spare_count = 0, held_count = 0;
    std::atomic_flag busy = ATOMIC_FLAG_INIT;
};

constinit Pool pool; // static objects of other files use it while the library loads

// Costs nothing as long as the process has one thread.
class PoolLock {
public:
    PoolLock() : taken_(!platform::one_thread())
    {
        while (taken_ && pool.busy.test_and_set(std::memory_order_acquire)) {
        }
    }
    ~PoolLock()
    {
        if (taken_)
            pool.busy.clear(std::memory_order_release);
    }
    PoolLock(const PoolLock &) = delete;

private:
    bool taken_;
};

template <class... Values>
[[noreturn]] void fail(int line, int code, const char *format, Values... values)
{
    global_log.logger(format, values...);
    global_log.log_action(code, LOG_ERROR, nullptr, line);
    std::abort(); // an error report does not return
}

bool take_page(int size_class)
{
    Page *page = pool.spare;
    if (page) {
        pool.spare = page->next;
        --pool.spare_count;
    } else {
        page = static_cast<Page *>(std::malloc(sizeof(Page)));
        if (!page)
            return false;
    }
    ++pool.held_count;
    SizeClass &own = pool.classes[size_class];
    page->size_class = uint64_t(size_class);
    page->next = own.pages;
    own.pages = page;
    ++own.page_count;
    const int size = size_class * Step;
    own.fresh = page->blocks;
    own.fresh_end = page->blocks + sizeof(page->blocks) / size * size;
    return true;
}

// One spare page always stays, so that a single block taken and given back in a loop costs no heap call.
void give_pages_back(SizeClass &own)
{
    while (Page *page = own.pages) {
        own.pages = page->next;
        page->next = pool.spare;
        pool.spare = page;
        ++pool.spare_count;
        --pool.held_count;
    }
    own = SizeClass();
    if (pool.spare_count < pool.held_count)
        return;
    while (pool.spare_count > 1) {
        Page *page = pool.spare;
        pool.spare = page->next;
        --pool.spare_count;
        std::free(page);
    }
}

void push_free(SizeClass &to, void *block)
{
    auto *freed = static_cast<FreeBlock *>(block);
    freed->next = to.free;
    to.free = freed;
}

// Moves everything of one class record into another.
void merge(SizeClass &to, SizeClass &from, int size)
{
    while (Page *page = from.pages) {
        from.pages = page->next;
        page->next = to.pages;
        to.pages = page;
    }
    if (!to.free) {
        to.free = from.free;
    } else if (from.free) {
        FreeBlock *last = to.free;
        while (last->next)
            last = last->next;
        last->next = from.free;
    }
    if (to.fresh == to.fresh_end) {
        to.fresh = from.fresh;
        to.fresh_end = from.fresh_end;
    } else {
        for (; from.fresh != from.fresh_end; from.fresh += size)
            push_free(to, from.fresh);
    }
    to.used += from.used;
    to.page_count += from.page_count;
    from = SizeClass();
}

void reclaim()
{
    for (int c = 1; c <= Classes; ++c)
        merge(pool.classes[c], pool.isolated[c], c * Step);
}

int class_of(int size) { return (size + Step - 1) / Step; }

// Null when memory runs out.
void *take_block(int size)
{
    const PoolLock lock;
    const int size_class = class_of(size);
    SizeClass &own = pool.classes[size_class];
    if (FreeBlock *block = own.free) {
        own.free = block->next;
        ++own.used;
        return block;
    }
    if (own.fresh == own.fresh_end && !take_page(size_class))
        return nullptr;
    char *block = own.fresh;
    own.fresh += size_class * Step;
    ++own.used;
    return block;
}

// False when more blocks came back than were taken.
bool return_block(void *block, int size)
{
    const PoolLock lock;
    SizeClass &own = pool.classes[class_of(size)];
    if (own.used == 0) // the block had been set aside
        reclaim();
    if (own.used == 0)
        return false;
    push_free(own, block);
    if (--own.used == 0)
        give_pages_back(own);
    return true;
}

} // namespace

void *alloc_small(int size, const char *)
{
    if (size < 0)
        fail(__LINE__, 0, "Negative struct size requested:%d", size);
    if (size == 0) {
        check_structures();
        return nullptr;
    }
    const bool big = size > LargestBlock;
    void *block = big ? std::malloc(size_t(size)) : take_block(size);
    if (!block)
        fail(__LINE__, 999, big ? "Out of big memory in alloc_small" : "Out of memory for block in alloc_small");
    return block;
}

void free_small(void *block, int size, const char *)
{
    if (size < 0)
        fail(__LINE__, 0, "Negative struct size freed:%d", size);
    if (!block || size == 0)
        check_structures();
    else if (size > LargestBlock)
        std::free(block);
    else if (!return_block(block, size))
        fail(__LINE__, 0, "Negative number of structs of size %d in use", size);
}

char *alloc_str(int length)
{
    if (length < 0)
        fail(__LINE__, 0, "Negative string size requested:%d", length);
    if (length == 0) {
        check_structures();
        return nullptr;
    }
    const bool pooled = length + StringOverhead <= LargestBlock;
    auto *block = static_cast<char *>(pooled ? alloc_small(length + StringOverhead, "String")
                                             : std::malloc(size_t(length) + StringOverhead));
    if (!block)
        fail(__LINE__, 999, "Out of memory in alloc_str");
    block[0] = char(pooled ? length : 0);
    return block + 1;
}

void free_str(char *text)
{
    if (reinterpret_cast<uintptr_t>(text) % Step != 1)
        fail(__LINE__, 0, "Bad pointer passed to free_str");
    char *block = text - 1;
    if (block[0] == 0)
        std::free(block);
    else
        free_small(block, block[0] + StringOverhead, "String");
}

void check_structures()
{
    for (int c = 1; c <= Classes; ++c) {
        const SizeClass &own = pool.classes[c];
        if (own.used || own.pages) {
            global_log.logger("%d structs of size %d in use, %d pages", own.used, c * Step, own.page_count);
            global_log.log_action(0, LOG_NOTE, nullptr, __LINE__);
        }
    }
}

int get_used_memory()
{
    const PoolLock lock;
    int bytes = 0;
    for (int c = 1; c <= Classes; ++c)
        bytes += pool.classes[c].used * c * Step;
    return bytes;
}

void isolate_static_structures()
{
    const PoolLock lock;
    for (int c = 1; c <= Classes; ++c)
        merge(pool.isolated[c], pool.classes[c], c * Step);
}

void reclaim_static_structures()
{
    const PoolLock lock;
    reclaim();
}
