// Words of every block, and the lines that they make.
//
// A word that has nothing to its left starts a line; every other word goes to the line of the nearest word before it
// that shares enough of its height. Lines and words know their block and stay sorted by it.
#include "DECOMP/ink/ink.h"
#include "DECOMP/texts/line_marks.h"
#include "DECOMP/texts/texts.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

// First and end of a block's words.
std::pair<int, int> words_of(const Context &c, int block)
{
    const auto before = [](const Segment &s, int b) { return s.block < b; };
    const auto &all = c.segments;
    const auto first = std::lower_bound(all.begin(), all.end(), block, before);
    return {int(first - all.begin()), int(std::lower_bound(first, all.end(), block + 1, before) - all.begin())};
}

// ---- from words to lines ----

class LineBuilder {
public:
    LineBuilder(Context &context, int block) : c_(context), b_(context.blocks[block])
    {
        const auto [first, end] = words_of(c_, block);
        first_ = c_.segments.begin() + first;
        end_ = c_.segments.begin() + end;
    }

    // Numbers the block's lines and sorts its words by line. Answers the number of lines.
    int run()
    {
        for (auto s = first_; s != end_; ++s) {
            if (s->flags & SEGMENT_CUT)
                s->rect.bottom = s->uncutBottom;
            s->flags = 0;
        }
        place_words();
        if (cut_tall_words())
            place_words();
        b_.lineCount = lines_;
        if (lines_ < 2)
            b_.flags &= ~uint32_t(FIXED_PITCH);
        return lines_;
    }

private:
    struct Band {
        int top, bottom;
    };

    // Dashes and rows of dots are lower than the text they stand in.
    Band band_of(const Segment &s) const
    {
        const int more = s.flags & SEGMENT_FLAT ? c_.yres / 30 : 0;
        return {s.rect.top - more, s.rect.bottom + more};
    }

    void place_words()
    {
        std::stable_sort(first_, end_, [](const Segment &x, const Segment &y) { return x.rect.left < y.rect.left; });
        std::vector<Segment *> starts;
        for (auto s = first_; s != end_; ++s) {
            s->flags &= ~uint32_t(SEGMENT_LINE_START | SEGMENT_LINE_END);
            if (Height(s->rect) < c_.yres / 30 && Width(s->rect) > c_.xres / 4)
                s->flags |= SEGMENT_FLAT;
            if (starts_line(*s)) {
                s->flags |= SEGMENT_LINE_START;
                starts.push_back(&*s);
            }
        }
        std::stable_sort(starts.begin(), starts.end(),
                         [](const Segment *x, const Segment *y) { return x->rect.bottom < y->rect.bottom; });
        lines_ = 0;
        for (Segment *s : starts)
            s->line = lines_++;
        for (auto s = first_; s != end_; ++s)
            if (!(s->flags & SEGMENT_LINE_START))
                s->line = line_for(s);
        std::stable_sort(first_, end_, [](const Segment &x, const Segment &y) {
            return x.line != y.line ? x.line < y.line : x.rect.left < y.rect.left;
        });
        for (auto s = first_; s != end_; ++s)
            if (s + 1 == end_ || s[1].line != s->line)
                s->flags |= SEGMENT_LINE_END;
    }

    // Nothing stands between the word and the left edge of the block.
    bool starts_line(const Segment &s) const
    {
        const Band band = band_of(s);
        const RECT before = {b_.rect.left, band.top, s.rect.left, band.bottom};
        for (auto o = first_; o != end_ && o->rect.left < s.rect.left; ++o)
            if (Overlap(o->rect, before)) {
                const int common = std::min(o->rect.bottom, band.bottom) - std::max(o->rect.top, band.top);
                if (2 * common > band.bottom - band.top || 2 * common > Height(o->rect))
                    return false;
            }
        return true;
    }

