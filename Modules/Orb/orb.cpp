// The entries of the ORB module. orbmodule.h describes the file.
//
// A page that is read is unpacked whole at its first line, one that is written is packed whole when it is closed.
#include <algorithm>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>

#include "Platform/locks.h"
#include "orbmodule.h"
#include "page_data.h"
#include "zovfile.h"

namespace {

constexpr uint32_t HEAD_SIZE = 8, FIRST_LINK = 4, PAGE_HEAD = 7 * 4;
constexpr uint32_t MOST_PAGES = 65535;

void put32(uint8_t *to, uint32_t value)
{
    for (int i = 0; i < 4; ++i)
        to[i] = uint8_t(value >> 8 * i);
}
uint32_t get32(const uint8_t *from)
{
    return uint32_t(from[0]) | uint32_t(from[1]) << 8 | uint32_t(from[2]) << 16 | uint32_t(from[3]) << 24;
}

class OrbFile {
public:
    OrbFile(const char *path, int32_t mode) { isOpen_ = ZovOpen(path, mode, &handle_) == ZOV_OK; }
    ~OrbFile() { close(); }
    OrbFile(const OrbFile &) = delete;
    OrbFile &operator=(const OrbFile &) = delete;

    bool is_open() const { return isOpen_; }
    bool close()
    {
        const bool closed = !isOpen_ || ZovClose(handle_) == ZOV_OK;
        isOpen_ = false;
        return closed;
    }
    bool read(uint32_t position, void *buffer, uint32_t size) const
    {
        uint32_t done = 0;
        return position <= INT32_MAX && ZovSeek(handle_, int32_t(position), ZOV_FROM_START) == ZOV_OK &&
               ZovRead(handle_, buffer, size, &done) == ZOV_OK && done == size;
    }
    bool write(uint32_t position, const void *data, uint32_t size) const
    {
        uint32_t done = 0;
        return position <= INT32_MAX && ZovSeek(handle_, int32_t(position), ZOV_FROM_START) == ZOV_OK &&
               ZovWrite(handle_, data, size, &done) == ZOV_OK && done == size;
    }
    uint32_t size() const
    {
        uint32_t size = 0;
        return ZovGetFileSize(handle_, &size) == ZOV_OK ? size : 0;
    }

    bool create() const
    {
        const uint8_t head[HEAD_SIZE] = {'K', 'o', 'P', 1};
        return write(0, head, HEAD_SIZE);
    }
    // Pages lie one behind the other, so a link that leads back is damage. A page that the file ends before counts, so that
    // its loss is noticed.
    bool find_pages()
    {
        uint8_t head[HEAD_SIZE];
        if (!read(0, head, HEAD_SIZE) || std::memcmp(head, "KoP\1", 4) != 0)
            return false;
        pages.clear();
        lastLink = FIRST_LINK;
        uint8_t link[4] = {};
        for (uint32_t at = get32(head + FIRST_LINK); at > lastLink && pages.size() < MOST_PAGES && !isCut;
             at = get32(link)) {
            pages.push_back(at);
            lastLink = at;
            isCut = !read(at, link, 4);
        }
        return true;
    }

    std::vector<uint32_t> pages; // where they lie
    uint32_t lastLink = 0;       // where the next one's position goes
    bool isCut = false;          // the last page is lost

private:
    uint32_t handle_ = 0;
    bool isOpen_ = false;
};

struct OrbPage {
    std::shared_ptr<OrbFile> file;
    PageShape shape{};
    uint32_t dataStart = 0, dataSize = 0;
    Bytes pixels;
    uint32_t lines = 0; // in pixels; the others are lost
    bool isNew = false;

