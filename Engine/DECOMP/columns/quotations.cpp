// Quotations and headings set large between columns, as the words of the page show them.
//
// A line is large when its tallest word is a quarter taller than those of the columns. Spaces of a text are narrower
// than its letters are high, and the room around a quotation is wider. Only a headline may have wider ones, as over the fold of
// a magazine.
#include "DECOMP/columns/searches.h"

namespace decomp {

namespace {

// In heights of the page's usual words.
constexpr int LARGE = 5;    // quarters
constexpr int HEADLINE = 2; // with spaces that no other text has

struct LargeLine {
    RECT rect{};
    int height = 0; // of its tallest word
    int large = 0;  // width of its large words
};

class Search {
public:
    explicit Search(const Context &context) : c_(context), words_(c_.words) {}

    std::vector<RECT> quotations() const
    {
        constexpr int LEAST_WHITE = 2; // heights of a word, above and below; with less, two lines of columns touch
        std::vector<std::vector<RECT>> found; // one rectangle, or several where text reaches in between
        std::vector<bool> used(size_t(words_.count()));
        for (int i = 0; i < words_.count(); ++i) {
            if (used[size_t(i)] || !is_large(Height(words_[i].rect)))
                continue;
            const LargeLine line = line_around(i, used);
            if (2 * line.large < Width(line.rect) || begins_with_initial(line.rect, used))
                continue;
            const auto above = std::find_if(found.begin(), found.end(), [&](const std::vector<RECT> &lines) {
                return line.rect.top - lines.back().bottom < line.height && OverlapAcross(line.rect, lines.back());
            });
            if (above == found.end())
                found.push_back({line.rect});
            else if (const RECT all = Hull(above->back(), line.rect); holds_columns(all))
                above->push_back(line.rect);
            else
                above->back() = all;
        }
        std::vector<RECT> quotations;
        for (const std::vector<RECT> &parts : found) {
            RECT all{};
            for (const RECT &part : parts)
                all = Hull(all, part);
            if (interrupts_columns(all, parts))
                for (const RECT &part : parts) {
                    const RECT whole = with_end_lines(part), around = with_white(whole);
                    if (Height(around) - Height(whole) >= LEAST_WHITE * words_.height() || parts.size() > 1)
                        quotations.push_back(around);
                }
        }
        add_inserts(quotations);
        return quotations;
    }

    // Two columns begin beside a deck, with narrow lines, and are as wide as usual below it. All between the narrow lines is its
    // own, as the author's name is. Empty for any other text.
    RECT deck_with(const RECT &r) const
    {
        constexpr int LOWEST = 3;   // heights of a word: two narrow lines beside it
        constexpr int FARTHEST = 1; // inch to the first wide lines
        constexpr int CROSSING = 2; // heights of a word that such a line reaches below it
        const int crossing = CROSSING * words_.height();
        RECT left{}, right{};
        words_.each_between(r.top, r.bottom, [&](const PageWord &word) {
            if (!OverlapAcross(word.rect, r) && is_common(word)) {
                RECT &text = word.rect.right <= r.left ? left : right;
                text = Hull(text, line_of(word));
            }
            return true;
        });
        if (std::min(Height(left), Height(right)) < LOWEST * words_.height())
            return {};
        const int farthest = r.bottom + FARTHEST * c_.yres;
        int widerLeft = farthest, widerRight = farthest;
        words_.each_between(r.bottom, farthest, [&](const PageWord &word) {
            const RECT line = line_of(word);
            if (Near(line.left, left.left, words_.height()) && line.right > r.left + crossing)
                widerLeft = std::min(widerLeft, int(line.top));
            if (Near(line.right, right.right, words_.height()) && line.left < r.right - crossing)
                widerRight = std::min(widerRight, int(line.top));
            return true;
        });
        const bool found = std::max(widerLeft, widerRight) < farthest;
        return found ? RECT{r.left, r.top, r.right, std::min(widerLeft, widerRight)} : RECT{};
    }

private:
    bool is_large(int height) const { return 4 * height >= LARGE * words_.height(); }
    bool is_headline(int height) const { return height >= HEADLINE * words_.height(); }

    // Lines of common print stand level with it: close behind a single letter, or below the first one, which hangs together with it.
    bool begins_with_initial(const RECT &r, const std::vector<bool> &used) const
    {
        const bool isLetter = Width(r) < 2 * Height(r);
        const RECT rows = {r.left, r.top, r.right + (isLetter ? Height(r) / 2 : 0), r.bottom};
        bool found = false;
        words_.each_between(r.top, r.bottom, [&](const PageWord &word) {
            found = !used[size_t(&word - &words_[0])] && !is_large(Height(word.rect)) &&
                    OverlapAcross(word.rect, rows) &&
                    2 * (std::min(word.rect.bottom, r.bottom) - std::max(word.rect.top, r.top)) > Height(word.rect);
            return !found;
        });
        return found;
    }