    int line_for(Records<Segment>::iterator s) const
    {
        const Band band = band_of(*s);
        const int height = band.bottom - band.top;
        for (const int least : {height / 8, 0}) {
            const Segment *above = nullptr, *below = nullptr; // reach the band's top, its bottom
            int commonAbove = 0, commonBelow = 0;
            for (auto o = s; o != first_ && !(above && below);) {
                --o;
                const int common = std::min(o->rect.bottom, band.bottom) - std::max(o->rect.top, band.top);
                if (common <= 0)
                    continue;
                if (2 * common > height || 2 * common > Height(o->rect))
                    return o->line;
                if (common <= least)
                    continue;
                if (!above && o->rect.top <= band.top) {
                    above = &*o;
                    commonAbove = common;
                }
                if (!below && o->rect.bottom >= band.bottom) {
                    below = &*o;
                    commonBelow = common;
                }
            }
            if (above && below)
                return (commonAbove > commonBelow && above != &*first_ && below != &*first_ ? above : below)->line;
            if (above || below)
                return (above ? above : below)->line;
        }
        return first_->line;
    }

    // A word much taller than its line, such as one with a large initial, would tie several lines together: its bottom
    // is cut to the others' mean. True when that happened.
    bool cut_tall_words()
    {
        bool cut = false;
        for (auto first = first_, end = first; first != end_; first = end) {
            int64_t widths = 0, area = 0;
            int body = 0;
            bool flat = false;
            auto tallest = first;
            for (end = first; end != end_ && end->line == first->line; ++end) {
                widths += Width(end->rect);
                area += Area(end->rect);
                body = std::max(body, end->bodyHeight);
                flat |= (end->flags & SEGMENT_FLAT) != 0;
                if (Height(end->rect) > Height(tallest->rect))
                    tallest = end;
            }
            if (flat || !widths)
                continue;
            if (body > c_.yres / 20 && body < c_.yres / 3 && 2 * Height(first->rect) > 3 * body)
                first->flags |= SEGMENT_TALL_START;
            if (2 * Height(tallest->rect) <= 3 * Quotient(area, widths))
                continue;
            const int bottom =
                tallest->rect.top + int(Quotient(area - Area(tallest->rect), widths - Width(tallest->rect)));
            if (bottom < tallest->rect.bottom) {
                tallest->uncutBottom = tallest->rect.bottom;
                tallest->rect.bottom = bottom;
                tallest->flags |= SEGMENT_CUT;
                cut = true;
            }
        }
        return cut;
    }

    Context &c_;
    Block &b_;
    int lines_ = 0;
    Records<Segment>::iterator first_, end_;
};

// Line records of a block whose words are sorted by line; they go to the end of the table.
void append_lines(Context &c, int block)
{
    Block &b = c.blocks[block];
    b.firstLine = int(c.lines.size());
    const auto [first, end] = words_of(c, block);
    int number = -1; // inside the block
    for (int s = first; s < end; ++s) {
        Segment &word = c.segments[s];
        if (word.line != number) {
            number = word.line;
            TextLine line;
            line.block = block;
            line.firstSegment = s;
            line.rect = word.rect;
            c.lines.push_back(line);
        }
        word.line = int(c.lines.size()) - 1;
        ++c.lines.back().segmentCount;
        c.lines.back().rect = Bounds(c.lines.back().rect, word.rect);
    }
}

// ---- from blocks to words ----

Segment segment_of(const RECT &rect, int bodyHeight, int block)
{
    Segment s;
    s.rect = rect;
    s.bodyHeight = bodyHeight;
    s.block = block;
    return s;
}

// Words of the block, by their bottoms. With judge, a block full of specks or holes becomes a picture instead.
std::vector<Segment> words_of_block(Context &c, int block, bool judge)
{
    Block &b = c.blocks[block];
    const WordsFound found = FindWords(*c.image, b.rect, judge);
    std::vector<Segment> words;
    if (judge && found.pictureLikeness > 5 && !LookOf(c, b.rect).likely_text()) {
        b.type = found.pictureLikeness < 11 ? PICTURE : BIG_PICTURE;
        return words;
    }
    if (found.fixedPitch)
        b.flags |= FIXED_PITCH;
    for (const DECOMPSEGM &word : found.words)
        words.push_back(segment_of(word.rect, word.bodyHeight, block));
    return words;
}