    bool load()
    {
        if (!pixels.empty())
            return true;
        Bytes data(std::min(dataSize, file->size() - std::min(dataStart, file->size())));
        if (data.empty() || !file->read(dataStart, data.data(), uint32_t(data.size())))
            return false;
        lines = unpack(shape, data, pixels);
        return true;
    }
    bool save() const
    {
        const Bytes data = packed(shape, pixels);
        const uint32_t at = file->size();
        if (data.empty() || uint64_t(at) + PAGE_HEAD + data.size() > INT32_MAX)
            return false;
        uint8_t head[PAGE_HEAD] = {};
        const uint32_t words[] = {
            0, shape.type, shape.code, shape.width, shape.height, shape.resolution, uint32_t(data.size())};
        for (size_t i = 0; i < std::size(words); ++i)
            put32(head + 4 * i, words[i]);
        uint8_t link[4];
        put32(link, at);
        return file->write(at, head, PAGE_HEAD) && file->write(at + PAGE_HEAD, data.data(), uint32_t(data.size())) &&
               file->write(file->lastLink, link, 4) && file->find_pages();
    }
};

// A bitmap of this size could come out of so little data.
bool is_possible(const PageShape &page, uint32_t dataSize)
{
    constexpr uint64_t BEST_RATIO = 1100;
    return page.type >= ORB_BITS && page.type <= ORB_COLOR && page.width && page.height && page.code <= 100 &&
           page.bytes() <= INT32_MAX && (page.code ? page.width <= 65500 && page.height <= 65500 : true) &&
           page.bytes() / BEST_RATIO <= dataSize;
}

// What handles stand for.
template <class Thing>
class Handles {
public:
    uint32_t add(std::shared_ptr<Thing> thing)
    {
        const std::lock_guard lock(mutex_);
        things_[++last_] = std::move(thing);
        return last_;
    }
    std::shared_ptr<Thing> find(uint32_t handle)
    {
        const std::lock_guard lock(mutex_);
        const auto found = things_.find(handle);
        return found == things_.end() ? nullptr : found->second;
    }
    std::shared_ptr<Thing> take(uint32_t handle)
    {
        const std::lock_guard lock(mutex_);
        const auto found = things_.extract(handle);
        return found ? found.mapped() : nullptr;
    }

private:
    platform::Mutex mutex_;
    std::map<uint32_t, std::shared_ptr<Thing>> things_;
    uint32_t last_ = 0;
};
Handles<OrbFile> files;
Handles<OrbPage> pages;

// No exception leaves the module.
template <class Result, class Work>
Result guarded(Result failure, Work &&work) noexcept
{
    try {
        return work();
    } catch (...) {
        return failure;
    }
}

// Copies `count` bits; the target's other bits stay.
void copy_bits(const uint8_t *from, size_t fromBit, uint8_t *to, size_t toBit, size_t count)
{
    if (fromBit % 8 == 0 && toBit % 8 == 0) {
        std::memcpy(to + toBit / 8, from + fromBit / 8, count / 8);
        fromBit += count / 8 * 8;
        toBit += count / 8 * 8;
        count %= 8;
    }
    for (; count; --count, ++fromBit, ++toBit) {
        const unsigned mask = 0x80u >> toBit % 8;
        const bool bit = from[fromBit / 8] >> (7 - fromBit % 8) & 1;
        to[toBit / 8] = uint8_t(bit ? to[toBit / 8] | mask : to[toBit / 8] & ~mask);
    }
}

bool lies_in(const RECT *area, const PageShape &page)
{
    return area && area->left >= 0 && area->top >= 0 && area->left < area->right && area->top < area->bottom &&
           uint32_t(area->right) <= page.width && uint32_t(area->bottom) <= page.height;
}

} // namespace

#define ENTRY extern "C" __attribute__((visibility("default")))

ENTRY uint32_t ORBAPI_FileOpen(const char *path, uint32_t access, ORBOPEN *)
{
    return guarded(ORB_NONE, [&] {
        auto file = std::make_shared<OrbFile>(path, access & ORB_WRITE ? ZOV_READ_WRITE : ZOV_READ);
        return file->is_open() && file->find_pages() ? files.add(std::move(file)) : ORB_NONE;
    });
}

ENTRY uint32_t ORBAPI_FileCreate(const char *path)
{
    return guarded(ORB_NONE, [&] {
        auto file = std::make_shared<OrbFile>(path, ZOV_READ_WRITE_CREATE);
        return file->is_open() && file->create() && file->find_pages() ? files.add(std::move(file)) : ORB_NONE;
    });
}

