// A blob is told by its size against most letters of the text, or against those around it where these are far smaller.
#include <algorithm>
#include <numeric>

#include "lines/growing_lines.h"
#include "medians.h"

namespace reading {
namespace {

constexpr int LOWEST = 4, TALLEST = 1000; // pixels of a letter; the rest is noise and frames

// A full stop has three times the area of the largest speck.
bool is_speck(const Blob &blob, int letterHeight) { return blob.area * 100 < letterHeight * letterHeight; }

// High letters count for more: half of all heights together lie below it.
int middle_by_height(std::vector<int> heights)
{
    const int64_t total = std::accumulate(heights.begin(), heights.end(), int64_t{0});
    std::sort(heights.begin(), heights.end());
    int64_t sum = 0;
    for (int height : heights)
        if ((sum += height) * 2 >= total)
            return height;
    return LOWEST;
}

// The height of the print beside a blob, where that is far smaller than most of the zone's: small words below a large number,
// or the full stops of small print beside a title. Else the zone's own.
int height_beside(const Ink &ink, std::span<const uint32_t> print, const Box &box, int typical)
{
    constexpr float IN_ROW = 0.35f, IN_WORDS = 1.5f; // heights of a letter between it and the blob
    constexpr float SMALLER = 1.5f, ONE_SIZE = 1.7f; // small letters and capitals are no two sizes yet
    constexpr size_t A_WORD = 3;
    const auto leftOf = [&](uint32_t blob, int x) { return ink.blobs[blob].box.left < x; };
    std::vector<int> heights;
    for (auto i = std::lower_bound(print.begin(), print.end(), box.left - 4 * typical, leftOf);
         i != print.end() && leftOf(*i, box.right + 2 * typical); ++i) {
        const Box &letter = ink.blobs[*i].box;
        const float height = float(letter.height());
        if (float(overlap(letter.left, letter.right, box.left, box.right)) > -IN_WORDS * height &&
            float(overlap(letter.top, letter.bottom, box.top, box.bottom)) > -IN_ROW * height)
            heights.push_back(letter.height());
    }
    if (heights.size() < A_WORD)
        return typical;
    const int small = value_at(heights, heights.size() / 4); // a title may be near, too
    std::erase_if(heights, [=](int height) { return float(height) > ONE_SIZE * float(small); });
    const int beside = middle_by_height(std::move(heights));
    return SMALLER * float(beside) < float(typical) ? beside : typical;
}

} // namespace

bool is_thin(const Box &box)
{
    constexpr int THIN = 6; // times as high as wide
    return box.height() >= THIN * box.width();
}

// Rules, frames and specks are no text.
Kind kind_of(const Blob &blob, int typical)
{
    const int width = blob.box.width(), height = blob.box.height();
    if (is_speck(blob, typical))
        return Kind::none;
    const bool sparse = blob.is_sparse();
    if (width > 12 * typical && height < typical)
        return Kind::none;
    if (height > 6 * typical && (width < typical || sparse))
        return Kind::none;
    if (width > 20 * typical && sparse)
        return Kind::none;
    return height * 3 < typical * 2 ? Kind::mark : Kind::letter;
}

// What four of five letters do not exceed: the height of capitals, even where few of them are in sight. Strokes, which
// may belong to a frame, do not count.
int high_letter(const Ink &ink, std::span<const uint32_t> letters)
{
    std::vector<int> heights;
    for (uint32_t letter : letters)
        if (const Box &box = ink.blobs[letter].box; !is_thin(box))
            heights.push_back(box.height());
    if (heights.empty())
        return 0;
    const auto high = heights.begin() + long(heights.size() * 4 / 5);
    std::nth_element(heights.begin(), high, heights.end());
    return *high;
}

Sorted sort_blobs(const Ink &ink, int typical)
{
    constexpr int READABLE = 12; // pixels of a letter
    Sorted sorted;
    std::vector<uint32_t> print;
    for (uint32_t i = 0; i < ink.blobs.size(); ++i)
        if (ink.blobs[i].box.height() >= READABLE && ink.blobs[i].has_strokes() && !ink.blobs[i].is_sparse())
            print.push_back(i);
    std::sort(print.begin(), print.end(),
              [&](uint32_t a, uint32_t b) { return ink.blobs[a].box.left < ink.blobs[b].box.left; });
    for (uint32_t i = 0; i < ink.blobs.size(); ++i) {
        const Blob &blob = ink.blobs[i];
        Kind kind = kind_of(blob, typical);
        if (kind != Kind::letter && blob.box.height() < typical)
            kind = kind_of(blob, height_beside(ink, print, blob.box, typical));
        (kind == Kind::letter ? sorted.letters : kind == Kind::mark ? sorted.marks : sorted.specks).push_back(i);
    }
    return sorted;
}

int typical_height(const Ink &ink)
{
    // Beside the few letters of a narrow column, one piece of the table's lines would outweigh them all.
    constexpr int TOO_HIGH = 3; // times as high as most
    std::vector<int> letters, lines;
    for (const Blob &blob : ink.blobs) {
        const int height = blob.box.height();
        if (height >= LOWEST && height < TALLEST && blob.box.width() < 40 * height)
            (is_thin(blob.box) || blob.is_sparse() ? lines : letters).push_back(height);
    }
    const int most = median(letters);
    std::vector<int> heights = std::move(letters);
    std::copy_if(lines.begin(), lines.end(), std::back_inserter(heights),
                 [&](int height) { return !most || height < TOO_HIGH * most; });
    return middle_by_height(std::move(heights));
}

} // namespace reading
