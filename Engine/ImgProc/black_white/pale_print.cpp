// The bold edges of black letters are told from pale letters by the ink they surround: black spreads over all that hangs
// together with it. What is left are pale letters, dirt, and the noise of photographs; letters stand in rows.
#include "ImgProc/black_white/pale_print.h"

#include <algorithm>
#include <vector>

#include "IMG/image_calls.h"
#include "bit_words.h"
#include "qvkit/kernels.h"
#include "rects.h"

namespace {

constexpr int ROUNDS = 2;       // down and up; letters are no mazes
constexpr int LEAST_IN_ROW = 2; // letters

// All pixels of `ink` in runs that the seeds touch.
uint64_t spread_along(uint64_t seeds, uint64_t ink)
{
    uint64_t right = seeds & ink, left = right, rightWay = ink, leftWay = ink;
    for (int by = 1; by < 64; by *= 2) {
        right |= rightWay & right >> by;
        left |= leftWay & left << by;
        rightWay &= rightWay >> by;
        leftWay &= leftWay << by;
    }
    return right | left;
}

// Boxes of the size of letters, and the boxes of all rows of them.
class Rows {
public:
    explicit Rows(int resolution) : least_(std::max(4, resolution / 45)), most_(resolution / 2), figure_(resolution / 6)
    {
    }

    static int32_t visit(const RECT *box, int32_t, int32_t, void *user)
    {
        auto &self = *static_cast<Rows *>(user);
        const int height = Height(*box), width = Width(*box);
        if (height >= self.least_ && height <= self.most_ && width <= 12 * height)
            self.letters_.push_back(*box);
        return 1;
    }

    std::vector<RECT> find()
    {
        std::sort(letters_.begin(), letters_.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
        struct Row {
            RECT box;
            RECT last;
            int count;
        };
        std::vector<Row> open;
        std::vector<RECT> rows;
        const auto close = [&](const Row &row) {
            const int height = Height(row.box), width = Width(row.box);
            const bool isFigure = height >= figure_ && width <= height; // as the number of a step
            if (row.count >= LEAST_IN_ROW || width > 3 * height || isFigure)
                rows.push_back(Widened(row.box, height / 2, height / 3));
        };
        for (const RECT &letter : letters_) {
            std::erase_if(open, [&](const Row &row) {
                const bool past = letter.left - row.last.right > 2 * Height(row.last);
                if (past)
                    close(row);
                return past;
            });
            const auto row = std::find_if(open.begin(), open.end(), [&](const Row &candidate) {
                const int common =
                    std::min(letter.bottom, candidate.last.bottom) - std::max(letter.top, candidate.last.top);
                const auto [less, more] = std::minmax({Height(letter), Height(candidate.last)});
                return 2 * common > less && more < 3 * less;
            });
            if (row == open.end()) {
                open.push_back({letter, letter, 1});
                continue;
            }
            row->box = Bounds(row->box, letter);
            row->last = letter;
            ++row->count;
        }
        for (const Row &row : open)
            close(row);
        return rows;
    }

private:
    const int least_, most_, figure_; // heights; a figure may stand alone
    std::vector<RECT> letters_;
};

} // namespace

PalePrint::PalePrint(SIZE size, SIZE resolution)
    : pale_(check(ImageNew())), bytes_((size.cx + 7) / 8), words_((size.cx + 63) / 64), pitch_(words_ + 2),
      dark_(size_t(pitch_) * size_t(size.cy + 2))
{
    check(pale_->Create(size, resolution, 1));
    check(pale_->ClearRect(nullptr));
}

void PalePrint::take(int y, const uint8_t *pale, const uint8_t *dark)
{
    std::copy_n(pale, bytes_, pale_->GetLineAddress(y));
    for (int i = 0; i < words_; ++i)
        dark_line(y)[i] = load_word(dark + 8 * i, bytes_ - 8 * i);
}

// Black ink goes on in everything that hangs together with it.
void PalePrint::spread(int y, int from)
{
    const uint8_t *const pale = pale_->GetLineAddress(y);
    uint64_t *const to = dark_line(y);
    const uint64_t *const near = dark_line(from);
    for (int i = 0; i < words_; ++i) {
        const uint64_t ink = load_word(pale + 8 * i, bytes_ - 8 * i);
        if (!(ink & ~to[i]))
            continue;
        const uint64_t seeds =
            to[i] | left_of(to, i) | right_of(to, i) | near[i] | left_of(near, i) | right_of(near, i);
        if (seeds & ink)
            to[i] |= spread_along(seeds, ink);
    }
}

// False when no pale print is left.
bool PalePrint::take_out_black()
{
    const int height = pale_->Height();
    for (int round = 0; round < ROUNDS; ++round) {
        for (int y = 0; y < height; ++y)
            spread(y, y - 1);
        for (int y = height - 1; y >= 0; --y)
            spread(y, y + 1);
    }
    uint64_t rest = 0;
    for (int y = 0; y < height; ++y)
        for (int i = 0; i < words_; ++i) {
            uint8_t *at = pale_->GetLineAddress(y) + 8 * i;
            const uint64_t left = load_word(at, bytes_ - 8 * i) & ~dark_line(y)[i];
            store_word(at, left, bytes_ - 8 * i);
            rest |= left;
        }
    return rest;
}

void PalePrint::add_to(CImage *page)
{
    if (!take_out_black())
        return;
    Rows rows(page->YRes());
    check(ImageSegmentation(pale_.get(), nullptr, Rows::visit, &rows));
    const LockedPixels to(page), from(pale_.get());
    for (const RECT &row : rows.find()) {
        const int first = std::max(0, row.left / 8), end = std::min(bytes_, (row.right + 7) / 8);
        for (int y = std::max(0, row.top); y < std::min(to.height, row.bottom); ++y)
            for (int i = first; i < end; ++i)
                to.line(y)[i] |= from.line(y)[i];
    }
}
