// Faxes of standard resolution have half as many lines as they should: 204 by 98 dots per inch.
//
// ImgStdFax makes a copy with twice the lines. Each new line lies above its source line and takes the pixels that
// connect the strokes of both neighbours; source pixels that stick out of a slanted edge give way. All rules look at
// the eight neighbours of a pixel and are worked out for 64 pixels at a time.

#include <vector>

#include "IMG/Kernels/bits.h"
#include "IMG/answers.h"
#include "IMG/likely_resolution.h"
#include "IMG/lines/line_reader.h"
#include "IMG/lines/line_writer.h"
#include "zovcore.h"

namespace {

constexpr int32_t LEAST_X = 180, MOST_X = 240, LEAST_Y = 90, MOST_Y = 120; // dpi of a standard fax
constexpr int32_t LEAST_LINES = 4;                                         // for smoothing

using Words = std::vector<uint64_t>; // the leftmost pixel in the highest bit; one white word at either end

Words read_words(LineReader &reader, std::vector<uint8_t> &line)
{
    std::fill(line.begin(), line.end(), 0);
    reader.read(line.data());
    Words words(line.size() / 8 + 2);
    for (size_t i = 0; i < line.size() / 8; ++i)
        words[i + 1] = load_word(&line[8 * i]);
    return words;
}

void write_words(LineWriter &writer, const Words &words, std::vector<uint8_t> &line)
{
    for (size_t i = 0; i < line.size() / 8; ++i)
        store_word(&line[8 * i], words[i + 1]);
    writer.write(line.data());
}

struct Smoothed {
    Words above, source, below; // pixels for the new line above, what stays, pixels for the new line below
};

Smoothed smooth(const Words &previous, const Words &line, const Words &next)
{
    Smoothed out{Words(line.size()), Words(line.size()), Words(line.size())};
    for (size_t i = 1; i + 1 < line.size(); ++i) {
        const uint64_t p = line[i], l = left_of(line.data(), i), r = right_of(line.data(), i);
        const uint64_t u = previous[i], ul = left_of(previous.data(), i), ur = right_of(previous.data(), i);
        const uint64_t d = next[i], dl = left_of(next.data(), i), dr = right_of(next.data(), i);

        const uint64_t keep = ~((u & ((dr & dl & ur & ul & d) | ~(dr | dl | d))) | (d & ~(ur | ul | u))) | r | l;
        out.source[i] = p & keep;
        out.below[i] = p & d & ~keep;
        out.above[i] = (p & (((dr | r | ur | d) & ul) | ((dl | l | d) & ur) | (r & l & ~(ur | ul)) | u)) |
                       (u & ((((ur & ~(dr | ul)) | (ul & ~(dl | ur))) & (r | l)) | (r & l)));
    }
    return out;
}

void double_smoothly(LineReader &reader, LineWriter &writer)
{
    std::vector<uint8_t> line((reader.bytes_per_line() + 7) / 8 * 8);
    const Words white(line.size() / 8 + 2);
    Words previous = white, current = read_words(reader, line), fromAbove = white;
    while (true) {
        const bool last = reader.lines_left() == 0;
        Words next = last ? white : read_words(reader, line);
        Smoothed smoothed = smooth(previous, current, next);
        for (size_t i = 0; i < fromAbove.size(); ++i)
            smoothed.above[i] |= fromAbove[i];
        write_words(writer, smoothed.above, line);
        write_words(writer, smoothed.source, line);
        if (last)
            return;
        fromAbove = std::move(smoothed.below);
        previous = std::move(current);
        current = std::move(next);
    }
}

void double_plainly(LineReader &reader, LineWriter &writer)
{
    std::vector<uint8_t> line(reader.bytes_per_line());
    while (reader.lines_left() > 0) {
        reader.read(line.data());
        writer.write(line.data());
        writer.write(line.data());
    }
}

bool is_standard_fax(SIZE resolution)
{
    return resolution.cx >= LEAST_X && resolution.cx <= MOST_X && resolution.cy >= LEAST_Y && resolution.cy <= MOST_Y;
}

// Null when it fails.
std::unique_ptr<CImage> with_all_lines(CImage &image, SIZE resolution, bool smooth)
{
    std::unique_ptr<LineReader> reader = LineReader::open(image, nullptr, IMG_ROTATE_NO);
    if (!reader)
        return nullptr;
    std::unique_ptr<CImage> doubled(image.ImageConstructor(0));
    if (!doubled) {
        SetImgErrorCode(ZOV_NO_MEMORY);
        return nullptr;
    }
    const std::unique_ptr<LineWriter> writer =
        LineWriter::open(*doubled, {image.Width(), 2 * image.Height()}, {resolution.cx, 2 * resolution.cy}, 1, {});
    if (!writer)
        return nullptr;
    if (smooth && image.Height() >= LEAST_LINES)
        double_smoothly(*reader, *writer);
    else
        double_plainly(*reader, *writer);
    return writer->finish() ? std::move(doubled) : nullptr;
}

} // namespace

