// The lines of a side bar have their own distances. Beside running text most of them stand between two of its lines, which
// the rows of a table never do, nor labels and their values: so nobody reads them across.
#include "DECOMP/real_pages/side_bars.h"

#include "DECOMP/context.h"
#include "DECOMP/real_pages/sections.h"

namespace decomp {

namespace {

// Counted on each side, and only among the lines at the height that both sides share.
constexpr int FEWEST_LINES = 5;
constexpr int MOST_LEVEL = 60; // of a hundred lines
constexpr int MENU_LINES = 20; // and more of links, whatever stands beside them

using Lines = std::vector<RECT>; // by top, with one left edge

// The constructor gathers lines into columns_, and alleys() then only reads them. A column is made
// with its first line and never loses one, so front() and back() always have a line to give.
class SideBars {
public:
    explicit SideBars(const Context &context) : c_(context), words_(c_.words), height_(words_.height())
    {
        const std::vector<bool> noEnds(size_t(words_.count()), false);
        for (int i = 0; i < words_.count(); ++i) {
            // A word begins a line when none stands before it, or when the white before it is
            // wider than one and a half word heights: at a height of 20, 31 pixels part two lines
            // and 30 do not.
            const int before = words_[i].before;
            if (before < 0 || 2 * (words_[i].rect.left - words_[before].rect.right) > 3 * height_)
                add(words_.line_behind(i, noEnds).rect);
        }
    }

    std::vector<Alley> alleys() const
    {
        std::vector<Alley> found;
        // Pairs are tried in both orders. A column paired with itself has its right end behind its
        // own left edge, so its white has no width and it drops out.
        for (const Lines &left : columns_)
            for (const Lines &right : columns_)
                if (const RECT white = white_between(left, right); !Empty(white))
                    found.push_back({white, height_, true});
        for (const Lines &menu : columns_)
            if (const RECT white = white_behind(menu); !Empty(white))
                found.push_back({white, height_, true});
        return found;
    }

private:
    void add(const RECT &line)
    {
        // The line is compared with the last one of a column, not the first, so a left edge may
        // drift slowly. The first column that fits takes it, and six heights of white or more end
        // a column.
        for (Lines &column : columns_)
            if (Near(column.back().left, line.left, height_ / 2) && line.top - column.back().bottom < 6 * height_) {
                column.push_back(line);
                return;
            }
        columns_.push_back({line});
    }

    // Empty unless one is running text and the other its side bar.
    RECT white_between(const Lines &left, const Lines &right) const
    {
        const int top = std::max(left.front().top, right.front().top);
        const int bottom = std::min(left.back().bottom, right.back().bottom);
        const Lines before = lines_in(left, top, bottom), behind = lines_in(right, top, bottom);
        if (std::min(before.size(), behind.size()) < FEWEST_LINES || (!is_prose(before) && !is_prose(behind)))
            return {};
        RECT white = {0, top, INT32_MAX, bottom};
        for (const RECT &line : before)
            white.left = std::max(white.left, line.right);
        for (const RECT &line : behind)
            white.right = std::min(white.right, line.left);
        // White as narrow as a space, or with a word in it, parts nothing. Lines that stand level
        // may answer each other, so they are left alone.
        if (white.right - white.left < height_ || words_.any_in(white) || stand_level(before, behind))
            return {};
        for (const RECT &line : left.back().bottom > bottom ? left : right) { // one of them goes on alone
            // A line of the left column may push the left edge further in; one of the right column
            // ends behind the white and counts as 0. With white from 500 to 540 and a height of
            // 20, a line ending at 510 leaves 30 and the white grows down; one ending at 525
            // leaves 15 and stops it.
            const RECT longer = {std::max(white.left, int(line.right) < white.right ? line.right : 0), white.top,
                                 white.right, std::max(white.bottom, line.bottom)};
            if (longer.right - longer.left < height_ || words_.any_in(longer))
                break;
            white = longer;
        }
        return white;
    }

