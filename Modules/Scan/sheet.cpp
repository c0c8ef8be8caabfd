/*
 * Reads a sheet on a thread of its own and queues the lines in blocks, which the caller fetches
 * with next. The reader announces the shape, adds blocks and finally sets hasEnded_, with a
 * failure if there was one; next reports these in the same order. mutex_ guards what both sides
 * share, and changed_ wakes the caller for news and the reader for room in the queue. Destroying
 * the Sheet stops and joins the reader, so the scanner has to outlive it.
 */
#include "sheet.h"

#include <algorithm>
#include <chrono>
#include <new>

namespace {

constexpr size_t MOST_BLOCKS = 4; // that wait for the caller

Sheet::Shape shape_of(const SANE_Parameters &frame, uint32_t lines, uint32_t resolution)
{
    return {uint32_t(frame.pixels_per_line), uint32_t(frame.bytes_per_line),           lines,
            uint32_t(frame.depth),           frame.format == SANE_FRAME_RGB ? 3u : 1u, resolution};
}

} // namespace

// A block has at least one line, or read_frames would never advance. The thread starts right here
// and uses the other members, so reader_ has to be declared after them.
Sheet::Sheet(Scanner &scanner, uint32_t linesPerBlock)
    : scanner_(scanner), linesPerBlock_(std::max(linesPerBlock, 1u)), reader_([this] { read(); })
{
}

Sheet::~Sheet()
{
    bool cancel;
    {
        const std::lock_guard lock(mutex_);
        // A sheet that was read to its end needs no cancel, which could disturb the feeder's next
        // one.
        cancel = !hasEnded_;
        isStopped_ = true;
    }
    // Wakes a reader that waits in add for room; without this, join might never return.
    changed_.notify_all();
    if (cancel)
        scanner_.cancel(); // wakes a reader that waits for the device
    reader_.join();
}

Sheet::Event Sheet::next()
{
    std::unique_lock lock(mutex_);
    const auto isReady = [&] { return (hasBegun_ && !wasTold_) || !blocks_.empty() || hasEnded_; };
    // The wait is limited to 100 ms, so the caller gets control back even while the device is
    // silent.
    if (!changed_.wait_for(lock, std::chrono::milliseconds(100), isReady))
        return {Event::NOTHING_YET, {}};
    if (hasBegun_ && !wasTold_) {
        wasTold_ = true;
        return {Event::BEGUN, {}};
    }
    if (!blocks_.empty()) {
        Event event{Event::LINES, std::move(blocks_.front())};
        blocks_.pop_front();
        // The reader may be waiting in add for the place that has just become free.
        changed_.notify_all();
        return event;
    }
    // Comes after the queue is empty, so lines read before a failure still reach the caller.
    // failure_ is kept, and a further call throws it again.
    if (failure_)
        throw Failure(*failure_);
    return {Event::END, {}};
}

// ---- the reader's side ----

void Sheet::read()
{
    std::optional<Failure> failure;
    try {
        read_frames();
        scanner_.sheet_ended();
    } catch (const Failure &met) {
        failure.emplace(met);
    } catch (const std::bad_alloc &) {
        failure.emplace(VSC_NO_MEMORY, scanner_.name());
    }
    // Runs without the lock and before hasEnded_ is set: once the caller learns of the end, the
    // reader no longer touches the scanner.
    if (failure)
        scanner_.give_up_sheet();
    const std::lock_guard lock(mutex_);
    if (failure)
        failure_.emplace(*failure);
    hasEnded_ = true;
    changed_.notify_all();
}

void Sheet::read_frames()
{
    scanner_.start_sheet();
    SANE_Parameters frame{};
    check(sane_get_parameters(scanner_.handle(), &frame), scanner_.name());
    if (frame.depth > 8 || frame.bytes_per_line < 1 || frame.pixels_per_line < 1)
        throw Failure(VSC_UNSUPPORTED, scanner_.name());
    if (frame.lines < 0 || frame.format >= SANE_FRAME_RED)
        return deliver_whole(frame);

    const auto lines = uint32_t(frame.lines), lineBytes = uint32_t(frame.bytes_per_line);
    begin_lines(shape_of(frame, lines, scanner_.resolution()));
    for (uint32_t done = 0; done < lines;) {
        // The last block takes what is left: 1000 lines in blocks of 300 come as 300, 300, 300 and
        // 100.
        const uint32_t count = std::min(linesPerBlock_, lines - done);
        std::vector<uint8_t> block = read_block(size_t(count) * lineBytes);
        if (block.size() < size_t(count) * lineBytes) // a stopped sheet ends like a whole one
            throw Failure(VSC_INCOMPLETE, scanner_.name());
        add(std::move(block));
        done += count;
    }
    uint8_t rest[4096]; // the device waits until its end was read
    for (SANE_Int length = 0; sane_read(scanner_.handle(), rest, sizeof rest, &length) == SANE_STATUS_GOOD;) {}
}

