// The lines of one sheet, read in a thread of their own: a device may keep its reader waiting for half a minute.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "failure.h"
#include "scanner.h"

class Sheet {
public:
    Sheet(Scanner &scanner, uint32_t linesPerBlock);
    ~Sheet(); // ends the scan when it has not come to its end

    struct Shape {
        uint32_t width, lineBytes, lines, depth, samples, resolution;
    };
    struct Event {
        enum { NOTHING_YET, BEGUN, LINES, END } kind;
        std::vector<uint8_t> lines;
    };
    // What comes next; waits 100 ms at most. Throws what the reader met. Lines may be given back, to be filled again.
    Event next();
    void reuse(std::vector<uint8_t> lines);
    const Shape &shape() const { return shape_; } // once it has begun

private:
    void read();
    void read_frames();
    void begin_lines(Shape shape);
    void add(std::vector<uint8_t> lines);
    std::vector<uint8_t> read_block(size_t size);
    std::vector<uint8_t> empty_block(size_t size);
    void deliver_whole(SANE_Parameters frame);
    std::vector<uint8_t> read_frame(const SANE_Parameters &frame);

    Scanner &scanner_;
    const uint32_t linesPerBlock_;

    std::mutex mutex_;
    std::condition_variable changed_;
    Shape shape_{};
    bool hasBegun_ = false, wasTold_ = false, hasEnded_ = false, isStopped_ = false;
    std::deque<std::vector<uint8_t>> blocks_, used_;
    std::optional<Failure> failure_;

    std::thread reader_; // last: uses all the others
};
