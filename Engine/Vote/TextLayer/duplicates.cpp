// Glyphs that a page draws twice: shadows, bold print, text over itself. The last drawing stays.
#include "Vote/TextLayer/steps.h"
#include "qvkit/vote.h"

namespace voting {
namespace {

int64_t least_percent(uint16_t code)
{
    switch (code) {
    case CHR_HYPHEN: return 15;
    case FULL_STOP: return 25;
    case 0x2049:
    case 0x206C:
    case 0x207C:
    case 0x2A69: return 20; // I, l, | and i
    default: return 40;
    }
}

void mark_duplicates(Letters &letters, size_t first, size_t end, const LETTER &last)
{
    const int64_t percent = least_percent(last.code);
    for (size_t i = first; i < end; ++i) {
        LETTER &letter = letters[i];
        const int64_t shared = letter.alt2 == last.alt2 && same_size(letter, last) ? shared_area(letter, last) : 0;
        if (shared && shared * 100 >= percent * std::min(box_area(letter), box_area(last)))
            letter.zone = DROPPED;
    }
}

// What a letter ended is ended by the one before it, the space before it goes to the one behind.
void remove_dropped(Letters &letters)
{
    Letters kept;
    kept.reserve(letters.size());
    uint8_t spaces = 0;
    bool startsLine = true;
    for (LETTER letter : letters) {
        const bool last = ends_line(letter);
        if (letter.zone != DROPPED) {
            letter.spaces = std::max(letter.spaces, spaces);
            spaces = 0;
            startsLine = last;
            kept.push_back(letter);
            continue;
        }
        if (!startsLine)
            kept.back().ends |= letter.ends & ENDS;
        spaces = last ? uint8_t(0) : std::max(letter.spaces, spaces);
        startsLine = startsLine || last;
    }
    letters.swap(kept);
}

} // namespace

void remove_duplicates(Letters &letters)
{
    struct Line {
        size_t start, end;
        CVRect rect;
    };
    std::vector<Line> lines;
    for_each_line(letters, [&](size_t start, size_t end) {
        Line line{start, end,
                  CVRect(letters[start].left, letters[start].top, letters[start].width, letters[start].height)};
        for (size_t i = start; i < end; ++i)
            line.rect.Union(line.rect, CVRect(letters[i].left, letters[i].top, letters[i].width, letters[i].height));
        lines.push_back(line);
    });
    for (size_t l = lines.size(); l-- > 0;) {
        const Line &line = lines[l];
        std::vector<const Line *> earlier;
        CVRect shared;
        for (size_t k = 0; k < l; ++k)
            if (shared.Intersect(line.rect, lines[k].rect))
                earlier.push_back(&lines[k]);
        for (size_t q = line.end; q-- > line.start;) {
            const LETTER last = letters[q];
            size_t run = q; // letters drawn together are not drawings of one another
            while (run > line.start && !letters[run].spaces && letters[run - 1].alt2 == last.alt2)
                --run;
            mark_duplicates(letters, line.start, run, last);
            for (const Line *other : earlier)
                mark_duplicates(letters, other->start, other->end, last);
        }
    }
    remove_dropped(letters);
}

} // namespace voting
