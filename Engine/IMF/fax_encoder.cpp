/*
 * Turns rows of 1-bit pixels into fax codes, one call of line() for each row. A row is first
 * reduced to the positions where its colour changes, then written as run lengths or as differences
 * from the row before. That row is kept in above_, so rows must come in page order; restart() puts
 * an empty one in its place, and finish() writes the closing mark.
 */
#include "IMF/fax_encoder.h"

#include <utility>

#include "IMF/fax_codes.h"
#include "qvkit/kernels.h"

using namespace fax;

FaxEncoder::FaxEncoder(CODEC_WRITE write, void *context, int32_t width, int32_t format)
    : output_(write, context), width_(width), format_(format), line_(width), above_(width)
{
}

void FaxEncoder::restart()
{
    alone_ = true;
    above_.count = 0;
    above_.close(width_);
}

bool FaxEncoder::line(const uint8_t *pixels)
{
    // The costliest line, with single pixels, takes 6 bits a pixel.
    if (!output_.make_room(size_t(width_) + 64))
        return false;
    static_assert(sizeof(RUN) == 2 * sizeof(int32_t));
    line_.count = 2 * GetLineRuns(pixels, reinterpret_cast<RUN *>(line_.at), width_ / 2 + 3, 0, width_);
    line_.close(width_);
    // Only FF_TIFG32 uses alone_: the first row after restart() stands by itself and gets the tag
    // bit 1, later ones get 0.
    const bool alone = format_ == FF_TIFG32 ? std::exchange(alone_, false) : format_ != FF_TIFG4;
    if (format_ == FF_TIFHU)
        output_.fill_byte();
    else if (format_ != FF_TIFG4)
        put_line_end();
    if (format_ == FF_TIFG32)
        output_.put(alone, 1);
    if (alone)
        put_runs();
    else
        put_changes();
    std::swap(line_, above_);
    return true;
}

// Eleven zeros or more and a one that closes a byte.
void FaxEncoder::put_line_end() { output_.put(1, 12 + ((4 - output_.open_bits()) & 7)); }

// A run of 200 takes words[66] for 192 and words[8] for the rest. The last word is written even
// for a rest of 0, since it ends the run.
void FaxEncoder::put_run(int32_t run, bool black)
{
    const auto &words = (black ? BlackWords : WhiteWords).word;
    constexpr int32_t LONGEST = 64 * MAKE_UPS;
    for (; run >= LONGEST + 64; run -= LONGEST)
        output_.put(words[63 + MAKE_UPS].code, words[63 + MAKE_UPS].length);
    if (run >= 64) {
        const CodeWord word = words[size_t(63 + run / 64)];
        output_.put(word.code, word.length);
        run &= 63;
    }
    output_.put(words[size_t(run)].code, words[size_t(run)].length);
}

// Even entries end white runs, so a row that starts black begins with a white run of 0.
void FaxEncoder::put_runs()
{
    int32_t x = 0;
    for (int32_t i = 0; x < width_; ++i) {
        put_run(line_.at[i] - x, i & 1);
        x = line_.at[i];
    }
}

void FaxEncoder::put_changes()
{
    const int32_t *here = line_.at, *above = above_.at;
    for (int32_t x = -1; x < width_;) {
        const int32_t offset = *here - *above;
        if (offset == 0) {
            output_.put(1, 1);
            x = *here++;
            ++above;
            continue;
        }
        // Both changes above come before the next one here, so they are passed over and no change
        // of this row is used up.
        if (above[1] < *here) {
            output_.put(PASS_WORD.code, PASS_WORD.length);
            x = above[1];
            above += 2;
        } else if (offset >= -3 && offset <= 3) {
            output_.put(VERTICAL_WORDS[offset + 3].code, VERTICAL_WORDS[offset + 3].length);
            x = *here++;
            // The colour has flipped, and the change before may still lie ahead: with 8, 9 here
            // under 10, 12 above, coding 9 against 12 steps back to 10.
            above = above[-1] > x ? above - 1 : above + 1;
        } else {
            output_.put(HORIZONTAL_WORD.code, HORIZONTAL_WORD.length);
            const bool black = (here - line_.at) & 1;
            put_run(here[0] - std::max(x, 0), black);
            put_run(here[1] - here[0], !black);
            x = here[1];
            here += 2;
        }
        // Steps of two keep the colour. The test of x stops the search once the row is done, when
        // no change above can lie further right.
        while (*above <= x && x < width_)
            above += 2;
    }
}

bool FaxEncoder::finish()
{
    if (!output_.make_room(64))
        return false;
    if (format_ == FF_TIFG4) {
        output_.fill_byte();
        // Two line ends of twelve bits each.
        output_.put(0x001001, 24);
    } else {
        for (int i = 0; i < 6; ++i)
            put_line_end();
    }
    return output_.finish();
}
