#include "IMF/tiff_directory.h"

#include <algorithm>
#include <unordered_set>

#include "zovtypes.h"

namespace {

constexpr uint32_t ENTRY_SIZE = 12;
constexpr size_t MOST_PAGES = INT16_MAX;

uint16_t number16(const uint8_t *b, bool highFirst) { return highFirst ? high16(b) : low16(b); }
uint32_t number32(const uint8_t *b, bool highFirst) { return highFirst ? high32(b) : low32(b); }

uint32_t size_of(uint16_t type)
{
    static constexpr uint8_t SIZES[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4};
    return type < std::size(SIZES) ? SIZES[type] : 0;
}

} // namespace

TiffDirectory::TiffDirectory(ByteFile &file, bool highFirst, uint32_t position) : file_(file), highFirst_(highFirst)
{
    uint8_t count[2];
    file.seek(position);
    file.read(count, 2);
    std::vector<uint8_t> raw(size_t(number16(count, highFirst)) * ENTRY_SIZE);
    file.read(raw.data(), raw.size());
    entries_.reserve(raw.size() / ENTRY_SIZE);
    for (size_t at = 0; at < raw.size(); at += ENTRY_SIZE) {
        const uint8_t *b = raw.data() + at;
        TiffEntry entry = {number16(b, highFirst), number16(b + 2, highFirst), number32(b + 4, highFirst), 0};
        const bool inside = uint64_t(entry.count) * size_of(entry.type) <= 4;
        entry.position = inside ? position + 2 + uint32_t(at) + 8 : number32(b + 8, highFirst);
        entries_.push_back(entry);
    }
}

const TiffEntry *TiffDirectory::find(TiffTag tag) const
{
    for (const TiffEntry &entry : entries_)
        if (entry.tag == tag)
            return &entry;
    return nullptr;
}

uint32_t TiffDirectory::value(TiffTag tag, uint32_t missing) const
{
    const TiffEntry *entry = find(tag);
    const std::vector<uint32_t> found = entry ? values(*entry, 1) : std::vector<uint32_t>();
    return found.empty() ? missing : found[0];
}

std::vector<uint8_t> TiffDirectory::bytes(const TiffEntry &entry, size_t most) const
{
    const uint32_t end = file_.limit();
    const uint64_t wanted = uint64_t(std::min<size_t>(entry.count, most)) * size_of(entry.type);
    std::vector<uint8_t> bytes(entry.position < end ? std::min<uint64_t>(wanted, end - entry.position) : 0);
    if (!bytes.empty()) {
        file_.seek(entry.position);
        bytes.resize(file_.read_some(bytes.data(), bytes.size()));
    }
    return bytes;
}

std::vector<uint32_t> TiffDirectory::values(const TiffEntry &entry, size_t most) const
{
    if (entry.type != TiffByte && entry.type != TiffShort && entry.type != TiffLong)
        return {};
    const size_t size = size_of(entry.type);
    const std::vector<uint8_t> raw = bytes(entry, most);
    std::vector<uint32_t> values(raw.size() / size);
    for (size_t i = 0; i < values.size(); ++i) {
        const uint8_t *b = raw.data() + i * size;
        values[i] = size == 1 ? *b : size == 2 ? number16(b, highFirst_) : number32(b, highFirst_);
    }
    return values;
}

double TiffDirectory::rational(TiffTag tag) const
{
    const TiffEntry *entry = find(tag);
    if (!entry || entry->type != TiffRational)
        return 0;
    const std::vector<uint8_t> raw = bytes(*entry, 1);
    if (raw.size() < 8)
        throw ZOV_IMF_READ;
    const uint32_t below = number32(raw.data() + 4, highFirst_);
    return below ? double(number32(raw.data(), highFirst_)) / below : 0;
}

TiffChain::TiffChain(ByteFile &file, size_t wanted)
{
    uint8_t head[4];
    file.seek(0);
    file.read(head, 4);
    highFirst = head[0] == 'M';
    if ((head[0] != 'I' && head[0] != 'M') || head[1] != head[0] || number16(head + 2, highFirst) != 42)
        throw ZOV_IMF_FORMAT;
    links.push_back(4);
    std::unordered_set<uint32_t> seen;
    try {
        while (directories.size() < wanted) {
            const uint32_t directory = read_link(file, links.back());
            if (!directory)
                return;
            broken = !seen.insert(directory).second || seen.size() > MOST_PAGES;
            if (broken)
                return;
            uint8_t count[2];
            cut = true;
            file.seek(directory);
            file.read(count, 2);
            cut = false;
            directories.push_back(directory); // readable, even when the file ends before its link
            const uint32_t link = directory + 2 + number16(count, highFirst) * ENTRY_SIZE;
            read_link(file, link);
            links.push_back(link);
        }
    } catch (tagZOVERR) {
        if (directories.empty())
            throw;
        broken = true;
    }
}

uint32_t TiffChain::read_link(ByteFile &file, uint32_t position) const
{
    uint8_t b[4];
    file.seek(position);
    file.read(b, 4);
    return number32(b, highFirst);
}

void TiffChain::write_link(ByteFile &file, uint32_t position, uint32_t directory) const
{
    uint8_t b[4];
    highFirst ? put_high32(b, directory) : put_low32(b, directory);
    file.seek(position);
    file.write(b, 4);
}

bool has_layers(ByteFile &file)
{
    const TiffChain chain(file, 1);
    if (chain.directories.empty())
        return false;
    const TiffDirectory directory(file, chain.highFirst, chain.directories[0]);
    const uint32_t compression = directory.value(TagCompression, 1);
    return directory.find(TagSubIfds) || directory.find(TagImageLayer) || directory.value(TagPhotometric, 0) == 10 ||
           (directory.value(TagSubfileType, 0) & 16) || ((compression < 1 || compression > 7) && compression != 32773);
}
