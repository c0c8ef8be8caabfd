/*
 * Reads one sheet from the device and hands it to the host as a shape followed by slots of bytes.
 * Frames with a known number of lines that hold grey or RGB go straight into the host's slots. If
 * the height is unknown or the colours come as separate frames, the whole page is gathered first,
 * since begin_page needs the final shape. A failure at any point gives the sheet up before it is
 * passed on to the caller.
 */
#include "sheet.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <vector>

#include "failure.h"
#include "host.h"
#include "ring.h"
#include "sane_status.h"

namespace {

Shape shape_of(const SANE_Parameters &frame, uint32_t lines, uint32_t resolution)
{
    // A frame of a single colour counts as one sample here; pass_on_whole corrects that once the
    // three are joined.
    return {uint32_t(frame.pixels_per_line), uint32_t(frame.bytes_per_line),           lines,
            uint32_t(frame.depth),           frame.format == SANE_FRAME_RGB ? 3u : 1u, resolution};
}

SANE_Parameters frame_of(const Scanner &scanner)
{
    SANE_Parameters frame{};
    check(sane_get_parameters(scanner.handle(), &frame), scanner.name());
    // Later code divides by bytes_per_line, so it must not be zero.
    if (frame.depth > 8 || frame.bytes_per_line < 1 || frame.pixels_per_line < 1)
        throw Failure(VSC_UNSUPPORTED, scanner.name());
    return frame;
}

// Fills the room, but for the end of the frame: fewer bytes come only there.
size_t read(const Scanner &scanner, uint8_t *room, size_t size)
{
    size_t done = 0;
    while (done < size) {
        SANE_Int length = 0;
        // The limit of 1 MiB for each call keeps the length within SANE_Int, however much is left.
        const auto most = SANE_Int(std::min<size_t>(size - done, 1 << 20));
        const SANE_Status status = sane_read(scanner.handle(), room + done, most, &length);
        // Comes before the status is judged, so a stop wins over an error or the end of the frame.
        host::check_stop();
        if (status == SANE_STATUS_EOF)
            break;
        check(status, scanner.name());
        done += size_t(std::max(length, 0));
    }
    return done;
}

// A device waits until the end of its frame was read.
void read_end(const Scanner &scanner)
{
    uint8_t rest[4096];
    for (SANE_Int length = 0; sane_read(scanner.handle(), rest, sizeof rest, &length) == SANE_STATUS_GOOD;) {}
}

void pass_on(const Scanner &scanner, const SANE_Parameters &frame)
{
    host::begin_page(shape_of(frame, uint32_t(frame.lines), scanner.resolution()));
    for (size_t left = size_t(frame.lines) * size_t(frame.bytes_per_line); left > 0;) {
        // The device writes directly into the slot, without a copy between. A page of 600000 bytes
        // goes out as 262144, 262144 and 75712.
        const size_t size = std::min(left, Ring::SLOT);
        if (read(scanner, host::free_slot(), size) < size)
            throw Failure(VSC_INCOMPLETE, scanner.name());
        host::send_slot(size);
        left -= size;
    }
    read_end(scanner);
}

// ---- sheets whose height is known at their end, and colours that come one after the other ----

std::vector<uint8_t> read_frame(const Scanner &scanner, const SANE_Parameters &frame)
{
    const auto lineBytes = size_t(frame.bytes_per_line);
    std::vector<uint8_t> whole;
    if (frame.lines >= 0) {
        whole.resize(size_t(frame.lines) * lineBytes);
        if (read(scanner, whole.data(), whole.size()) < whole.size())
            throw Failure(VSC_INCOMPLETE, scanner.name());
        read_end(scanner);
        return whole;
    }
    const size_t block = 256 * lineBytes;
    size_t done = 0;
    // A block that is not filled marks the end of the frame. With lines of 100 bytes and 25650
    // bytes read, the second block brings 50, and the cut below leaves 256 whole lines.
    for (size_t count = block; count == block; done += count) {
        whole.resize(done + block);
        count = read(scanner, whole.data() + done, block);
    }
    whole.resize(done / lineBytes * lineBytes);
    return whole;
}

void pass_on_whole(const Scanner &scanner, SANE_Parameters frame)
{
    std::vector<uint8_t> page = read_frame(scanner, frame);
    Shape shape = shape_of(frame, uint32_t(page.size() / size_t(frame.bytes_per_line)), scanner.resolution());
    if (frame.format >= SANE_FRAME_RED) {
        const size_t size = page.size();
        std::vector<uint8_t> colors(size * 3);
        for (int pass = 1;; ++pass) {
            if (frame.format < SANE_FRAME_RED || frame.depth != 8 || page.size() != size)
                throw Failure(VSC_INCOMPLETE, scanner.name());
            // The format gives the place within each pixel, so the colours may come in any order:
            // byte 10 of a green frame goes to 31.
            for (size_t i = 0; i < size; ++i)
                colors[i * 3 + size_t(frame.format - SANE_FRAME_RED)] = page[i];
            if (pass == 3)
                break;
            // Each colour is a frame with its own start and its own parameters.
            check(sane_start(scanner.handle()), scanner.name());
            frame = frame_of(scanner);
            page = read_frame(scanner, frame);
        }
        page = std::move(colors);
        shape.lineBytes *= 3;
        shape.samples = 3;
    }
    host::begin_page(shape);
    for (size_t at = 0; at < page.size(); at += Ring::SLOT) {
        const size_t size = std::min(Ring::SLOT, page.size() - at);
        std::memcpy(host::free_slot(), page.data() + at, size);
        host::send_slot(size);
    }
}

} // namespace

void scan_sheet(Scanner &scanner)
{
    try {
        scanner.start_sheet();
        const SANE_Parameters frame = frame_of(scanner);
        if (frame.lines < 0 || frame.format >= SANE_FRAME_RED)
            pass_on_whole(scanner, frame);
        else
            pass_on(scanner, frame);
    } catch (...) {
        scanner.give_up_sheet();
        throw;
    }
    // Stays outside the try, so that a sheet is either ended or given up, not both.
    scanner.sheet_ended();
}
