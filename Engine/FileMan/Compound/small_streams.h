// Streams below 4096 bytes share the sectors of one common stream, in pieces of 64 bytes; a table of their own tells
// which piece follows which.
#pragma once

#include "FileMan/Compound/sectors.h"

namespace cfb {

class SmallStreams {
public:
    explicit SmallStreams(Sectors &sectors) : sectors_(sectors) {}

    void load(uint32_t table, uint32_t tableSectors, uint32_t data, uint64_t dataBytes);

    Chain chain(uint32_t first, uint64_t bytes) const;
    void read(const Chain &chain, uint64_t position, void *buffer, size_t count) const;
    void write(const Chain &chain, uint64_t position, const void *data, size_t count);
    void resize(Chain &chain, uint64_t bytes);

    // The table into its sectors, before a commit.
    void settle();
    uint32_t table() const { return table_.empty() ? uint32_t(END_OF_CHAIN) : table_[0]; }
    uint32_t table_sectors() const { return uint32_t(table_.size()); }
    uint32_t most_table_sectors() const; // after the next change
    // The common stream, which the directory names in its first entry.
    uint32_t data() const { return data_.empty() ? uint32_t(END_OF_CHAIN) : data_[0]; }
    uint64_t data_bytes() const { return uint64_t(next_.size()) * PIECE; }
    const Chain &data_chain() const { return data_; }
    const Chain &table_chain() const { return table_; }

private:
    static constexpr uint32_t PIECE = 64;
    void link(uint32_t piece, uint32_t next);

    Sectors &sectors_;
    std::vector<uint32_t> next_;
    Chain table_, data_;
    size_t changedFrom_ = 0, changedEnd_ = 0; // entries of the table
    uint32_t freeHint_ = 0;
};

} // namespace cfb
