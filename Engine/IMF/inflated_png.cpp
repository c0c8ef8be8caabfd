#include "IMF/inflated_png.h"

#include <algorithm>
#include <cstring>
#include <libdeflate.h>

#include "IMF/png_filters.h"
#include "zovcore.h"

namespace {

constexpr size_t SIGNATURE = 8, FRAME = 12; // of a chunk: length, name, checksum
constexpr size_t MOST_BYTES = 64 << 20;     // larger pages are read piece by piece

bool is_named(const uint8_t *chunk, const char *name) { return std::memcmp(chunk + 4, name, 4) == 0; }

// Of the inflated pixels. Without a size where that is not so simple.
struct Lines {
    size_t size = 0;      // of all, each with its filter
    size_t lineBytes = 0; // without it
    int bytesPerPixel = 1;
};

Lines lines_of(const uint8_t *header)
{
    constexpr uint8_t CHANNELS[] = {1, 0, 3, 1, 2, 0, 4};
    const uint64_t width = high32(header), height = high32(header + 4);
    const uint8_t depth = header[8], type = header[9], interlaced = header[12];
    if (interlaced || type >= sizeof CHANNELS || width > INT32_MAX || height > INT32_MAX)
        return {};
    const int bitsPerPixel = CHANNELS[type] * depth;
    const uint64_t lineBytes = (width * uint64_t(bitsPerPixel) + 7) / 8, size = height * (1 + lineBytes);
    return size <= MOST_BYTES ? Lines{size_t(size), size_t(lineBytes), std::max(1, bitsPerPixel / 8)} : Lines{};
}

// The compressed pixels, put together at their first place; all before them goes to `head`. Empty when anything is wrong.
std::span<uint8_t> take_pixels(std::span<uint8_t> file, std::vector<uint8_t> &head)
{
    uint8_t *first = nullptr, *end = nullptr;
    for (size_t at = SIGNATURE; at + FRAME <= file.size();) {
        uint8_t *const chunk = file.data() + at;
        const size_t length = high32(chunk);
        if (length > file.size() - at - FRAME ||
            libdeflate_crc32(0, chunk + 4, length + 4) != high32(chunk + 8 + length))
            return {};
        if (is_named(chunk, "IDAT")) {
            if (!first) {
                head.assign(file.data(), chunk);
                first = end = chunk;
            }
            end = std::copy_n(chunk + 8, length, end);
        } else if (first) {
            return {first, end};
        }
        at += FRAME + length;
    }
    return {};
}

} // namespace

void InflatedPng::Free::operator()(uint8_t *block) const { ZovMemFree(block); }

InflatedPng::Block InflatedPng::allocate(size_t size)
{
    return Block(static_cast<uint8_t *>(ZovMemAlloc(ZOV_MEM_PLAIN, size)));
}

std::unique_ptr<InflatedPng> InflatedPng::of(ByteFile &file)
{
    const size_t size = file.limit();
    if (size < SIGNATURE + FRAME + 13 || size > MOST_BYTES)
        return nullptr;
    const Block bytes = allocate(size);
    if (!bytes)
        return nullptr;
    file.seek(0);
    if (file.read_some(bytes.get(), size) != size)
        return nullptr;
    std::unique_ptr<InflatedPng> png(new InflatedPng);
    return png->inflate({bytes.get(), size}) ? std::move(png) : nullptr;
}

bool InflatedPng::inflate(std::span<uint8_t> file)
{
    const Lines lines = is_named(file.data() + SIGNATURE, "IHDR") ? lines_of(file.data() + SIGNATURE + 8) : Lines();
    const std::span<uint8_t> compressed = lines.size ? take_pixels(file, head_) : std::span<uint8_t>();
    if (compressed.empty())
        return false;
    pixels_ = allocate(lines.size);
    const std::unique_ptr<libdeflate_decompressor, void (*)(libdeflate_decompressor *)> inflater(
        libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
    if (!pixels_ || !inflater ||
        libdeflate_zlib_decompress(inflater.get(), compressed.data(), compressed.size(), pixels_.get(), lines.size,
                                   nullptr) != LIBDEFLATE_SUCCESS ||
        !take_off_filters({pixels_.get(), lines.size}, lines.lineBytes, lines.bytesPerPixel))
        return false;
    store(lines.size);
    return true;
}

// One chunk of pixels in the form for those that cannot be compressed: pieces of up to 64 kB with their lengths before them.
void InflatedPng::store(size_t size)
{
    constexpr size_t MOST = 65535, MARK = 5;
    static constexpr uint8_t START[] = {0x78, 0x01},
                             END[FRAME + 8] = {0, 0, 0, 0, 0,   0,   0,   0, // two checksums, then the last chunk
                                               0, 0, 0, 0, 'I', 'E', 'N', 'D', 0xAE, 0x42, 0x60, 0x82};
    const size_t count = (size + MOST - 1) / MOST;
    uint8_t frame[8] = {0, 0, 0, 0, 'I', 'D', 'A', 'T'};
    put_high32(frame, uint32_t(sizeof START + count * MARK + size + 4));
    head_.insert(head_.end(), frame, frame + sizeof frame);
    head_.insert(head_.end(), START, START + sizeof START);
    pieces_.emplace_back(head_);
    marks_.reserve(count);
    for (size_t at = 0; at < size; at += MOST) {
        const size_t length = std::min(MOST, size - at);
        const auto low = uint8_t(length), high = uint8_t(length >> 8);
        marks_.push_back({uint8_t(at + length == size), low, high, uint8_t(~low), uint8_t(~high)});
        pieces_.emplace_back(marks_.back());
        pieces_.emplace_back(pixels_.get() + at, length);
    }
    pieces_.emplace_back(END);
}

bool InflatedPng::read(uint8_t *out, size_t size)
{
    while (size > 0 && piece_ < pieces_.size()) {
        const Bytes rest = pieces_[piece_].subspan(place_);
        const size_t count = std::min(size, rest.size());
        out = std::copy_n(rest.data(), count, out);
        size -= count;
        place_ += count;
        if (count == rest.size()) {
            ++piece_;
            place_ = 0;
        }
    }
    return size == 0;
}
