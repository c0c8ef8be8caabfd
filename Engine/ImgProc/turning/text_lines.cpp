#include "ImgProc/turning/text_lines.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "qvkit/stats.h"

TextScale::TextScale(int alongDpi, int acrossDpi) : along(alongDpi), across(acrossDpi)
{
    const int common = std::gcd(along, across);
    alongRatio_ = along / common;
    acrossRatio_ = across / common;
    while (alongRatio_ > 32 || acrossRatio_ > 32) {
        alongRatio_ /= 2;
        acrossRatio_ /= 2;
    }
    alongRatio_ = std::max(alongRatio_, 1);
    acrossRatio_ = std::max(acrossRatio_, 1);
}

LinedGlyphs::LinedGlyphs(std::vector<Glyph> glyphs, TextScale scale) : glyphs_(std::move(glyphs)), scale_(scale)
{
    std::sort(glyphs_.begin(), glyphs_.end(),
              [](const Glyph &a, const Glyph &b) { return a.x != b.x ? a.x < b.x : a.y < b.y; });
}

// The nearest glyph to the right that stands on the same line; -1 when there is none.
int LinedGlyphs::find_neighbour(int index, int slope) const
{
    const Glyph &glyph = glyphs_[size_t(index)];
    const int reach = glyph.x + (scale_.height_along(glyph.height) + glyph.width) * 3 / 2;
    for (int j = index + 1; j < int(glyphs_.size()) && glyphs_[size_t(j)].x <= reach; ++j) {
        const Glyph &other = glyphs_[size_t(j)];
        const int distance = other.x - glyph.x, drop = distance * slope / 1000;
        const int rise = std::abs(other.y - drop - glyph.y);
        const int allowed = distance / 2 < glyph.width ? distance / 2 * 2 : distance / 2;
        if (rise <= other.height / 2 && other.height <= 3 * glyph.height && glyph.height <= 3 * other.height &&
            scale_.normalized_height(rise) <= scale_.normalized_width(allowed))
            return j;
    }
    return -1;
}

void LinedGlyphs::link(int slope)
{
    for (Glyph &glyph : glyphs_)
        glyph.next = glyph.previous = -1;
    for (int i = 0; i < int(glyphs_.size()); ++i) {
        const int next = find_neighbour(i, slope);
        if (next >= 0 && glyphs_[size_t(next)].previous < 0) {
            glyphs_[size_t(i)].next = next;
            glyphs_[size_t(next)].previous = i;
        }
    }
    count_lines();
}

void LinedGlyphs::count_lines()
{
    for (Glyph &first : glyphs_) {
        first.length = 0;
        if (first.previous >= 0)
            continue;
        first.length = 1;
        for (int i = first.next; i >= 0; i = glyphs_[size_t(i)].next)
            ++first.length;
    }
}

bool LinedGlyphs::estimate_slope(int &slope, bool mayFan)
{
    constexpr int SHORTEST_LINE = 5, FEW_LINES = 4, FANNED_LINES = 10;
    constexpr double MOST_VARIANCE = 0.0005;
    slope = 0;
    torn_ = false;
    std::vector<LineSlope> lines;
    int inLines = 0;
    for (const Glyph &first : glyphs_) {
        if (first.length < SHORTEST_LINE)
            continue;
        inLines += first.length;
        CLMS fit;
        const Glyph *last = &first;
        for (const Glyph *glyph = &first; glyph; glyph = glyph->next < 0 ? nullptr : &glyphs_[size_t(glyph->next)]) {
            fit.Add(glyph->x, glyph->y);
            last = glyph;
        }
        double lineSlope = 0, intercept = 0;
        if (fit.Calc(lineSlope, intercept))
            lines.push_back({lineSlope, first.x, last->x});
    }
    const int count = int(lines.size());
    if (count == 0 || (count < FEW_LINES && 2 * inLines < int(glyphs_.size())))
        return false;

    std::sort(lines.begin(), lines.end(), [](const LineSlope &a, const LineSlope &b) { return a.slope < b.slope; });
    const int trim = count < 3 ? 0 : std::max(count / 8, 1);
    double lengths = 0, sum = 0, squares = 0; // a letter that rises or hangs tilts a short word more than a line
    for (int i = trim; i < count - trim; ++i) {
        const LineSlope &line = lines[size_t(i)];
        const double length = line.last - line.first;
        lengths += length;
        sum += length * line.slope;
        squares += length * line.slope * line.slope;
    }
    const double mean = sum / lengths, variance = squares / lengths - mean * mean;
    const double refined = refine(refine(mean, 1), 8);
    // Lines of a page that was seen from the side fan out, and still all of them fall the same way.
    const double flattest = lines[size_t(trim)].slope, steepest = lines[size_t(count - trim - 1)].slope;
    torn_ = variance > MOST_VARIANCE;
    if (torn_ && !(mayFan && count >= FANNED_LINES && flattest * steepest > 0))
        return false;
    uneven_ = !fits_page(lines, refined);
    slope = int(std::lround(1000 * refined));
    return true;
}

