#include "IMF/fax_decoder.h"

#include <algorithm>
#include <utility>

#include "IMF/fax_codes.h"

using namespace fax;

namespace {

constexpr int LINE_END_ZEROS = 11;
constexpr int PAGE_END_MARKS = 6; // line ends in a row

} // namespace

FaxDecoder::FaxDecoder(CODEC_READ read, void *context, int32_t width, const Coding &coding)
    : input_(read, context, coding.lowFirst), width_(width), coding_(coding), line_(width), above_(width),
      pixels_(size_t(width) / 64 + 2)
{
}

void FaxDecoder::restart()
{
    input_.restart();
    badLines_ = 0;
    marked_ = pixelMode_ = false;
    whiteLeft_ = blackLeft_ = 0;
    above_.count = 0;
    above_.close(width_);
    paint(above_);
}

ZOVERR FaxDecoder::line(uint8_t *out, bool isLast)
{
    const size_t bytes = size_t(width_ + 7) / 8;
    const Outcome outcome = read_line();
    if (outcome == PageEnd)
        return ZOV_IMG_NOTHING_FOUND;
    if (input_.overrun(input_.window))
        return ZOV_IMF_READ;
    if (outcome == Good && (!coding_.exact || is_exact(isLast))) {
        badLines_ = 0;
        std::memcpy(out, pixels_.data(), bytes);
        return ZOV_OK;
    }
    if (++badLines_ > coding_.tolerated)
        return ZOV_IMF_LINE;
    line_.count = badLines_ > 1 ? 0 : line_.count & ~1; // a black run without its end is not known
    line_.close(width_);
    paint(line_);
    std::memcpy(out, pixels_.data(), bytes);
    paint(above_);
    return ZOV_OK;
}

FaxDecoder::Outcome FaxDecoder::read_line()
{
    bool oneDimensional = !coding_.twoDimensional;
    if (const Outcome outcome = read_marks(oneDimensional); outcome != Good)
        return outcome;
    line_.count = 0;
    isTooLong_ = false;
    Window w = input_.window;
    Outcome outcome;
    int32_t x = -1;
    do
        outcome = pixelMode_ ? read_pixels(w, x) : oneDimensional ? read_runs(w, x) : read_changes(w, x);
    while (outcome == OtherMode);
    if (coding_.wholeBytes)
        w.drop_to_byte();
    input_.window = w;
    return outcome;
}

// Where most lines are too long or go on, their writer meant them so.
bool FaxDecoder::is_exact(bool isLast)
{
    input_.fill(input_.window);
    const bool ends = isLast || !marked_ || !coding_.lineEnds || input_.window.zeros() >= LINE_END_ZEROS;
    const bool isExact = ends && !isTooLong_;
    ++(isExact ? exactLines_ : otherLines_);
    return isExact || exactLines_ <= otherLines_;
}

// Line ends before a line, and in two dimensions the bit behind them that tells how the line is coded. Fill bits make a
// line end longer. Data that has none at all is read without.
FaxDecoder::Outcome FaxDecoder::read_marks(bool &oneDimensional)
{
    if (!coding_.lineEnds && !coding_.lineKinds && (coding_.twoDimensional || coding_.exact))
        return Good;
    if (!coding_.lineEnds)
        return pass_stray_mark(oneDimensional);
    Window w = input_.window;
    int marks = 0;
    for (input_.fill(w); marks < PAGE_END_MARKS && !input_.overrun(w); input_.fill(w)) {
        if (w.zeros() >= LINE_END_ZEROS) {
            skip_zeros(w);
            w.drop(1);
            ++marks;
            marked_ = true;
            if (coding_.lineKinds) {
                input_.fill(w);
                oneDimensional = int64_t(w.bits) < 0;
                w.drop(1);
            }
        } else if (!marks && (marked_ || coding_.lineKinds)) {
            w.drop(w.zeros() + 1); // the rest of a damaged line
        } else {
            break;
        }
    }
    input_.window = w;
    return marks == PAGE_END_MARKS || (marks > 1 && input_.overrun(w)) ? PageEnd : Good;
}

// Where no line ends are expected, one may stand all the same. Zeros alone are the end of the data.
FaxDecoder::Outcome FaxDecoder::pass_stray_mark(bool &oneDimensional)
{
    Window w = input_.window;
    Outcome outcome = Good;
    input_.fill(w);
    if (w.zeros() >= LINE_END_ZEROS) {
        skip_zeros(w);
        w.drop(1);
        outcome = input_.overrun(w) ? Bad : coding_.pageEnd ? PageEnd : Good;
    }
    if (coding_.lineKinds) {
        input_.fill(w);
        oneDimensional = int64_t(w.bits) < 0;
        w.drop(1);
    }
    input_.window = w;
    return outcome;
}

