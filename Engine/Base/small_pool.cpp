// Pool for blocks of up to 128 bytes, in sixteen classes eight bytes apart.
//
// A class takes pages of about 20 kB and hands out their blocks in address order, given-back blocks first.
// When the last block of a class comes back, its pages go to the spare pages that all classes share.

#include <cstdint>
#include <cstdlib>
#include <iterator>

#include "Platform/forks.h"
#include "Platform/locks.h"
#include "Platform/threads_alone.h"
#include "qvkit/baselib.h"

namespace {

constexpr int STEP = 8, CLASSES = 16, LARGEST_BLOCK = STEP * CLASSES;
constexpr int PAGE_SIZE = 20168;
constexpr int STRING_OVERHEAD = 2; // a length byte before the text, its end behind it

struct Page {
    Page *next;
    uint64_t sizeClass;
    char blocks[PAGE_SIZE - 2 * sizeof(void *)];
};

struct FreeBlock {
    FreeBlock *next;
};

struct SizeClass {
    FreeBlock *free = nullptr;
    char *fresh = nullptr, *freshEnd = nullptr; // blocks of the newest page that were never used
    Page *pages = nullptr;
    int used = 0;
    int pageCount = 0;
};

struct Pool {
    SizeClass classes[CLASSES + 1];
    SizeClass isolated[CLASSES + 1];
    Page *spare = nullptr;
    int spareCount = 0, heldCount = 0;
    platform::Mutex mutex;
};

constinit Pool pool; // static objects of other files use it while the library loads

[[maybe_unused]] const bool childrenFindItWhole = [] {
    platform::around_forks([] { pool.mutex.lock(); }, [] { pool.mutex.unlock(); }, [] { pool.mutex.unlock(); });
    return true;
}();

// Costs nothing as long as the process has one thread.
class PoolLock {
public:
    PoolLock() : taken_(!platform::one_thread())
    {
        if (taken_)
            pool.mutex.lock();
    }
    ~PoolLock()
    {
        if (taken_)
            pool.mutex.unlock();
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

bool take_page(int sizeClass)
{
    Page *page = pool.spare;
    if (page) {
        pool.spare = page->next;
        --pool.spareCount;
    } else {
        page = static_cast<Page *>(std::malloc(sizeof(Page)));
        if (!page)
            return false;
    }
    ++pool.heldCount;
    SizeClass &own = pool.classes[sizeClass];
    page->sizeClass = uint64_t(sizeClass);
    page->next = own.pages;
    own.pages = page;
    ++own.pageCount;
    const int size = sizeClass * STEP;
    own.fresh = page->blocks;
    own.freshEnd = page->blocks + sizeof(page->blocks) / size * size;
    return true;
}

// One spare page always stays, so that a single block taken and given back in a loop costs no heap call.
void give_pages_back(SizeClass &own)
{
    while (Page *page = own.pages) {
        own.pages = page->next;
        page->next = pool.spare;
        pool.spare = page;
        ++pool.spareCount;
        --pool.heldCount;
    }
    own = SizeClass();
    if (pool.spareCount < pool.heldCount)
        return;
    while (pool.spareCount > 1) {
        Page *page = pool.spare;
        pool.spare = page->next;
        --pool.spareCount;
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
    if (to.fresh == to.freshEnd) {
        to.fresh = from.fresh;
        to.freshEnd = from.freshEnd;
    } else {
        for (; from.fresh != from.freshEnd; from.fresh += size)
            push_free(to, from.fresh);
    }
    to.used += from.used;
    to.pageCount += from.pageCount;
    from = SizeClass();
}

void reclaim()
{
    for (int c = 1; c <= CLASSES; ++c)
        merge(pool.classes[c], pool.isolated[c], c * STEP);
}

bool is_set_aside(const char *block, int sizeClass)
{
    const Page *page = pool.isolated[sizeClass].pages;
    while (page && !(page->blocks <= block && block < std::end(page->blocks)))
        page = page->next;
    return page != nullptr;
}

int class_of(int size) { return (size + STEP - 1) / STEP; }

// Null when memory runs out.
void *take_block(int size)
{
    const PoolLock lock;
    const int sizeClass = class_of(size);
    SizeClass &own = pool.classes[sizeClass];
    if (FreeBlock *block = own.free) {
        own.free = block->next;
        ++own.used;
        return block;
    }
    if (own.fresh == own.freshEnd && !take_page(sizeClass))
        return nullptr;
    char *block = own.fresh;
    own.fresh += sizeClass * STEP;
    ++own.used;
    return block;
}

// False when more blocks came back than were taken.
bool return_block(void *block, int size)
{
    const PoolLock lock;
    SizeClass &own = pool.classes[class_of(size)];
    if (is_set_aside(static_cast<char *>(block), class_of(size)))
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
    const bool big = size > LARGEST_BLOCK;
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
    else if (size > LARGEST_BLOCK)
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
    const bool pooled = length + STRING_OVERHEAD <= LARGEST_BLOCK;
    auto *block = static_cast<char *>(pooled ? alloc_small(length + STRING_OVERHEAD, "String")
                                             : std::malloc(size_t(length) + STRING_OVERHEAD));
    if (!block)
        fail(__LINE__, 999, "Out of memory in alloc_str");
    block[0] = char(pooled ? length : 0);
    return block + 1;
}

void free_str(char *text)
{
    if (reinterpret_cast<uintptr_t>(text) % STEP != 1)
        fail(__LINE__, 0, "Bad pointer passed to free_str");
    char *block = text - 1;
    if (block[0] == 0)
        std::free(block);
    else
        free_small(block, block[0] + STRING_OVERHEAD, "String");
}

void check_structures()
{
    for (int c = 1; c <= CLASSES; ++c) {
        const SizeClass &own = pool.classes[c];
        if (own.used || own.pages) {
            global_log.logger("%d structs of size %d in use, %d pages", own.used, c * STEP, own.pageCount);
            global_log.log_action(0, LOG_NOTE, nullptr, __LINE__);
        }
    }
}

int get_used_memory()
{
    const PoolLock lock;
    int bytes = 0;
    for (int c = 1; c <= CLASSES; ++c)
        bytes += pool.classes[c].used * c * STEP;
    return bytes;
}

void isolate_static_structures()
{
    const PoolLock lock;
    for (int c = 1; c <= CLASSES; ++c)
        merge(pool.isolated[c], pool.classes[c], c * STEP);
}

void reclaim_static_structures()
{
    const PoolLock lock;
    reclaim();
}
