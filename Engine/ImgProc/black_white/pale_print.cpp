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
constexpr int CELL = LocalThresholds::CELL_SIZE;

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

    // A figure as large as the number of a step may stand alone, unless it is a piece of something larger.
    template <class IsPiece>
    std::vector<RECT> find(IsPiece isPiece)
    {
        std::sort(letters_.begin(), letters_.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
        struct Row {
            RECT box;
            RECT last;
            int count;
        };
        std::vector<Row> open;
        std::vector<RECT> rows, single;
        const auto close = [&](const Row &row) {
            const int height = Height(row.box), width = Width(row.box);
            const bool hasSizeOfFigure = height >= figure_ && width <= height;
            if (row.count >= LEAST_IN_ROW || width > 3 * height || (hasSizeOfFigure && !isPiece(row.box)))
                rows.push_back(row.box);
            else if (!hasSizeOfFigure)
                single.push_back(row.box);
        };
        const auto are_in_line = [](const RECT &a, const RECT &b) {
            const auto [less, more] = std::minmax({Height(a), Height(b)});
            return 2 * (std::min(a.bottom, b.bottom) - std::max(a.top, b.top)) > less && more < 3 * less;
        };
        for (const RECT &letter : letters_) {
            std::erase_if(open, [&](const Row &row) {
                const bool past = letter.left - row.last.right > 2 * Height(row.last);
                if (past)
                    close(row);
                return past;
            });
            const auto row = std::find_if(open.begin(), open.end(),
                                          [&](const Row &other) { return are_in_line(letter, other.last); });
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
        // The numbers of a list stand alone before their lines.
        std::erase_if(single, [&](const RECT &letter) {
            return std::none_of(rows.begin(), rows.end(), [&](const RECT &row) {
                return are_in_line(letter, row) && Width(row) > 3 * Height(row) && letter.right < row.left &&
                       row.left - letter.right < figure_ * 6;
            });
        });
        rows.insert(rows.end(), single.begin(), single.end());
        for (RECT &row : rows)
            row = Widened(row, Height(row) / 2, Height(row) / 3);
        return rows;
    }

private:
    const int least_, most_, figure_; // heights
    std::vector<RECT> letters_;
};

} // namespace

PalePrint::PalePrint(SIZE size, SIZE resolution)
    : pale_(check(ImageNew())), bytes_((size.cx + 7) / 8), words_((size.cx + 63) / 64), pitch_(words_ + 2),
      dark_(size_t(pitch_) * size_t(size.cy + 2)), thresholds_(size_t(words_) * size_t(size.cy / CELL + 1))
{
    check(pale_->Create(size, resolution, 1));
    check(pale_->ClearRect(nullptr));
}

void PalePrint::take(int y, const LocalThresholds::CutLine &line)
{
    std::copy_n(line.pale, bytes_, pale_->GetLineAddress(y));
    for (int i = 0; i < words_; ++i) {
        dark_line(y)[i] = load_word(line.dark + 8 * i, bytes_ - 8 * i);
        thresholds_[size_t(y / CELL * words_ + i)] = line.paleThresholds[i * CELL / LocalThresholds::STEP];
    }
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

// The edge of a tint and a large pale shape behind the text come out in pieces: they end straight where the next cell has
// a lower threshold, though the page goes on as dark. Beside a figure there is paper, and the thresholds are alike.
bool PalePrint::is_piece(const BitmapView &pale, const RECT &box) const
{
    constexpr int ALIKE = 4; // levels
    const auto is_ink = [&](int x, int y) { return pale.line(y)[x / 8] & 0x80 >> x % 8; };
    const auto threshold = [&](int x, int y) { return thresholds_[size_t(y / CELL * words_ + x / CELL)]; };
    const auto is_cut = [&](int x, int y, int nextX, int nextY) {
        const int fall = threshold(x, y) - threshold(nextX, nextY);
        return bool(is_ink(x, y)) != bool(is_ink(nextX, nextY)) && (is_ink(x, y) ? fall : -fall) > ALIKE;
    };
    const auto first_border = [](int from) { return std::max(1, (from + CELL - 1) / CELL) * CELL; };
    int cut = 0;
    for (int x = first_border(box.left); x <= std::min(box.right, pale.width - 1); x += CELL)
        for (int y = box.top; y < box.bottom; ++y)
            cut += is_cut(x - 1, y, x, y);
    for (int y = first_border(box.top); y <= std::min(box.bottom, pale.height - 1); y += CELL)
        for (int x = box.left; x < box.right; ++x)
            cut += is_cut(x, y - 1, x, y);
    return 4 * cut > Height(box);
}

void PalePrint::add_to(CImage *page)
{
    if (!take_out_black())
        return;
    Rows rows(page->YRes());
    check(ImageSegmentation(pale_.get(), nullptr, Rows::visit, &rows));
    const LockedPixels to(page), from(pale_.get());
    for (const RECT &row : rows.find([&](const RECT &box) { return is_piece(from, box); })) {
        const int first = std::max(0, row.left / 8), end = std::min(bytes_, (row.right + 7) / 8);
        for (int y = std::max(0, row.top); y < std::min(to.height, row.bottom); ++y)
            for (int i = first; i < end; ++i)
                to.line(y)[i] |= from.line(y)[i];
    }
}
