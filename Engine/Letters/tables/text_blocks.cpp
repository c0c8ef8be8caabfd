// Blocks of text: a phrase of words on one line, and the lines below that go on with it.
//
// A line goes on with a block only as a whole: when nothing of it, and nothing below the line before, belongs elsewhere.
// So paragraphs become blocks, and the cells of a table stay apart. Numbers side by side are two cells.
#include <algorithm>
#include <climits>
#include <cstdlib>

#include "Ground/stop_point.h"
#include "Letters/tables/text_page.h"
#include "Letters/zones/text_runs.h"
#include "Letters/zones/zone_groups.h"
#include "chr.h"
#include "img.h"

namespace letters {

bool is_currency(uint16_t code) { return code == 0x2024 || code == 0x4524 || code == 0x2085 || code == 0x2086; }
bool is_sign(uint16_t code) { return code == 0x5F2B || code == 0x202B || code == 0x202D || code == 0x482D; }
bool is_separator(uint16_t code) { return code == 0x202E || code == 0x202C; }

namespace {

constexpr int ALIGNED = 9;  // pixels
constexpr int SMALLEST = 3; // side of a block

// Builds one block at a time. block_ is the block in work and index_ the place it will get in
// page_.blocks; its words carry that index before the block itself is stored there.
class BlockBuilder {
public:
    explicit BlockBuilder(TextPage &page) : page_(page) {}

    void build()
    {
        for (int i = 0; i < int(page_.words.size()); ++i)
            if (word(i).block < 0)
                build_from(i);
    }

private:
    using Line = std::vector<int>;

    Word &word(int i) const { return page_.words[size_t(i)]; }
    uint8_t size_of(int i) const { return page_.first_letter(word(i)).size; }

    // A size that is not known fits any other, and known sizes may differ by one step.
    bool other_size(int a, int b) const
    {
        return known_size(size_of(a)) && known_size(size_of(b)) && std::abs(size_of(a) - size_of(b)) > 1;
    }

    void build_from(int first)
    {
        const Word &w = word(first);
        // Stands in for the unit when the size is not known: the mean of letter width and height.
        // A word of 6 letters, 120 wide and 30 high, gives (20 + 30) / 2 = 25.
        const int boxes = (Width(w.rect) / w.letterCount + Height(w.rect)) / 2;
        const bool known = known_size(size_of(first));
        block_ = {};
        block_.unit = known ? page_.resolution.cx * size_of(first) / 100 : boxes;
        lineUnit_ = known ? page_.resolution.cy * size_of(first) / 100 : boxes;
        block_.rect = w.rect;
        index_ = int(page_.blocks.size());
        // Each line must be taken before the next is sought, since next_line() measures against
        // the grown box and continues() looks for index_ in the words above.
        for (Line line = phrase(first); !line.empty(); line = next_line(line)) {
            stop_point();
            take(line);
        }
        if (Width(block_.rect) < SMALLEST || Height(block_.rect) < SMALLEST)
            return leave_out();
        page_.order.push_back(index_);
        page_.blocks.push_back(std::move(block_));
    }

    // The words of a block that is none: no other block gets them, nor goes on below them.
    void leave_out()
    {
        // INT_MAX passes for taken wherever block >= 0 is tested, and it equals no index_, so
        // continues() fails for a line below such a word.
        for (const int i : block_.words)
            word(i).block = INT_MAX;
    }

    void take(const Line &line)
    {
        block_.rect = with(line);
        for (const int i : line)
            word(i).block = index_;
        block_.words.insert(block_.words.end(), line.begin(), line.end());
    }

    // The box as it would be with the line. continues() uses it to try a line that may still be
    // refused.
    RECT with(const Line &line) const
    {
        RECT rect = block_.rect;
        for (const int i : line)
            rect = Bounds(rect, word(i).rect);
        return rect;
    }

    // Whether the gap between neighbours is one inside a phrase. Signs may stand off from their number.
    bool near_enough(int left, int right, bool twoNumbers) const
    {
        const Word &a = word(left), &b = word(right);
        // -1 keeps two numbers apart at any distance. A lone sign is itself numeric, so the branch
        // below has to lift this again for a sign and its number.
        int gap = twoNumbers ? -1 : block_.unit;
        if (a.letterCount == 1 && b.numeric()) {
            const uint16_t code = page_.first_letter(a).code;
            gap = is_currency(code) ? 6 * block_.unit : is_sign(code) ? 2 * block_.unit : gap;
        }
        // The test for gap >= 0 is needed because words that overlap would pass the comparison
        // even with -1.
        return gap >= 0 && b.rect.left < a.rect.right + gap;
    }

    bool two_numbers(int a, int b) const { return word(a).numeric() && word(b).numeric(); }

    Line phrase(int first) const
    {
        Line line{first};
        // Ends at the first word that is taken, steps back to the left, has another size or stands
        // too far off. The words after it start blocks of their own or join others.
        for (int now = first, next = word(now).next; next >= 0; now = next, next = word(now).next) {
            if (word(next).block >= 0 || word(next).rect.left < word(now).rect.left || other_size(now, next) ||
                !near_enough(now, next, two_numbers(now, next)))
                break;
            line.push_back(next);
        }
        return line;
    }

