#include "FileMan/Compound/sectors.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <memory>

#include "FileMan/Compound/cfb.h"
#include "Ground/byte_order.h"
#include "Platform/files.h"

namespace cfb {

namespace {

constexpr uint8_t SIGNATURE[8] = {0xD0, 0xCF, 0x11, 0xE0, 0xA1, 0xB1, 0x1A, 0xE1};
constexpr uint32_t HEADER_BYTES = 512, HEADER_ENTRIES = 109, SMALL_LIMIT = 4096;
constexpr uint64_t MOST_BYTES = uint64_t(1) << 31; // readers of small-sector files count in 32 bits

[[noreturn]] void fail(Failure failure) { throw Error{failure}; }

[[noreturn]] void fail_to_write()
{
    const int reason = errno;
    fail(reason == ENOSPC || reason == EDQUOT || reason == EFBIG ? Failure::DISK_FULL : Failure::WRITE);
}

} // namespace

Sectors::Sectors(int file, bool writable) : writable_(writable) { file_ = platform::Descriptor(file); }

// What a commit that never came had added to the file's end goes, and so do free sectors there.
Sectors::~Sectors()
{
    constexpr int64_t WORTH_TAKING = 64 << 10; // bytes of disk space behind the end
    size_t used = marks_.size();
    while (used && !(marks_[used - 1] & IN_LAST))
        --used;
    const int64_t bytes = int64_t(used + 1) * size_;
    if (used && isWritten_ &&
        (platform::file_size(file_) > bytes ? platform::sync_file(file_)
                                            : int64_t(marks_.size() - used) * size_ > WORTH_TAKING))
        platform::resize_file(file_, bytes);
    platform::unlock_file(file_); // also where a program that is being started has a copy
}

void Sectors::read_raw(uint64_t position, void *buffer, size_t count) const
{
    size_t done = 0;
    if (!platform::read_file(file_, buffer, count, int64_t(position), done))
        fail(Failure::READ);
    if (done < count) // the last sector of some writers is short
        std::memset(static_cast<char *>(buffer) + done, 0, count - done);
}

void Sectors::make_new()
{
    next_.clear();
    marks_.clear();
    tableAt_.clear();
    formerIsGone_ = true;
}

Roots Sectors::load()
{
    uint8_t header[HEADER_BYTES] = {};
    read_raw(0, header, sizeof header);
    const uint32_t version = low16(header + 26), shift = low16(header + 30);
    if (std::memcmp(header, SIGNATURE, sizeof SIGNATURE) || low16(header + 28) != 0xFFFE ||
        !((version == 3 && shift == 9) || (version == 4 && shift == 12)) || low16(header + 32) != 6 ||
        low32(header + 56) != SMALL_LIMIT)
        fail(Failure::FOREIGN);
    size_ = 1u << shift;
    const int64_t bytes = platform::file_size(file_);
    if (bytes < int64_t(2) * size_)
        fail(Failure::DAMAGED);
    const uint64_t count = (uint64_t(bytes) - size_ + size_ - 1) / size_;
    const uint32_t tables = low32(header + 44);
    if (count > LAST_SECTOR || tables == 0 || tables > count)
        fail(Failure::DAMAGED);
    next_.assign(count, FREE_SECTOR);

    for (uint32_t i = 0; i < std::min(tables, HEADER_ENTRIES); ++i)
        tableAt_.push_back(low32(header + 76 + 4 * i));
    std::vector<uint8_t> sector(size_);
    for (uint32_t at = low32(header + 68); tableAt_.size() < tables;) {
        if (at >= count || tableListAt_.size() >= count)
            fail(Failure::DAMAGED);
        tableListAt_.push_back(at);
        read_raw(uint64_t(at + 1) * size_, sector.data(), size_);
        for (uint32_t i = 0; i + 1 < entries() && tableAt_.size() < tables; ++i)
            tableAt_.push_back(low32(&sector[4 * i]));
        at = low32(&sector[size_ - 4]);
    }
    if (std::any_of(tableAt_.begin(), tableAt_.end(), [=](uint32_t at) { return at >= count; }))
        fail(Failure::DAMAGED);
    std::vector<uint8_t> table(tableAt_.size() * size_);
    read(tableAt_, 0, table.data(), table.size());
    for (size_t i = 0; i < std::min<size_t>(count, table.size() / 4); ++i)
        next_[i] = low32(&table[4 * i]);
    tableChanged_.assign(tableAt_.size(), 0);
    for (uint32_t at : tableAt_) // some writers forget these marks
        link(at, TABLE_SECTOR);
    for (uint32_t at : tableListAt_)
        link(at, TABLE_LIST_SECTOR);

    marks_.resize(count);
    for (size_t i = 0; i < count; ++i) {
        marks_[i] = next_[i] == FREE_SECTOR ? 0 : IN_LAST;
        free_ += !marks_[i];
    }
    return {low32(header + 48), low32(header + 40), low32(header + 60), low32(header + 64)};
}

Chain Sectors::chain(uint32_t first, uint64_t most) const
{
    Chain chain;
    for (uint32_t at = first; at != END_OF_CHAIN && chain.size() < most; at = next_[at]) {
        if (at >= next_.size() || chain.size() >= next_.size())
            fail(Failure::DAMAGED);
        chain.push_back(at);
    }
    return chain;
}

// The sectors of a chain that lie near each other, though not in their order, as one block of the file: a directory is
// written sector by sector.
bool Sectors::read_around(const Chain &chain, uint64_t position, char *to, size_t count) const
{
    constexpr uint64_t SHORT = 8, MOST_WASTE = 4; // sectors that follow each other; times what is wanted
    const auto first = chain.begin() + ptrdiff_t(position / size_),
               end = chain.begin() + ptrdiff_t((position + count + size_ - 1) / size_);
    const uint64_t wanted = uint64_t(end - first);
    uint64_t runs = 1;
    for (auto at = first; at + 1 < end; ++at)
        runs += at[1] != at[0] + 1;
    if (runs * SHORT < wanted || runs < 3)
        return false;
    const auto [lowest, highest] = std::minmax_element(first, end);
    const uint64_t sectors = *highest - *lowest + 1;
    if (sectors > MOST_WASTE * wanted)
        return false;
    const auto block = std::make_unique_for_overwrite<char[]>(sectors * size_);
    read_raw(uint64_t(*lowest + 1) * size_, block.get(), sectors * size_);
    uint32_t offset = uint32_t(position % size_);
    for (auto at = first; at != end; ++at, offset = 0) {
        const size_t part = std::min<size_t>(size_ - offset, count);
        std::memcpy(to, block.get() + uint64_t(*at - *lowest) * size_ + offset, part);
        to += part;
        count -= part;
    }
    return true;
}

void Sectors::read(const Chain &chain, uint64_t position, void *buffer, size_t count) const
{
    char *to = static_cast<char *>(buffer);
    if (read_around(chain, position, to, count))
        return;
    while (count) {
        size_t i = size_t(position / size_);
        const uint32_t offset = uint32_t(position % size_), first = chain[i];
        size_t run = size_ - offset; // as far as the sectors follow each other
        while (run < count && chain[i + 1] == chain[i] + 1) {
            run += size_;
            ++i;
        }
        run = std::min(run, count);
        read_raw(uint64_t(first + 1) * size_ + offset, to, run);
        to += run;
        position += run;
        count -= run;
    }
}

void Sectors::put(uint32_t sector, uint32_t offset, const void *data, size_t count)
{
    isWritten_ = true;
    size_t done = 0;
    for (uint32_t at = sector; at <= sector + uint32_t((offset + count - 1) / size_); ++at)
        marks_[at] &= uint8_t(~WITHOUT_ROOM);
    if (!platform::write_file(file_, data, count, int64_t(sector + 1) * size_ + offset, done))
        fail_to_write();
}

void Sectors::link(uint32_t sector, uint32_t next)
{
    if (next_[sector] == next)
        return;
    next_[sector] = next;
    const size_t table = sector / entries();
    if (table < tableChanged_.size())
        tableChanged_[table] = 1;
}

// As many as a commit can need for the table and the list of its places: it may have to move all of them.
uint32_t Sectors::sectors_for_table() const
{
    const size_t tables = next_.size() / entries() + 1;
    return uint32_t(tables + tables / (entries() - 1) + 1);
}

// Behind the last sector that the table has to tell of.
uint32_t Sectors::used_end() const
{
    size_t end = next_.size();
    while (end && next_[end - 1] == FREE_SECTOR)
        --end;
    return uint32_t(end);
}

uint64_t Sectors::most_sectors() const { return size_ == 512 ? MOST_BYTES / size_ - 1 : uint64_t(LAST_SECTOR); }

void Sectors::set_aside(uint32_t sectors)
{
    aside_ = sectors;
    isCommitting_ = false;
    keep_room();
}

// Somewhat more than is needed, since a long file needs more and more.
void Sectors::keep_room()
{
    if (free_ >= kept())
        return;
    const uint64_t before = next_.size(), least = kept() - free_,
                   left = most_sectors() - std::min(most_sectors(), before);
    if (left < least)
        fail(Failure::DISK_FULL);
    isWritten_ = true;
    const auto taken = [&](uint64_t sectors) {
        const auto place = [this](uint64_t sector) { return int64_t((sector + 1) * size_); };
        if (!platform::reserve_room(file_, place(before), place(before + sectors)))
            return false;
        next_.resize(before + sectors, FREE_SECTOR);
        marks_.resize(before + sectors, 0);
        free_ += sectors;
        return true;
    };
    const uint64_t more = std::min(std::max(before / 128, uint64_t(4096 / size_)), left);
    if (!(more > least && taken(more)) && !taken(least))
        fail_to_write();
}

uint32_t Sectors::allocate()
{
    if (!formerIsGone_) { // the program that wrote the file may have ended before its last header reached the disk
        if (!platform::sync_file(file_))
            fail_to_write();
        formerIsGone_ = true;
    }
    keep_room();
    uint32_t sector = uint32_t(next_.size());
    if (free_ > kept()) {
        while (next_[freeHint_] != FREE_SECTOR || marks_[freeHint_])
            ++freeHint_;
        sector = freeHint_++;
        --free_;
    } else if (sector >= most_sectors()) {
        fail(Failure::DISK_FULL);
    } else {
        next_.push_back(FREE_SECTOR);
        marks_.push_back(WITHOUT_ROOM);
    }
    link(sector, END_OF_CHAIN);
    return sector;
}

void Sectors::release(uint32_t sector)
{
    link(sector, FREE_SECTOR);
    if (!marks_[sector]) {
        ++free_;
        freeHint_ = std::min(freeHint_, sector);
    }
    while (!next_.empty() && next_.back() == FREE_SECTOR && marks_.back() == WITHOUT_ROOM) {
        next_.pop_back();
        marks_.pop_back();
    }
}

// The sector of a chain at a place where it may be written; its content stays behind.
void Sectors::make_fresh(Chain &chain, size_t index)
{
    const uint32_t old = chain[index];
    if (is_fresh(old))
        return;
    const uint32_t sector = allocate();
    link(sector, next_[old]);
    if (index)
        link(chain[index - 1], sector);
    release(old);
    chain[index] = sector;
}

void Sectors::write(Chain &chain, uint64_t position, const void *data, size_t count)
{
    const size_t start = size_t(position / size_), end = size_t((position + count + size_ - 1) / size_);
    const Chain before(chain.begin() + ptrdiff_t(start), chain.begin() + ptrdiff_t(end));
    const char *from = static_cast<const char *>(data);
    std::vector<char> sector;
    try {
        while (count) {
            const size_t i = size_t(position / size_);
            const uint32_t offset = uint32_t(position % size_);
            const uint32_t old = chain[i];
            size_t part = std::min<size_t>(size_ - offset, count);
            make_fresh(chain, i);
            if (part < size_ && chain[i] != old) { // the rest of the sector moves along
                sector.resize(size_);
                read_raw(uint64_t(old + 1) * size_, sector.data(), size_);
                std::memcpy(&sector[offset], from, part);
                put(chain[i], 0, sector.data(), size_);
            } else {
                for (size_t k = i; part + size_ <= count; ++k) { // sectors that follow each other at once
                    make_fresh(chain, k + 1);
                    if (chain[k + 1] != chain[k] + 1)
                        break;
                    part += size_;
                }
                put(chain[i], offset, from, part);
            }
            from += part;
            position += part;
            count -= part;
        }
    } catch (...) { // the old places have their content still
        for (size_t i = start; i < end; ++i) {
            const uint32_t old = before[i - start], fresh = chain[i];
            if (fresh == old)
                continue;
            link(old, next_[fresh]);
            if (i)
                link(chain[i - 1], old);
            release(fresh);
            chain[i] = old;
        }
        throw;
    }
}

void Sectors::resize(Chain &chain, uint64_t bytes)
{
    const size_t wanted = size_t((bytes + size_ - 1) / size_);
    if (wanted < chain.size()) {
        for (size_t i = wanted; i < chain.size(); ++i)
            release(chain[i]);
        chain.resize(wanted);
        if (wanted)
            link(chain.back(), END_OF_CHAIN);
    }
    if (wanted > chain.size() &&
        wanted - chain.size() > free_ + most_sectors() - std::min(most_sectors(), uint64_t(next_.size())))
        fail(Failure::DISK_FULL);
    const size_t before = chain.size();
    try {
        while (chain.size() < wanted) {
            const uint32_t sector = allocate();
            if (!chain.empty())
                link(chain.back(), sector);
            chain.push_back(sector);
        }
    } catch (...) { // the others need the room
        resize(chain, uint64_t(before) * size_);
        throw;
    }
}

// Gives every changed sector of the table, and of the list of its places, a free sector. That changes the table again,
// until nothing is left to move.
void Sectors::settle_table()
{
    for (bool moved = true; moved;) {
        moved = false;
        while (tableAt_.size() * entries() < used_end()) {
            tableChanged_.push_back(1);
            tableAt_.push_back(allocate());
            link(tableAt_.back(), TABLE_SECTOR);
            tableListChanged_ |= tableAt_.size() > HEADER_ENTRIES;
            moved = true;
        }
        for (size_t i = 0; i < tableAt_.size(); ++i) {
            if (!tableChanged_[i] || is_fresh(tableAt_[i]))
                continue;
            const uint32_t old = tableAt_[i];
            tableAt_[i] = allocate();
            link(tableAt_[i], TABLE_SECTOR);
            release(old);
            tableListChanged_ |= i >= HEADER_ENTRIES;
            moved = true;
        }
        const size_t listed = tableAt_.size() > HEADER_ENTRIES ? tableAt_.size() - HEADER_ENTRIES : 0;
        const size_t lists = (listed + entries() - 2) / (entries() - 1);
        if (!tableListChanged_)
            continue;
        while (tableListAt_.size() > lists) {
            release(tableListAt_.back());
            tableListAt_.pop_back();
            moved = true;
        }
        for (size_t i = 0; i < lists; ++i) {
            if (i < tableListAt_.size() && is_fresh(tableListAt_[i]))
                continue;
            const uint32_t sector = allocate();
            link(sector, TABLE_LIST_SECTOR);
            if (i < tableListAt_.size()) {
                release(tableListAt_[i]);
                tableListAt_[i] = sector;
            } else {
                tableListAt_.push_back(sector);
            }
            moved = true;
        }
    }
}

void Sectors::write_table()
{
    std::vector<uint8_t> sector(size_);
    for (size_t table = 0; table < tableAt_.size(); ++table) {
        if (!tableChanged_[table])
            continue;
        for (size_t i = 0, k = table * entries(); i < entries(); ++i, ++k)
            put_low32(&sector[4 * i], k < next_.size() ? next_[k] : uint32_t(FREE_SECTOR));
        put(tableAt_[table], 0, sector.data(), size_);
    }
    for (size_t list = 0; tableListChanged_ && list < tableListAt_.size(); ++list) {
        size_t k = HEADER_ENTRIES + list * (entries() - 1);
        for (size_t i = 0; i + 1 < entries(); ++i, ++k)
            put_low32(&sector[4 * i], k < tableAt_.size() ? tableAt_[k] : uint32_t(FREE_SECTOR));
        put_low32(&sector[size_ - 4], list + 1 < tableListAt_.size() ? tableListAt_[list + 1] : uint32_t(END_OF_CHAIN));
        put(tableListAt_[list], 0, sector.data(), size_);
    }
}

void Sectors::write_header(const Roots &roots)
{
    const bool large = size_ != 512;
    uint8_t header[HEADER_BYTES] = {};
    std::memcpy(header, SIGNATURE, sizeof SIGNATURE);
    put_low16(header + 24, 0x3E);
    put_low16(header + 26, large ? 4 : 3);
    put_low16(header + 28, 0xFFFE);
    put_low16(header + 30, large ? 12 : 9);
    put_low16(header + 32, 6);
    put_low32(header + 40, large ? roots.directorySectors : 0);
    put_low32(header + 44, uint32_t(tableAt_.size()));
    put_low32(header + 48, roots.directory);
    put_low32(header + 56, SMALL_LIMIT);
    put_low32(header + 60, roots.smallTable);
    put_low32(header + 64, roots.smallTableSectors);
    put_low32(header + 68, tableListAt_.empty() ? uint32_t(END_OF_CHAIN) : tableListAt_[0]);
    put_low32(header + 72, uint32_t(tableListAt_.size()));
    for (uint32_t i = 0; i < HEADER_ENTRIES; ++i)
        put_low32(header + 76 + 4 * i, i < tableAt_.size() ? tableAt_[i] : uint32_t(FREE_SECTOR));
    size_t done = 0;
    if (!platform::write_file(file_, header, sizeof header, 0, done))
        fail_to_write();
}

void Sectors::commit(const Roots &roots)
{
    settle_table();
    write_table();
    const int64_t bytes = int64_t(used_end() + 1) * size_;
    if (platform::file_size(file_) < bytes && !platform::resize_file(file_, bytes)) // a short last sector of others
        fail_to_write();
    if (!platform::sync_file(file_))
        fail_to_write();
    write_header(roots);

    std::fill(tableChanged_.begin(), tableChanged_.end(), 0);
    tableListChanged_ = false;
    free_ = 0;
    freeHint_ = uint32_t(next_.size());
    for (size_t i = next_.size(); i-- > 0;) {
        const uint8_t mark = marks_[i];
        marks_[i] = uint8_t((mark & WITHOUT_ROOM) | (mark & IN_LAST) << 1 | (next_[i] != FREE_SECTOR));
        if (!marks_[i]) {
            ++free_;
            freeHint_ = uint32_t(i);
        }
    }
}

} // namespace cfb
