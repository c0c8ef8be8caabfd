// The sectors of a compound file: chains of them hold everything but the header, and a table (the FAT) tells for each
// sector which one follows it.
//
// Crash safety: the header is the only thing at a fixed place, and everything hangs on it.
//  - A sector that a committed state needs is never written over. What changes goes to a free sector, which may then be
//    rewritten there until the next commit.
//  - A commit writes the changed parts of the table to free sectors too, waits until all is on the disk, and then
//    writes the header in one piece.
//  - The header may reach the disk much later. Until the next commit's wait is through, the sectors of the state before
//    it stay as they are, too.
//
// A full disk: the next commit may need some free sectors. They have their disk space before data takes any, and data
// leaves them alone. So what was written can be committed, whenever the disk or the format's 2 GB came to an end.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "Platform/descriptor.h"

namespace cfb {

enum : uint32_t {
    FREE_SECTOR = 0xFFFFFFFF,
    END_OF_CHAIN = 0xFFFFFFFE,
    TABLE_SECTOR = 0xFFFFFFFD,
    TABLE_LIST_SECTOR = 0xFFFFFFFC,
    LAST_SECTOR = 0xFFFFFFFA
};

using Chain = std::vector<uint32_t>; // sector numbers in order

// What the header says besides the places of the table.
struct Roots {
    uint32_t directory = END_OF_CHAIN, directorySectors = 0;
    uint32_t smallTable = END_OF_CHAIN, smallTableSectors = 0;
};

class Sectors {
public:
    // Takes the file over.
    explicit Sectors(int file, bool writable);
    ~Sectors();
    Sectors(const Sectors &) = delete;
    Sectors &operator=(const Sectors &) = delete;

    void make_new();
    Roots load();

    uint32_t sector_size() const { return size_; }
    uint64_t bytes() const { return uint64_t(next_.size()) * size_; }
    bool writable() const { return writable_; }
    void forbid_writing() { writable_ = false; }

    // Before a change that may need new sectors: data leaves so many to the commit, besides those for the table. Throws
    // DISK_FULL when they cannot be had.
    void set_aside(uint32_t sectors);
    // From here on everything belongs to the commit.
    void begin_commit() { isCommitting_ = true; }

    // The chain from `first` on, of at most `most` sectors; throws DAMAGED for one that is longer, loops or leaves the
    // file.
    Chain chain(uint32_t first, uint64_t most) const;
    // The bytes must lie within the chain.
    void read(const Chain &chain, uint64_t position, void *buffer, size_t count) const;
    // Its sectors may change place.
    void write(Chain &chain, uint64_t position, const void *data, size_t count);
    // New sectors have no content yet.
    void resize(Chain &chain, uint64_t bytes);

    void commit(const Roots &roots);

private:
    uint32_t entries() const { return size_ / 4; }
    void link(uint32_t sector, uint32_t next);
    uint32_t sectors_for_table() const;
    uint32_t used_end() const;
    uint64_t most_sectors() const;
    uint64_t kept() const { return isCommitting_ ? 0 : aside_ + sectors_for_table(); }
    void keep_room();
    uint32_t allocate();
    void release(uint32_t sector);
    bool is_fresh(uint32_t sector) const { return !(marks_[sector] & (IN_LAST | IN_FORMER)); }
    void make_fresh(Chain &chain, size_t index);
    void settle_table();
    void write_table();
    void write_header(const Roots &roots);
    void put(uint32_t sector, uint32_t offset, const void *data, size_t count);
    bool read_around(const Chain &chain, uint64_t position, char *to, size_t count) const;
    void read_raw(uint64_t position, void *buffer, size_t count) const;

    platform::LastingDescriptor file_; // a worker that lives on keeps nobody out
    bool writable_;
    uint32_t size_ = 512; // bytes of a sector; 4096 in some files of others

    std::vector<uint32_t> next_; // the table, one number for each sector of the file
    std::vector<uint32_t> tableAt_, tableListAt_;
    std::vector<uint8_t> tableChanged_; // by sector of the table
    bool tableListChanged_ = false;

    // Which states on the disk may need a sector: the last committed one, the one before it. Neither: it may be written.
    // A sector behind the end of the file has no disk space until something is written there.
    enum : uint8_t { IN_LAST = 1, IN_FORMER = 2, WITHOUT_ROOM = 4 };
    std::vector<uint8_t> marks_;
    uint64_t free_ = 0;     // sectors without any mark and use
    uint32_t freeHint_ = 0; // none of them lies before it
    uint32_t aside_ = 0;
    bool formerIsGone_ = false, isCommitting_ = false, isWritten_ = false;
};

} // namespace cfb