    // Empty when the block ends.
    Line next_line(const Line &line) const
    {
        const auto above = std::find_if(line.begin(), line.end(), [&](int i) { return !word(i).below.empty(); });
        if (above == line.end())
            return {};
        int first = word(*above).below.front();
        const Word &found = word(first);
        // A number goes on only below a line that starts with a number, and only if one of its
        // edges is at most 9 pixels from that of the block. With a block from 100 to 200, a number
        // from 120 to 195 fits by its right edge.
        if (found.numeric() &&
            (!word(line.front()).numeric() || (std::abs(found.rect.left - block_.rect.left) > ALIGNED &&
                                               std::abs(found.rect.right - block_.rect.right) > ALIGNED)))
            return {};
        for (int before = found.previous; before >= 0; before = word(before).previous) {
            // Going left, a wide gap ends the line only once the word lies wholly left of the
            // block. A word that reaches under the block is taken along, whatever the gap.
            if (word(before).rect.right < block_.rect.left && !near_enough(before, first, two_numbers(before, first)))
                break;
            first = before;
        }
        Line next{first};
        for (int behind = word(first).next; behind >= 0; behind = word(behind).next) {
            if (!near_enough(next.back(), behind, two_numbers(first, behind))) {
                // A wide gap under the block means that two cells stand below it, so the block
                // ends. Beyond its right edge the word belongs to a neighbour and only the line
                // ends.
                if (word(behind).rect.left <= block_.rect.right)
                    return {};
                break;
            }
            next.push_back(behind);
        }
        return continues(line, next) ? next : Line{};
    }

    bool continues(const Line &line, const Line &next) const
    {
        int top = word(next.front()).rect.top;
        for (const int i : next)
            top = std::min(top, word(i).rect.top);
        // The highest word of the line is measured, and against the whole block: with a bottom at
        // 500 and a lineUnit_ of 30, its top may lie at 530 but not at 531.
        if (top > block_.rect.bottom + lineUnit_ || other_size(line.front(), next.front()))
            return false;
        const auto holds = [](const Line &words, int i) {
            return std::find(words.begin(), words.end(), i) != words.end();
        };
        for (const int i : line)
            for (const int below : word(i).below)
                if (!holds(next, below))
                    return false;
        for (const int i : next) {
            if (word(i).block >= 0)
                return false;
            // A word above that has no block yet also fails here, as its -1 is not index_.
            for (const int above : word(i).above)
                if (word(above).block != index_)
                    return false;
        }
        // The grown box may cover space between the words, so it is held against the blocks
        // already finished.
        const RECT rect = with(next);
        return std::none_of(page_.order.begin(), page_.order.end(),
                            [&](int other) { return Overlap(page_.block(other).rect, rect); });
    }

    TextPage &page_;
    TextBlock block_;
    int index_ = 0, lineUnit_ = 0;
};

} // namespace

void build_blocks(TextPage &page) { BlockBuilder(page).build(); }

// Pictures, tables and what is no machine print: no table may reach into them.
void add_obstacles(TextPage &page, const CImage &image)
{
    for (int i = 0; i < image.ZoneCount(); ++i) {
        const CZone &zone = image.Zone(i);
        const bool obstacle = is_passed_over(zone) || zone.type == ZONE_TABLE || !is_machine_print(zone);
        if (!obstacle)
            continue;
        TextBlock block;
        block.rect = zone.rect;
        block.candidate = false;
        // Obstacles go to the end of order, whatever their height, so order has to be sorted by
        // top afterwards.
        page.order.push_back(int(page.blocks.size()));
        page.blocks.push_back(std::move(block));
    }
}

// Adds to the counters of the blocks, so it must run only once for each. Obstacles have no words
// and keep their zeros.
void measure_blocks(TextPage &page)
{
    constexpr int LEAST_GAP = 4;
    for (const int i : page.order) {
        TextBlock &block = page.block(i);
        int64_t bottoms = 0;
        int onLine = 0;
        for (size_t k = 0; k < block.words.size(); ++k) {
            Word &word = page.words[size_t(block.words[k])];
            // A word starts a new line when its top lies below the mean bottom of the words before
            // it. After bottoms of 130 and 134 that is any top above 132 in number.
            if (onLine == 0 || word.rect.top > bottoms / onLine) {
                ++block.lines;
                // Counts lines that do not start with a small letter, so digits and signs count as
                // well.
                block.capitalLines += !ChrIsLower(page.first_letter(word).code);
                bottoms = 0;
                onLine = 0;
            } else if (const int gap = word.rect.left - page.word(block.words[k - 1]).rect.right; gap > LEAST_GAP) {
                block.gapSum += gap;
                ++block.gapCount;
            }
            bottoms += word.rect.bottom;
            ++onLine;
            word.line = block.lines - 1;
            ++block.wordCount;
            block.letterCount += word.letterCount;
            block.alphabetic += word.alphabetic;
            block.separators += word.separators;
        }
    }
}

} // namespace letters