// Pairs of glyphs of one height tell more exactly than whole lines, whose letters rise and hang by chance. Far pairs
// weigh most: near ones only know whole pixels. A loose pass finds the slope; a strict one then leaves out pairs whose
// one letter rises where the other hangs, which differ by more than a part of their height.
double LinedGlyphs::refine(double slope, int strictness) const
{
    constexpr int SHORTEST_LINE = 3, FEWEST_PAIRS = 11;
    PairSum sum;
    for (const Glyph &first : glyphs_) {
        if (first.length < SHORTEST_LINE)
            continue;
        for (const Glyph *glyph = &first; glyph; glyph = glyph->next < 0 ? nullptr : &glyphs_[size_t(glyph->next)])
            add_pairs(*glyph, slope, strictness, sum);
    }
    return sum.count >= FEWEST_PAIRS ? sum.across / sum.along : slope;
}

void LinedGlyphs::add_pairs(const Glyph &glyph, double slope, int strictness, PairSum &sum) const
{
    constexpr int NEIGHBOURS = 20;
    constexpr double NEAR_SLOPE = 0.05;
    int index = glyph.next;
    for (int i = 0; i < NEIGHBOURS && index >= 0; ++i, index = glyphs_[size_t(index)].next) {
        const Glyph &other = glyphs_[size_t(index)];
        if (std::abs(glyph.height - other.height) * 10 > std::max(glyph.height, other.height))
            continue;
        const double dx = other.x - glyph.x, dy = other.y - glyph.y;
        const double outOfLine = std::max(double(glyph.height) / strictness, 1.0);
        if (std::abs(dy - slope * dx) < std::min(NEAR_SLOPE * std::abs(dx), outOfLine)) {
            sum.across += dy * dx;
            sum.along += dx * dx;
            ++sum.count;
        }
    }
}

// Compares the slopes of three parts of the page, side by side.
bool LinedGlyphs::fits_page(const std::vector<LineSlope> &lines, double slope) const
{
    constexpr int BAND = 8;
    constexpr double SAME_SLOPE = 0.01;
    struct Sum {
        double slopes = 0;
        int lines = 0;
    };
    std::map<int, Sum> bands;
    for (const LineSlope &line : lines) {
        for (int band = line.first / BAND; band < (line.last + BAND - 1) / BAND; ++band) {
            bands[band].slopes += line.slope;
            ++bands[band].lines;
        }
    }
    if (bands.empty())
        return true;
    const int first = bands.begin()->first, last = bands.rbegin()->first;
    Sum thirds[3];
    for (const auto &[band, sum] : bands) {
        if (band == last)
            continue;
        Sum &third = thirds[band < (last + 2 * first) / 3 ? 0 : band < (first + 2 * last) / 3 ? 1 : 2];
        third.slopes += sum.slopes;
        third.lines += sum.lines;
    }
    return std::all_of(std::begin(thirds), std::end(thirds), [=](const Sum &third) {
        return std::abs((third.lines ? third.slopes / third.lines : 0) - slope) < SAME_SLOPE;
    });
}

void LinedGlyphs::level(int slope)
{
    for (Glyph &glyph : glyphs_)
        glyph.y -= int(int64_t(glyph.x) * slope / 1000);
}