ENTRY int32_t ORBAPI_FileClose(uint32_t handle)
{
    return guarded(0, [&]() -> int32_t {
        const auto file = files.take(handle);
        return file && file->close();
    });
}

ENTRY int32_t ORBAPI_FileGetInfo(uint32_t handle, ORBFILE *record)
{
    const auto file = files.find(handle);
    if (file)
        record->pages = uint32_t(file->pages.size());
    return file != nullptr;
}

ENTRY uint32_t ORBAPI_PageOpen(uint32_t handle, uint32_t number, uint32_t)
{
    return guarded(ORB_NONE, [&] {
        const auto file = files.find(handle);
        uint8_t head[PAGE_HEAD];
        if (!file || number < 1 || number > file->pages.size() || !file->read(file->pages[number - 1], head, PAGE_HEAD))
            return ORB_NONE;
        auto page = std::make_shared<OrbPage>();
        page->file = file;
        page->shape = {get32(head + 4), get32(head + 8), get32(head + 12), get32(head + 16), get32(head + 20)};
        page->dataStart = file->pages[number - 1] + PAGE_HEAD;
        page->dataSize = get32(head + 24);
        return is_possible(page->shape, page->dataSize) ? pages.add(std::move(page)) : ORB_NONE;
    });
}

ENTRY uint32_t ORBAPI_PageAddToFile(uint32_t handle, uint32_t, uint8_t code, uint32_t width, uint32_t height,
                                    uint32_t resolution, uint32_t type)
{
    return guarded(ORB_NONE, [&] {
        auto page = std::make_shared<OrbPage>();
        page->file = files.find(handle);
        page->shape = {type, type == ORB_BITS ? 0u : code, width, height, resolution};
        page->isNew = true;
        if (!page->file || page->file->isCut || !is_possible(page->shape, UINT32_MAX))
            return ORB_NONE;
        page->pixels.assign(size_t(page->shape.bytes()), type == ORB_BITS ? 0 : 0xFF);
        return pages.add(std::move(page));
    });
}

ENTRY int32_t ORBAPI_PageClose(uint32_t handle)
{
    return guarded(0, [&]() -> int32_t {
        const auto page = pages.take(handle);
        return page && (!page->isNew || page->save());
    });
}

ENTRY int32_t ORBAPI_PageGetInfo(uint32_t handle, ORBPAGE *record)
{
    const auto page = pages.find(handle);
    if (page) {
        record->width = page->shape.width;
        record->height = page->shape.height;
        record->resolution = page->shape.resolution;
        record->type = page->shape.type;
    }
    return page != nullptr;
}

ENTRY int32_t ORBAPI_PageReadImage(uint32_t handle, uint32_t, const RECT *area, void *pixels, uint32_t *lineBytes)
{
    return guarded(0, [&]() -> int32_t {
        const auto page = pages.find(handle);
        if (!page || !lies_in(area, page->shape) || !page->load() || uint32_t(area->bottom) > page->lines)
            return 0;
        const size_t bits = page->shape.bits_per_pixel(), count = size_t(area->right - area->left) * bits;
        auto *to = static_cast<uint8_t *>(pixels);
        for (int32_t y = area->top; y < area->bottom; ++y, to += *lineBytes)
            copy_bits(&page->pixels[size_t(y) * page->shape.line_bytes()], size_t(area->left) * bits, to, 0, count);
        return 1;
    });
}

ENTRY int32_t ORBAPI_PageWriteToImage(uint32_t handle, uint32_t, const RECT *area, void *pixels, uint32_t *lineBits)
{
    return guarded(0, [&]() -> int32_t {
        const auto page = pages.find(handle);
        if (!page || !page->isNew || !lies_in(area, page->shape))
            return 0;
        const size_t bits = page->shape.bits_per_pixel(), count = size_t(area->right - area->left) * bits;
        const auto *from = static_cast<const uint8_t *>(pixels);
        for (int32_t y = area->top; y < area->bottom; ++y, from += (*lineBits + 7) / 8)
            copy_bits(from, 0, &page->pixels[size_t(y) * page->shape.line_bytes()], size_t(area->left) * bits, count);
        return 1;
    });
}