    LargeLine line_around(int word, std::vector<bool> &used) const
    {
        constexpr int WIDEST_SPACE = 7; // tenths of the line's height
        LargeLine line = {words_[word].rect, Height(words_[word].rect), Width(words_[word].rect)};
        used[size_t(word)] = true;
        for (const auto next : {&PageWord::before, &PageWord::behind})
            for (int n = words_[word].*next; n >= 0; n = words_[n].*next) {
                const RECT &r = words_[n].rect;
                const int space = std::max(r.left - line.rect.right, line.rect.left - r.right);
                // Small print beside it is another text.
                const int height = is_large(Height(r)) ? line.height : Height(r);
                const bool wide = 10 * space > WIDEST_SPACE * height;
                const bool inHeadline = space < line.height && is_headline(line.height) && is_headline(Height(r));
                if (wide && !inHeadline)
                    break;
                used[size_t(n)] = true;
                line.rect = Hull(line.rect, r);
                line.height = std::max(line.height, Height(r));
                line.large += is_large(Height(r)) ? Width(r) : 0;
            }
        return line;
    }

    bool is_common(const PageWord &word) const { return !is_large(Height(word.rect)) && !stands_in_large_line(word); }

    bool holds_columns(const RECT &r) const
    {
        constexpr int MOST = 2; // words: a low one may stand alone in its line
        int count = 0;
        words_.each_between(r.top, r.bottom, [&](const PageWord &word) {
            count += Contains(r, word.rect) && is_common(word);
            return count <= MOST;
        });
        return count > MOST;
    }

    // Low words such as "one" are as high as the tall ones of common print.
    bool stands_in_large_line(const PageWord &word) const
    {
        const auto is_close = [&](int next) {
            const RECT &r = word.rect;
            return next >= 0 && is_large(Height(words_[next].rect)) &&
                   std::max(words_[next].rect.left - r.right, r.left - words_[next].rect.right) < words_.height();
        };
        return is_close(word.before) || is_close(word.behind);
    }

    // Texts in the print of the columns: their lines go on where an alley pauses.
    void add_inserts(std::vector<RECT> &quotations) const
    {
        constexpr int HIGHEST = 3; // inches
        for (const Alley &above : c_.alleys)
            for (const Alley &below : c_.alleys) {
                const RECT pause = {std::max(above.rect.left, below.rect.left), above.rect.bottom,
                                    std::min(above.rect.right, below.rect.right), below.rect.top};
                if (Empty(pause) || Height(pause) > HIGHEST * c_.yres)
                    continue;
                for (const RECT &insert : texts_across(pause)) {
                    const RECT around = with_white(insert);
                    const auto covers = [&](const RECT &r) { return Overlap(r, around); };
                    if (std::min(insert.top - around.top, around.bottom - insert.bottom) >= words_.height() &&
                        interrupts_columns(insert, {insert}) &&
                        std::none_of(quotations.begin(), quotations.end(), covers))
                        quotations.push_back(around);
                }
            }
    }

    // Of the words on both sides of a strip, those that stand no farther apart than in a text.
    std::vector<RECT> texts_across(const RECT &strip) const
    {
        constexpr int LOWEST = 3; // heights of a word: three lines
        const int middle = (strip.left + strip.right) / 2, height = words_.height();
        std::vector<RECT> texts;
        words_.each_between(strip.top, strip.bottom, [&](const PageWord &word) {
            const RECT &r = word.rect;
            const RECT next = word.behind >= 0 ? words_[word.behind].rect : r;
            const bool goesOn = next.right > middle && next.left - r.right <= height;
            if (r.left > middle || (r.right <= middle && !goesOn))
                return true;
            const RECT line = line_of(word);
            if (texts.empty() || line.top - texts.back().bottom > height)
                texts.push_back(line);
            else
                texts.back() = Hull(texts.back(), line);
            return true;
        });
        std::erase_if(texts, [&](const RECT &text) {
            return Height(text) < LOWEST * height || is_large(UsualHeight(words_.in(text)));
        });
        for (RECT &text : texts)
            text = with_end_lines(text);
        return texts;
    }

    RECT line_of(const PageWord &word) const
    {
        RECT line = word.rect;
        for (const auto next : {&PageWord::before, &PageWord::behind})
            for (int n = word.*next; n >= 0; n = words_[n].*next) {
                const RECT &r = words_[n].rect;
                if (std::max(r.left - line.right, line.left - r.right) > words_.height())
                    break;
                line = Hull(line, r);
            }
        return line;
    }