ZOVERR ImgStdFax(CImage *image, HIMG *out, int32_t smooth)
{
    if (const ZOVERR code = need(image, out))
        return code;
    return flat([&]() -> ZOVERR {
        *out = nullptr;
        if (!is_standard_fax(image->Resolution()))
            return ZOV_IMG_RESOLUTION;
        if (image->BitsPerPixel() != 1)
            return ZOV_IMG_DEPTH;
        std::unique_ptr<CImage> doubled = with_all_lines(*image, image->Resolution(), smooth != 0);
        if (!doubled)
            return failure();
        *out = doubled.release()->Handle();
        return ZOV_OK;
    });
}

namespace {

// Programs that convert faxes lose their resolution, but the length of a line stays; others give a fax's figures to pages
// whose lines are all there.
SIZE fax_resolution(CImage &image)
{
    constexpr int32_t FAX_LINE = 1728; // pixels
    const SIZE own = image.Resolution();
    const bool standard = is_standard_fax(own);
    if (!standard && image.Width() != FAX_LINE)
        return own;
    const SIZE likely = likely_resolution(image);
    return standard && likely.cy < 2 * own.cy ? own : likely;
}

// 0 also when the page is no standard fax; `corrected` tells.
ZOVERR correct(CImage &image, bool &corrected)
{
    const SIZE resolution = fax_resolution(image);
    corrected = false;
    if (!is_standard_fax(resolution))
        return ZOV_OK;
    const std::unique_ptr<CImage> doubled = with_all_lines(image, resolution, true);
    if (!doubled || !image.AttachBitmap(*doubled))
        return failure();
    corrected = true;
    image.SetFaxCorrection();
    ZovTrace(TRACE_LINE, "ImgFaxCorrection: correction\n");
    return ZOV_OK;
}

} // namespace

ZOVERR ImgFaxCorrection(HIMG handle)
{
    return with_image(handle, PageUse::CHANGES, [](CImage &image) -> ZOVERR {
        if (image.BitsPerPixel() != 1)
            return ZOV_OK;
        CImage *bin = image.GetBin();
        if (image.GetLockCounter() > 0 || (bin && bin->GetLockCounter() > 0))
            return RetImgErrorCode(ZOV_IMG_LOCKED);
        bool corrected = false;
        if (ZOVERR code = correct(image, corrected); code || !corrected)
            return code;
        for (int32_t i = 0; i < image.ZoneCount(); ++i) {
            RECT rect = image.Zone(i).rect;
            rect.top *= 2;
            rect.bottom *= 2;
            image.RescaleZone(i, &rect);
        }
        const ZOVERR code = bin ? correct(*bin, corrected) : ZOV_OK;
        keep_twin(image);
        return code;
    });
}
