// An open file of the operating system, with its own position and a read-ahead for small reads.
#pragma once

#include <atomic>
#include <cstdint>
#include <cstring>
#include <memory>
#include <string>

#include "Platform/forks.h"
#include "zovtypes.h"

class PlainFile {
public:
    PlainFile() = default;
    ~PlainFile() { close(); }
    PlainFile(const PlainFile &) = delete;
    PlainFile &operator=(const PlainFile &) = delete;

    // `mode` is a ZOV_FILE_MODE.
    ZOVERR open(const std::string &name, int32_t mode);
    // Tells, too, when what was written did not arrive: some file systems know only then.
    ZOVERR close();

    ZOVERR read(void *buffer, uint32_t count, uint32_t &done)
    {
        if (count && count <= end_ - next_ && is_fresh()) { // most small reads
            take(buffer, count);
            done = count;
            return ZOV_OK;
        }
        return read_on(buffer, count, done);
    }
    // `done` counts what was written before a failure.
    ZOVERR write(const void *data, uint32_t count, uint32_t &done);
    ZOVERR seek(int32_t offset, int32_t origin);
    ZOVERR tell(uint32_t &position) const;
    ZOVERR size(uint32_t &bytes) const;

private:
    bool is_fresh() const { return writesSeen_ == sWrites.load(std::memory_order_relaxed); }
    void take(void *target, uint32_t count)
    {
        if (count == 1)
            *static_cast<uint8_t *>(target) = buffer_[next_];
        else
            std::memcpy(target, buffer_.get() + next_, count);
        next_ += count;
        position_ += count;
    }
    ZOVERR read_on(void *buffer, uint32_t count, uint32_t &done);
    void drop_ahead();
    bool has_room_ahead();
    bool read_ahead();

    int file_ = -1;
    platform::Maker maker_;    // a forked child may read on, but the parent writes
    bool hasPositions_ = true; // not a pipe
    int64_t position_ = 0;

    // Bytes of the file from position_ on: [next_, end_) of buffer_.
    std::unique_ptr<uint8_t[]> buffer_;
    uint32_t next_ = 0, end_ = 0;
    uint32_t aheadSize_ = 0;
    uint32_t writesSeen_ = 0;
    static std::atomic<uint32_t> sWrites; // to any plain file
};