// Answers their number; the next bit is then a 1, or the stream has ended.
int32_t FaxDecoder::skip_zeros(Window &w)
{
    int32_t total = 0;
    for (;;) {
        input_.fill(w);
        const int zeros = std::min(w.zeros(), w.count);
        total = std::min(total + zeros, 1 << 20);
        w.drop(zeros);
        if (w.count)
            return total;
        if (input_.overrun(w)) {
            input_.fill(w); // callers go on behind the next bit
            return total;
        }
    }
}

// The length, or a negative mark of fax_codes.h. Takes up to 13 bits without filling up.
inline int32_t FaxDecoder::read_run(Window &w, bool black)
{
    const RunTable &table = black ? BlackTable : WhiteTable;
    for (int32_t run = 0;;) {
        RunCode code = table.first[w.bits >> 56];
        if (code.run == LongerCode)
            code = table.all[w.bits >> (64 - LONGEST_RUN_CODE)];
        if (code.run < 0)
            return code.run;
        w.drop(code.length);
        run = std::min(run + code.run, width_ + 1); // too long is enough to know
        if (code.run < 64)
            return run;
        input_.fill(w);
    }
}

FaxDecoder::Outcome FaxDecoder::read_runs(Window &window, int32_t &position)
{
    Window w = window;
    int32_t x = std::max(position, 0);
    int32_t *here = line_.at + line_.count;
    Outcome outcome = Good;
    for (bool black = line_.count & 1; x < width_;) {
        input_.fill(w);
        if (!black) {
            const RunPair pair = PAIR_TABLE[w.bits >> (64 - PAIR_BITS)];
            if (pair.length && x + pair.white < width_) { // else the second code belongs to the next line
                w.drop(pair.length);
                here[0] = x + pair.white;
                here[1] = x = x + pair.white + pair.black;
                here += 2;
                continue;
            }
        }
        const int32_t run = read_run(w, black);
        if (run < 0) {
            pixelMode_ = run == Uncompressed;
            outcome = pixelMode_ ? OtherMode : Bad;
            if (run != LineEnd)
                w.drop(pixelMode_ ? UNCOMPRESSED_WORD.length : 1);
            break;
        }
        x += run;
        black = !black;
        if (run || here == line_.at)
            *here++ = x;
        else
            --here;
    }
    window = w;
    position = x;
    line_.count = int32_t(here - line_.at);
    isTooLong_ = x > width_;
    if (outcome == Good)
        finish_line();
    return outcome;
}

// `above` is the next change of the line above at which the colour turns as it will turn next in this line.
FaxDecoder::Outcome FaxDecoder::read_changes(Window &window, int32_t &position)
{
    Window w = window;
    int32_t x = position;
    const int32_t *above = above_.at + (line_.count & 1), *const aboveEnd = above_.at + above_.count;
    while (*above <= x)
        above += 2;
    int32_t *here = line_.at + line_.count;
    bool same = x < 0;
    Outcome outcome = Good;
    for (;;) {
        input_.fill(w);
        if (int64_t(w.bits) < 0) { // a row of ones: each change lies below the one above
            const int32_t changes = std::min(std::countl_one(w.bits), w.count);
            const int32_t left = above < aboveEnd ? int32_t(aboveEnd - above) : 0;
            const int32_t copied = std::min(changes, left);
            for (int32_t i = 0; i < copied; i += 4)
                std::memcpy(here + i, above + i, 16);
            here += copied;
            above += copied;
            if (changes > left) {
                w.drop(left + 1);
                break;
            }
            w.drop(changes);
            x = here[-1];
            continue;
        }
        same = false;
        const ModeCode code = MODE_TABLE[w.bits >> (64 - LONGEST_MODE)];
        if (code.mode == Vertical) {
            const int32_t change = *above + code.offset;
            w.drop(code.length);
            if (change >= width_)
                break;
            if (change <= x) {
                outcome = Bad;
                break;
            }
            *here++ = x = change;
            above = above[-1] > x ? above - 1 : above + 1;
        } else if (code.mode == Horizontal) {
            w.drop(code.length);
            const bool black = (here - line_.at) & 1;
            const int32_t first = read_run(w, black);
            const int32_t second = first < 0 ? first : read_run(w, !black);
            x = std::max(x, 0);
            if (second < 0 || x + first + second > width_) {
                outcome = Bad;
                break;
            }
            line_.count = int32_t(here - line_.at);
            line_.add(x += first);
            line_.add(x += second);
            here = line_.at + line_.count;
            if (x >= width_)
                break;
        } else if (code.mode == Pass) {
            w.drop(code.length);
            x = above[1];
            if (x >= width_)
                break;
            above += 2;
        } else {
            outcome = OtherMode;
            break;
        }
        while (*above <= x)
            above += 2;
    }
    window = w;
    position = x;
    line_.count = int32_t(here - line_.at);
    if (outcome == OtherMode)
        return read_other_mode(window, x);
    if (outcome == Good && !(same && line_.count == above_.count)) // else the line above once more
        finish_line();
    return outcome;
}