    // Empty unless it is a long column of short lines, and the texts behind it have their own distances.
    RECT white_behind(const Lines &menu) const
    {
        if (std::ssize(menu) < MENU_LINES)
            return {};
        RECT area{}, white{};
        int close = 0;
        for (const RECT &line : menu) {
            close += !Empty(area) && line.top - area.bottom < height_;
            area = Hull(area, line);
        }
        // At least three quarters of the lines must follow closely, 15 of 20, and no words may
        // stand to the left of the menu.
        if (Width(area) > 2 * c_.xres || 4 * close < 3 * std::ssize(menu) ||
            words_.any_in({0, area.top, area.left - height_, area.bottom}))
            return {};
        Lines texts;
        for (const Lines &column : columns_)
            for (const RECT &line : column)
                if (line.left >= area.right && OverlapDown(line, area))
                    texts.push_back(line);
        for (const RECT &line : texts)
            white = Hull(white, line);
        // Without texts the hull stays empty, no line of the menu lies in it, and the count below
        // fails.
        const Lines beside = lines_in(menu, white.top, white.bottom);
        if (std::min(texts.size(), beside.size()) < FEWEST_LINES || stand_level(texts, beside))
            return {};
        // The hull of the texts turns into the white before them: its left edge has to be passed
        // on as the right one before it is overwritten. Top and bottom stay those of the texts.
        white.right = white.left;
        white.left = 0;
        for (const RECT &line : beside)
            white.left = std::max(white.left, line.right);
        return 2 * Width(white) > height_ && !words_.any_in(white) ? white : RECT{};
    }

    Lines lines_in(const Lines &column, int top, int bottom) const
    {
        Lines lines;
        for (const RECT &line : column)
            if (line.top < bottom && line.bottom > top)
                lines.push_back(line);
        return lines;
    }

    // Most lines are long, full, and close to the next one.
    bool is_prose(const Lines &lines) const
    {
        int widest = 0, full = 0;
        for (const RECT &line : lines)
            widest = std::max(widest, int(Width(line)));
        // The last line has no next one and is never counted as full, so of five lines three of
        // the first four must be.
        for (size_t i = 1; i < lines.size(); ++i)
            full += 5 * Width(lines[i - 1]) > 4 * widest && lines[i].top - lines[i - 1].bottom < height_;
        return widest >= 2 * c_.xres && 2 * full > std::ssize(lines);
    }

    bool stand_level(const Lines &one, const Lines &other) const
    {
        // The share is taken of the side with fewer lines. Tops or feet may agree, as letters
        // reach up or down differently. Of five lines three with partners are 60 per cent and not
        // yet level, four are.
        const Lines &few = one.size() < other.size() ? one : other, &many = &few == &one ? other : one;
        const auto has_partner = [&](const RECT &a) {
            return std::any_of(many.begin(), many.end(), [&](const RECT &b) {
                return Near(a.top, b.top, height_ / 4) || Near(a.bottom, b.bottom, height_ / 4);
            });
        };
        return 100 * std::count_if(few.begin(), few.end(), has_partner) > MOST_LEVEL * std::ssize(few);
    }

    const Context &c_;
    const PageWords &words_;
    // Must stay below words_, which its initialiser reads.
    const int height_;
    std::vector<Lines> columns_;
};

} // namespace

std::vector<Alley> AlleysOfSideBars(const Context &c) { return SideBars(c).alleys(); }

std::vector<Alley> AlleysAtFolds(const Context &c)
{
    const PageWords &words = c.words;
    const std::vector<bool> noEnds(size_t(words.count()), false);
    std::vector<RECT> texts;
    for (int i = 0; i < words.count(); ++i)
        texts.push_back(words[i].rect);
    std::vector<Alley> found;
    for (const int x : FoldsOf({c.pageWidth, c.pageHeight}, texts, c.xres / 5)) {
        int lines = 0, cells = 0; // of a table, short on both sides
        for (int i = 0; i < words.count(); ++i)
            if (const int n = words[i].behind; n >= 0 && words[i].rect.right <= x && words[n].rect.left >= x) {
                // Both halves of the line are measured up to the fold, and the wider one decides:
                // one long side is enough to make it running text.
                const int widest =
                    std::max(Width(words.line_before(i, noEnds).rect), Width(words.line_behind(n, noEnds).rect));
                ++(widest < 6 * words.height() ? cells : lines);
            }
        // One fold that runs through a table gives up all of them, also those already found. A tie
        // keeps the fold, as does a fold that no line crosses.
        if (cells > lines)
            return {};
        found.push_back({{x - c.xres / 20, 0, x + c.xres / 20, c.pageHeight}, words.height(), true});
    }
    return found;
}

} // namespace decomp
