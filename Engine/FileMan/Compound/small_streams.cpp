/*
 * Keeps streams in 64-byte pieces of one common sector chain. next_ names the piece after each
 * one. resize() changes it in memory through link(), which widens the range of changed entries,
 * and settle() later writes that range to the table's sectors, while data goes straight to the
 * sectors. As writing may move sectors, table() and data() are to be asked after settle() and the
 * last write.
 */
#include "FileMan/Compound/small_streams.h"

#include <algorithm>

#include "FileMan/Compound/cfb.h"
#include "Ground/byte_order.h"

namespace cfb {

void SmallStreams::load(uint32_t table, uint32_t tableSectors, uint32_t data, uint64_t dataBytes)
{
    const uint32_t size = sectors_.sector_size();
    table_ = sectors_.chain(table, tableSectors);
    data_ = sectors_.chain(data, dataBytes / size + (dataBytes % size != 0));
    std::vector<uint8_t> bytes(table_.size() * size);
    sectors_.read(table_, 0, bytes.data(), bytes.size());
    // A piece counts only if it has both a table entry and room in the data: one 512-byte table
    // sector (128 entries) and three data sectors (24 pieces) give 24.
    next_.resize(std::min<uint64_t>(bytes.size() / 4, data_.size() * uint64_t(size) / PIECE));
    for (size_t i = 0; i < next_.size(); ++i)
        next_[i] = low32(&bytes[4 * i]);
    changedFrom_ = next_.size();
}

Chain SmallStreams::chain(uint32_t first, uint64_t bytes) const
{
    Chain chain;
    // The byte count ends the walk, not the end mark: 130 bytes take three pieces. An END_OF_CHAIN
    // met earlier lies beyond next_ and throws.
    for (uint32_t at = first; chain.size() * uint64_t(PIECE) < bytes; at = next_[at]) {
        if (at >= next_.size() || chain.size() >= next_.size())
            throw Error{Failure::DAMAGED};
        chain.push_back(at);
    }
    return chain;
}

void SmallStreams::read(const Chain &chain, uint64_t position, void *buffer, size_t count) const
{
    for (char *to = static_cast<char *>(buffer); count;) {
        const size_t offset = position % PIECE, part = std::min(count, PIECE - offset);
        sectors_.read(data_, uint64_t(chain[position / PIECE]) * PIECE + offset, to, part);
        to += part;
        position += part;
        count -= part;
    }
}

void SmallStreams::write(const Chain &chain, uint64_t position, const void *data, size_t count)
{
    for (const char *from = static_cast<const char *>(data); count;) {
        size_t i = position / PIECE;
        const size_t offset = position % PIECE, first = i;
        size_t part = PIECE - offset;
        // Neighbouring pieces go out in one write: 192 bytes over pieces 5, 6, 9 become 128 bytes
        // at 320 and 64 at 576. chain[i + 1] is looked up only when data is left for it.
        for (; part < count && chain[i + 1] == chain[i] + 1; ++i)
            part += PIECE;
        part = std::min(part, count);
        sectors_.write(data_, uint64_t(chain[first]) * PIECE + offset, from, part);
        from += part;
        position += part;
        count -= part;
    }
}

void SmallStreams::link(uint32_t piece, uint32_t next)
{
    next_[piece] = next;
    changedFrom_ = std::min<size_t>(changedFrom_, piece);
    changedEnd_ = std::max<size_t>(changedEnd_, piece + 1);
}

void SmallStreams::resize(Chain &chain, uint64_t bytes)
{
    const size_t wanted = size_t((bytes + PIECE - 1) / PIECE);
    for (; chain.size() > wanted; chain.pop_back()) {
        link(chain.back(), FREE_SECTOR);
        freeHint_ = std::min(freeHint_, chain.back());
    }
    // Without this, the last piece kept would still point to a freed one.
    if (wanted && !chain.empty())
        link(chain.back(), END_OF_CHAIN);
    while (chain.size() < wanted) {
        while (freeHint_ < next_.size() && next_[freeHint_] != FREE_SECTOR)
            ++freeHint_;
        if (freeHint_ == next_.size()) {
            // The common stream grows first: if that throws, next_ has no entry without room
            // behind it.
            sectors_.resize(data_, uint64_t(next_.size() + 1) * PIECE);
            next_.push_back(FREE_SECTOR);
        }
        const uint32_t piece = freeHint_++;
        link(piece, END_OF_CHAIN);
        if (!chain.empty())
            link(chain.back(), piece);
        chain.push_back(piece);
    }
}

uint32_t SmallStreams::most_table_sectors() const
{
    constexpr size_t MOST_NEW = 4096 / PIECE; // of one stream
    return uint32_t((next_.size() + MOST_NEW) * 4 / sectors_.sector_size() + 1);
}

void SmallStreams::settle()
{
    if (changedFrom_ >= changedEnd_)
        return;
    const uint32_t size = sectors_.sector_size(), entries = size / 4;
    const size_t before = table_.size();
    sectors_.resize(table_, uint64_t(next_.size()) * 4);
    // Whole sectors are written: with 128 entries in each, a change to entry 130 alone rewrites
    // entries 128 to 255.
    const size_t first = std::min(changedFrom_ / entries, before), end = (changedEnd_ + entries - 1) / entries;
    std::vector<uint8_t> bytes((end - first) * size);
    for (size_t i = 0, k = first * entries; i < bytes.size(); i += 4, ++k)
        put_low32(&bytes[i], k < next_.size() ? next_[k] : uint32_t(FREE_SECTOR));
    sectors_.write(table_, uint64_t(first) * size, bytes.data(), bytes.size());
    // Reset only now, so that a write that throws leaves the range to the next settle().
    changedFrom_ = next_.size();
    changedEnd_ = 0;
}

} // namespace cfb