// Codes that begin with six zeros or more: pixels without coding, the end of the page, or nothing that exists.
FaxDecoder::Outcome FaxDecoder::read_other_mode(Window &w, int32_t x)
{
    for (const CodeWord word : {UNCOMPRESSED_WORD, SHORT_UNCOMPRESSED_WORD}) {
        if (w.bits >> (64 - word.length) == word.code) {
            w.drop(word.length);
            pixelMode_ = true;
            return OtherMode;
        }
    }
    if (coding_.lineEnds)
        return Bad; // with the bits left for the search for the next line
    const int32_t zeros = skip_zeros(w);
    const bool isMark =
        zeros >= LINE_END_ZEROS && (zeros < LINE_END_ZEROS + 8 || input_.overrun(w)); // from any bit of a byte
    w.drop(1);
    return isMark && x < 0 ? PageEnd : Bad;
}

// Pixels in groups: up to four white ones and a black one, or five white ones. A last group of up to four white pixels
// tells the colour of the next run, and coding goes on.
FaxDecoder::Outcome FaxDecoder::read_pixels(Window &w, int32_t &x)
{
    x = std::max(x, 0);
    bool last = false, black = false;
    for (;;) {
        int32_t white = std::exchange(whiteLeft_, 0), blackPixels = std::exchange(blackLeft_, 0);
        if (!white && !blackPixels) {
            input_.fill(w);
            const int zeros = w.zeros();
            if (zeros > 10) {
                pixelMode_ = false;
                return Bad;
            }
            last = zeros > 5;
            white = last ? zeros - 6 : zeros;
            blackPixels = zeros < 5;
            w.drop(zeros + 1);
            if (last) {
                black = int64_t(w.bits) < 0;
                w.drop(1);
                pixelMode_ = false;
            }
        }
        const int32_t room = width_ - x, whiteHere = std::min(white, room);
        const int32_t blackHere = std::min(blackPixels, room - whiteHere);
        whiteLeft_ = last ? 0 : white - whiteHere;
        blackLeft_ = blackPixels - blackHere;
        if (whiteHere && (line_.count & 1))
            line_.add(x);
        x += whiteHere;
        if (blackHere && !(line_.count & 1))
            line_.add(x);
        x += blackHere;
        if (x >= width_) {
            finish_line();
            return Good;
        }
        if (last) {
            if (black != bool(line_.count & 1))
                line_.add(x);
            return OtherMode;
        }
    }
}

// Makes the line the one above the next.
void FaxDecoder::finish_line()
{
    line_.close(width_);
    paint(line_);
    std::swap(line_, above_);
}

// One word of pixels at a time, first pixel highest, as the bytes of a line have them.
void FaxDecoder::paint(const FaxChanges &line)
{
    uint64_t *word = pixels_.data(), *const end = word + pixels_.size() - 1;
    uint64_t *const begin = word;
    uint64_t pixels = 0;
    for (int32_t i = 0; i < line.count; i += 2) {
        const int32_t from = line.at[i], to = line.at[i + 1];
        for (uint64_t *const first = begin + (from >> 6); word < first; pixels = 0)
            *word++ = first_bit_highest(pixels);
        pixels |= ~uint64_t(0) >> (from & 63);
        for (uint64_t *const last = begin + (to >> 6); word < last; pixels = ~uint64_t(0))
            *word++ = first_bit_highest(pixels);
        pixels &= ~(~uint64_t(0) >> (to & 63));
    }
    for (; word <= end; pixels = 0)
        *word++ = first_bit_highest(pixels);
}

FaxDecoder::Coding tiff_coding(int32_t compression, int32_t options)
{
    FaxDecoder::Coding coding;
    if (compression == 2) {
        coding.wholeBytes = true;
    } else if (compression == 3) {
        coding.lineEnds = true;
        coding.twoDimensional = coding.lineKinds = options & 1;
    } else {
        coding.twoDimensional = coding.pageEnd = true;
    }
    return coding;
}
