// In upright Latin text more letters rise above the small ones than hang below the line.

#include "ImgProc/turning/up_down.h"

#include <algorithm>

#include "rects.h"

namespace {

constexpr size_t MOST_IN_LINE = 26, MOST_VOTING = 16, MOST_LINES = 400;

// The value between two groups of values, and how clearly they are apart.
struct Split {
    int value, score;
};

Split split_in_two(const std::vector<int> &values)
{
    const int count = int(values.size());
    int64_t sum = 0;
    for (int value : values)
        sum += value;
    int split = int(sum / count), lowMean = split, highMean = split, lowCount = 0;
    for (int round = 0; round < 10; ++round) {
        int64_t low = 0, high = 0;
        lowCount = 0;
        for (int value : values) {
            (value < split ? low : high) += value;
            lowCount += value < split;
        }
        lowMean = lowCount ? int(low / lowCount) : split;
        highMean = lowCount < count ? int(high / (count - lowCount)) : split;
        split = (lowMean + highMean + 1) / 2;
    }
    const int64_t apart = highMean - lowMean;
    return {split, int(apart * apart * lowCount * (count - lowCount) / (int64_t(count) * count))};
}

void count_line(const std::vector<Glyph> &line, const RECT &box, int &ascenders, int &descenders,
                std::vector<LetterMark> *marks)
{
    constexpr int CLEAR_SPLIT = 3;
    std::vector<int> tops, bottoms;
    for (const Glyph &glyph : line) {
        tops.push_back(glyph.box().top);
        bottoms.push_back(glyph.box().bottom);
    }
    const Split top = split_in_two(tops), bottom = split_in_two(bottoms);
    const int upper = top.score >= CLEAR_SPLIT ? top.value : box.top;
    const int lower = bottom.score >= CLEAR_SPLIT ? bottom.value : box.bottom;
    int above = 0, below = 0;
    for (const Glyph &glyph : line) {
        if (3 * glyph.width <= glyph.height)
            continue;
        const RECT letter = glyph.box();
        const bool rises = letter.top < upper;
        const bool hangs = letter.bottom > lower;
        above += rises;
        below += hangs;
        if (marks && (rises || hangs))
            marks->push_back({glyph, rises});
    }
    const int half = int(line.size()) / 2;
    if (above < half && below < half) {
        ascenders += above;
        descenders += below;
    }
}

int decide(int ascenders, int descenders)
{
    const int total = ascenders + descenders;
    if (total < 9)
        return 0;
    // How many times as many it takes, in twentieths: the fewer letters, the more.
    const int needed = total < 16 ? 80 : total < 151 ? 25 : 24;
    return 20 * descenders > needed * ascenders ? -1 : 20 * ascenders > needed * descenders ? 1 : 0;
}

} // namespace

UpDownVote vote_up_down(const LinedGlyphs &text, std::vector<LetterMark> *marks)
{
    constexpr size_t SHORTEST_LINE = 5;
    UpDownVote vote;
    int ascenders = 0, descenders = 0;
    const auto &glyphs = text.glyphs();
    for (int first = 0; first < int(glyphs.size()); ++first) {
        if (glyphs[size_t(first)].length < int(SHORTEST_LINE))
            continue;
        std::vector<Glyph> line;
        RECT box{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
        for (int i = first; i >= 0 && line.size() < MOST_IN_LINE; i = glyphs[size_t(i)].next) {
            const Glyph &glyph = glyphs[size_t(i)];
            if (text.scale().normalized_width(glyph.width) > 2 * text.scale().normalized_height(glyph.height))
                continue;
            box = Bounds(box, glyph.box());
            line.push_back(glyph);
        }
        if (line.size() < SHORTEST_LINE)
            continue;
        const int height = box.bottom - box.top;
        if (vote.lines.size() < MOST_LINES)
            vote.lines.push_back({box.left, box.right, box.bottom, height, first});
        if (box.right - box.left < 5 * height || height < text.scale().across / 15 || height > text.scale().across / 4)
            continue;
        line.resize(std::min(line.size(), MOST_VOTING));
        count_line(line, box, ascenders, descenders, marks);
    }
    std::stable_sort(vote.lines.begin(), vote.lines.end(),
                     [](const TextLine &a, const TextLine &b) { return a.bottom < b.bottom; });
    vote.confidence =
        (ascenders + descenders) * (std::max(ascenders, descenders) + 1) / (std::min(ascenders, descenders) + 1);
    vote.direction = decide(ascenders, descenders);
    return vote;
}