    // Two columns end above it and go on below it, and one of them beside it.
    bool interrupts_columns(const RECT &r, const std::vector<RECT> &parts) const
    {
        constexpr int NEAR = 2;         // half an inch from the quotation to the columns above and below
        constexpr int FEWEST_WORDS = 2; // beside it
        const int near = c_.yres / NEAR;
        const auto covers = [&](const RECT &alley) { return r.left < alley.left && r.right > alley.right; };
        const auto goes_on = [&](const RECT &above) {
            return covers(above) && std::abs(r.top - above.bottom) < near &&
                   std::any_of(c_.alleys.begin(), c_.alleys.end(), [&](const Alley &below) {
                       return covers(below.rect) && OverlapAcross(above, below.rect) &&
                              std::abs(below.rect.top - r.bottom) < near;
                   });
        };
        int beside = 0;
        words_.each_between(r.top, r.bottom, [&](const PageWord &word) {
            beside +=
                is_common(word) &&
                std::none_of(parts.begin(), parts.end(), [&](const RECT &part) { return Overlap(part, word.rect); }) &&
                (parts.size() > 1 || !OverlapAcross(word.rect, r));
            return true;
        });
        return beside >= FEWEST_WORDS &&
               (std::any_of(c_.alleys.begin(), c_.alleys.end(), [&](const Alley &a) { return goes_on(a.rect); }) ||
                !Empty(deck_with(r)));
    }

    // Its first and last line may have no letters that reach both up and down. They stand closer to it than to what follows.
    RECT with_end_lines(const RECT &quotation) const
    {
        return Hull(with_next_line(quotation, false), with_next_line(quotation, true));
    }

    RECT with_next_line(const RECT &quotation, bool below) const
    {
        constexpr int FARTHEST = 5; // heights of a word that are looked at
        const int reach = FARTHEST * words_.height();
        const auto white_to = [&](const RECT &r) {
            return below ? r.top - quotation.bottom : quotation.top - r.bottom;
        };
        const auto depth_of = [&](const RECT &r) {
            return below ? r.bottom - quotation.bottom : quotation.top - r.top;
        };
        std::vector<RECT> beyond;
        words_.each_between(below ? quotation.bottom : quotation.top - reach,
                            below ? quotation.bottom + reach : quotation.top, [&](const PageWord &word) {
                                if (OverlapAcross(word.rect, quotation) && white_to(word.rect) >= 0)
                                    beyond.push_back(word.rect);
                                return true;
                            });
        std::sort(beyond.begin(), beyond.end(),
                  [&](const RECT &a, const RECT &b) { return white_to(a) < white_to(b); });
        RECT line{};
        int next = reach;
        for (const RECT &r : beyond)
            if (Empty(line) || white_to(r) < depth_of(line))
                line = Hull(line, r);
            else
                next = std::min(next, white_to(r));
        const bool itsOwn = !Empty(line) && line.left > quotation.left - words_.height() &&
                            line.right < quotation.right + words_.height() &&
                            2 * white_to(line) < next - depth_of(line);
        return itsOwn ? Hull(quotation, line) : quotation;
    }

    // As far as the columns make room, above and below: their lines there are narrow, too.
    RECT with_white(const RECT &quotation) const
    {
        constexpr int MOST_WHITE = 3; // heights of a word
        const int most = MOST_WHITE * words_.height();
        RECT all = {quotation.left, quotation.top - most, quotation.right, quotation.bottom + most};
        words_.each_between(all.top, all.bottom, [&](const PageWord &word) {
            const RECT &w = word.rect;
            if (!OverlapAcross(w, quotation) || Contains(quotation, w))
                return true;
            if (w.top + w.bottom < quotation.top + quotation.bottom)
                all.top = std::clamp(w.bottom, all.top, quotation.top);
            else
                all.bottom = std::clamp(w.top, quotation.bottom, all.bottom);
            return true;
        });
        return all;
    }

    const Context &c_;
    const PageWords &words_;
};

} // namespace

void FindQuotations(Context &c)
{
    if (c.alleys.empty())
        return;
    const Search search(c);
    std::vector<RECT> quotations, decks;
    for (const RECT &quotation : search.quotations())
        if (const RECT deck = search.deck_with(quotation); Empty(deck))
            quotations.push_back(quotation);
        else if (!decks.empty() && Overlap(decks.back(), deck))
            decks.back() = Hull(decks.back(), deck);
        else
            decks.push_back(deck);
    SetAreas(c, QUOTATIONS, quotations);
    SetAreas(c, DECKS, decks);
}

} // namespace decomp