std::vector<Segment> words_in_block(const Context &c, int block, const RECT *words, int count)
{
    std::vector<Segment> inside;
    for (int i = 0; i < count; ++i) {
        const RECT common = Intersect(words[i], c.blocks[block].rect);
        if (Width(common) > c.xres / 30 && Height(common) > c.yres / 30)
            inside.push_back(segment_of(words[i], 0, block));
    }
    return inside;
}

// Words that reach into a picture, a caption or a spanning block end at its side.
void cut_at(const RECT &k, std::vector<Segment> &words)
{
    std::erase_if(words, [&](Segment &word) {
        RECT &r = word.rect;
        if (!Overlap(r, k) || r.top <= k.top || r.bottom >= k.bottom)
            return false;
        const bool startsInside = r.left > k.left, endsInside = r.right < k.right;
        if (startsInside)
            r.left = k.right;
        if (endsInside)
            r.right = k.left;
        return r.right <= r.left;
    });
}

// Text of which no word was found may have a screened background, or letters that are mere strokes. This is none: it is
// too small, or a shadow of the paper's edge.
bool is_dirt(const Context &c, const RECT &r)
{
    const int margin = c.unit / 30;
    const bool shadow =
        Height(r) < c.unit / 4 && c.pageHeight > c.unit && (r.top < margin || r.bottom > c.pageHeight - margin);
    return shadow || Width(r) < c.xres / 4 || Height(r) < c.yres / 15;
}

// Builds words and lines of all blocks. `words` answers those of one block.
template <class Source>
void build_from(Context &c, Source source)
{
    std::vector<std::vector<Segment>> words(size_t(c.blockCount));
    int kept = 0, leading = 0;
    for (int i = 0; i < c.blockCount; ++i) {
        stop_point();
        c.blocks[i].lineCount = 0;
        c.blocks[i].flags = 0;
        std::vector<Segment> found;
        if (IsTextLike(c.blocks[i])) {
            found = source(i);
            if (found.empty() && IsTextLike(c.blocks[i]) && is_dirt(c, c.blocks[i].rect))
                continue;
        }
        leading += i < c.firstWorking;
        c.blocks[kept] = Block(c.blocks[i]);
        words[size_t(kept++)] = std::move(found);
    }
    c.blockCount = kept;
    c.firstWorking = leading;
    for (int k = 0; k < kept; ++k)
        if (const Block &cutter = c.blocks[k]; cutter.type == BIG_PICTURE || cutter.passFlags)
            for (int i = 0; i < kept; ++i)
                if (i != k && c.blocks[i].active && Overlap(c.blocks[i].rect, cutter.rect))
                    cut_at(cutter.rect, words[size_t(i)]);
    c.segments.clear();
    for (int i = 0; i < kept; ++i)
        for (Segment &word : words[size_t(i)]) {
            word.block = i;
            c.segments.push_back(word);
        }
    BuildLines(c);
    DropRulesInText(c);
}

} // namespace

void LinesFromSegmentation(Context &c, bool force)
{
    build_from(c, [&](int i) { return words_of_block(c, i, !force); });
}

void LinesFromWords(Context &c, const RECT *words, int count)
{
    build_from(c, [&](int i) { return words_in_block(c, i, words, count); });
}

void BuildLines(Context &c)
{
    c.lines.clear();
    for (int i = 0; i < c.blockCount; ++i) {
        stop_point();
        LineBuilder(c, i).run();
        append_lines(c, i);
    }
    for (int i = 0; i < c.blockCount; ++i)
        MarkTallLines(c, i);
    for (int i = 0; i < c.blockCount; ++i)
        MarkLines(c, i);
}

void BuildLastBlockLines(Context &c)
{
    const int last = c.blockCount - 1;
    Block &b = c.blocks[last];
    b.flags = 0;
    for (const Segment &word : words_of_block(c, last, false)) {
        bool free = true;
        for (int i = 0; i < last; ++i)
            free &= c.blocks[i].type != BIG_PICTURE || !Overlap(c.blocks[i].rect, b.rect) ||
                    !Overlap(c.blocks[i].rect, word.rect);
        if (free)
            c.segments.push_back(word);
    }
    LineBuilder(c, last).run();
    append_lines(c, last);
    MarkTallLines(c, last);
    MarkLines(c, last);
}

} // namespace decomp