// Fresh memory costs more than the lines that go into it.
std::vector<uint8_t> Sheet::empty_block(size_t size)
{
    std::vector<uint8_t> block;
    {
        const std::lock_guard lock(mutex_);
        if (!used_.empty()) {
            block = std::move(used_.front());
            used_.pop_front();
        }
    }
    // Done outside the lock, so that next need not wait while memory is being obtained. A reused
    // block still holds old lines until read_block overwrites them.
    block.resize(size);
    return block;
}

void Sheet::reuse(std::vector<uint8_t> lines)
{
    const std::lock_guard lock(mutex_);
    used_.push_back(std::move(lines));
}

// Ends early at the end of the frame only.
std::vector<uint8_t> Sheet::read_block(size_t size)
{
    std::vector<uint8_t> block = empty_block(size);
    size_t done = 0;
    while (done < size) {
        SANE_Int length = 0;
        const auto most = SANE_Int(std::min<size_t>(size - done, 1 << 20));
        const SANE_Status status = sane_read(scanner_.handle(), block.data() + done, most, &length);
        {
            // Tested before the status, so a stop is reported as such, whatever the cancelled read
            // returned.
            const std::lock_guard lock(mutex_);
            if (isStopped_)
                throw Failure(VSC_STOPPED);
        }
        if (status == SANE_STATUS_EOF)
            break;
        check(status, scanner_.name());
        done += size_t(std::max(length, 0));
    }
    block.resize(done);
    return block;
}

void Sheet::begin_lines(Shape shape)
{
    // Shape and flag change under one lock, so a caller that is told BEGUN finds the shape
    // complete.
    const std::lock_guard lock(mutex_);
    shape_ = shape;
    hasBegun_ = true;
    changed_.notify_all();
}

void Sheet::add(std::vector<uint8_t> lines)
{
    std::unique_lock lock(mutex_);
    // Holds the reader back when the caller is slow, instead of letting the page pile up in
    // memory: with four blocks queued, the fifth waits until next takes one.
    changed_.wait(lock, [&] { return blocks_.size() < MOST_BLOCKS || isStopped_; });
    if (isStopped_)
        throw Failure(VSC_STOPPED);
    blocks_.push_back(std::move(lines));
    changed_.notify_all();
}

// ---- sheets whose height is known at their end, and colours that come one after the other ----

std::vector<uint8_t> Sheet::read_frame(const SANE_Parameters &frame)
{
    const auto lineBytes = size_t(frame.bytes_per_line);
    if (frame.lines >= 0) {
        std::vector<uint8_t> whole = read_block(size_t(frame.lines) * lineBytes);
        if (whole.size() < size_t(frame.lines) * lineBytes)
            throw Failure(VSC_INCOMPLETE, scanner_.name());
        uint8_t rest[4096];
        for (SANE_Int length = 0; sane_read(scanner_.handle(), rest, sizeof rest, &length) == SANE_STATUS_GOOD;) {}
        return whole;
    }
    std::vector<uint8_t> whole;
    // A block of fewer than 256 lines marks the end, so a frame of exactly 512 lines takes a third
    // read that brings nothing.
    for (size_t size = lineBytes * 256; size == lineBytes * 256;) {
        const std::vector<uint8_t> block = read_block(size);
        whole.insert(whole.end(), block.begin(), block.end());
        size = block.size();
    }
    // Drops a part of a line at the end, since the height is worked out from whole lines.
    whole.resize(whole.size() / lineBytes * lineBytes);
    return whole;
}

void Sheet::deliver_whole(SANE_Parameters frame)
{
    std::vector<uint8_t> page = read_frame(frame);
    Shape shape = shape_of(frame, uint32_t(page.size() / size_t(frame.bytes_per_line)), scanner_.resolution());
    if (frame.format >= SANE_FRAME_RED) {
        const size_t size = page.size();
        std::vector<uint8_t> colors(size * 3);
        for (int pass = 1;; ++pass) {
            // The three frames must match in size and have 8 bits a sample, or their bytes would
            // not line up in colors.
            if (frame.format < SANE_FRAME_RED || frame.depth != 8 || page.size() != size)
                throw Failure(VSC_INCOMPLETE, scanner_.name());
            for (size_t i = 0; i < size; ++i)
                colors[i * 3 + size_t(frame.format - SANE_FRAME_RED)] = page[i];
            if (pass == 3)
                break;
            check(sane_start(scanner_.handle()), scanner_.name());
            // The format read here tells which colour comes next, so the order of the colours is
            // left to the device.
            check(sane_get_parameters(scanner_.handle(), &frame), scanner_.name());
            page = read_frame(frame);
        }
        page = std::move(colors);
        shape.lineBytes *= 3;
        shape.samples = 3;
    }
    begin_lines(shape);
    // lineBytes already counts all three colours here, so each block ends at the end of a line.
    const size_t blockBytes = size_t(linesPerBlock_) * shape.lineBytes;
    for (size_t at = 0; at < page.size(); at += blockBytes)
        add({page.begin() + ptrdiff_t(at), page.begin() + ptrdiff_t(std::min(at + blockBytes, page.size()))});
}
