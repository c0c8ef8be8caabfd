#include "ATMTXT/drawings/labels.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "chr.h"
#include "medians.h"
#include "rects.h"

namespace atm {

namespace {

auto paragraph_of(const Line &line, const Page &page)
{
    return std::find_if(page.paragraphs.begin(), page.paragraphs.end(), [&](const Paragraph &paragraph) {
        return &line >= &page.lines[size_t(paragraph.firstLine)] && &line <= &page.lines[size_t(paragraph.lastLine)];
    });
}

// Whether its paragraph is text, however narrow the column beside a picture is.
bool is_in_text(const Line &line, const Page &page)
{
    constexpr int FEWEST_LINES = 3, FEWEST_LETTERS = 12; // in a line
    const auto own = paragraph_of(line, page);
    if (own == page.paragraphs.end())
        return false;
    const int lines = own->lastLine - own->firstLine + 1,
              letters = page.lines[size_t(own->lastLine)].lastLetter - page.lines[size_t(own->firstLine)].firstLetter;
    return lines >= FEWEST_LINES && letters >= lines * FEWEST_LETTERS;
}

// Labels are shorter, or have more white between them than words.
bool has_long_stretch(const Line &line, int widest, const Page &page)
{
    constexpr int LONGEST_LABEL = 25; // letters
    int stretch = 0;
    for (int i = line.firstLetter; i >= 0 && i <= line.lastLetter; ++i) {
        const bool apart = i > line.firstLetter && white_before(page, i) > widest;
        stretch = (apart ? 0 : stretch) + (ChrIsAlNum(page.letters[i].code) != 0); // a dashed line has dots
        if (stretch > LONGEST_LABEL)
            return true;
    }
    return false;
}

// Few words may be spread over the width of a column. The line above or below them is as wide.
bool is_justified(const Line &line, const Paragraph &own, const Page &page)
{
    return std::any_of(&page.lines[size_t(own.firstLine)], &page.lines[size_t(own.lastLine)] + 1,
                       [&](const Line &other) {
                           return &other != &line && std::abs(other.left - line.left) < line.maxHeight / 2 &&
                                  std::abs(other.right - line.right) < line.maxHeight / 2 &&
                                  has_long_stretch(other, other.maxHeight, page);
                       });
}

} // namespace

bool is_text(const Line &line, const Page &page)
{
    const auto own = paragraph_of(line, page);
    const bool isAlone = own != page.paragraphs.end() && own->firstLine == own->lastLine; // nothing is justified there
    return has_long_stretch(line, isAlone ? 3 * line.maxHeight / 4 : line.maxHeight, page) || is_in_text(line, page) ||
           (own != page.paragraphs.end() && is_justified(line, *own, page));
}

bool is_in_narrow_text(const Line &line, const Page &page)
{
    constexpr int FEWEST_LINES = 4;
    const auto own = paragraph_of(line, page);
    if (own == page.paragraphs.end() || own->lastLine - own->firstLine + 1 < FEWEST_LINES)
        return false;
    int words = 0;
    for (int l = own->firstLine; l <= own->lastLine; ++l) {
        int letters = 0;
        for (int i = page.lines[size_t(l)].firstLetter; i >= 0 && i <= page.lines[size_t(l)].lastLetter; ++i) {
            letters = page.letters[i].spaces ? 0 : letters;
            letters += ChrIsAlpha(page.letters[i].code) != 0;
            words += letters == 2;
        }
    }
    return 2 * words >= 5 * (own->lastLine - own->firstLine + 1);
}

bool is_in_names(const Line &line, const Page &page)
{
    constexpr int FEWEST_LINES = 3;
    const auto has_small_word = [&](const Line &other) {
        for (int i = std::max(other.firstLetter, 0); i <= other.lastLetter; ++i) {
            if ((i == other.firstLetter || page.letters[i].spaces) && ChrIsLower(page.letters[i].code))
                return true;
        }
        return false;
    };
    const auto own = paragraph_of(line, page);
    return own != page.paragraphs.end() && own->lastLine - own->firstLine + 1 >= FEWEST_LINES &&
           std::none_of(&page.lines[size_t(own->firstLine)], &page.lines[size_t(own->lastLine)] + 1, has_small_word);
}

namespace {

struct Labels {
    RECT rect{};
    int letters = 0, lines = 0;
    int ofText = 0; // letters in stretches of words
    int read = 0;   // letters, surely
    int64_t area = 0;
    bool cut = false; // a line goes on beside the drawing
};

// Strokes of a drawing beside text may be read as the end or the beginning of its lines, behind a gap.
bool stands_apart(const Line &line, const RECT &drawing, const Page &page)
{
    for (int i = line.firstLetter + 1; i <= line.lastLetter; ++i) {
        const RECT before = box_of(page.letters[i - 1]), next = box_of(page.letters[i]);
        const bool begins = before.right <= drawing.left && next.right > drawing.left,
                   ends = before.left < drawing.right && next.left >= drawing.right;
        if ((begins || ends) && next.left - before.right < line.maxHeight)
            return false;
    }
    return true;
}

// A bar that was read as a letter has no size.
bool holds_bar(const Line &line, const Page &page)
{
    return line.firstLetter >= 0 && std::any_of(page.letters + line.firstLetter, page.letters + line.lastLetter + 1,
                                                [](const LETTER &letter) { return letter.width == 0; });
}

Labels labels_on(const RECT &drawing, const Page &page)
{
    const int usualHeight = usual_height(page);
    const int64_t largest = int64_t{4} * usualHeight * usualHeight; // letter: what is read from bars is larger
    constexpr int SOME_SHARE = 3;                                   // of a line
    Labels labels;
    for (const Line &line : page.lines) {
        RECT rect{}, onDrawing{};
        int inside = 0;
        int64_t area = 0, areaInside = 0;
        for (int i = line.firstLetter; i >= 0 && i <= line.lastLetter; ++i) {
            const RECT box = box_of(page.letters[i]);
            if (Empty(box))
                continue;
            const int x = (box.left + box.right) / 2, y = (box.top + box.bottom) / 2;
            rect = Hull(rect, box);
            area += std::min(Area(box), largest);
            if (!Contains(drawing, {x, y, x, y}))
                continue;
            onDrawing = Hull(onDrawing, box);
            areaInside += std::min(Area(box), largest);
            ++inside;
        }
        const bool isBar = holds_bar(line, page) && Overlap(rect, drawing);
        if (inside == 0 && !isBar)
            continue;
        const int letters = line.lastLetter - line.firstLetter + 1;
        const bool apart = stands_apart(line, drawing, page);
        if (!isBar && !apart && SOME_SHARE * inside <= letters &&
            SOME_SHARE * Area(Intersect(rect, drawing)) <= Area(rect)) {
            labels.cut |= is_text(line, page);
            continue;
        }
        labels.rect = Hull(labels.rect, apart ? onDrawing : rect); // what else is in the line may be text beside it
        labels.cut |= is_headline(line, usualHeight, page);
        labels.letters += apart ? inside : letters;
        labels.read += std::max((apart ? inside : letters) - count_unsure(line, page), 0);
        labels.area += apart ? areaInside : area;
        ++labels.lines;
        labels.ofText += !isBar && is_text(line, page) ? apart ? inside : letters : 0;
    }
    return labels;
}

} // namespace

bool is_headline(const Line &line, int usualHeight, const Page &page)
{
    constexpr int FEWEST = 5; // letters
    return std::count_if(page.letters + line.firstLetter, page.letters + line.lastLetter + 1,
                         [=](const LETTER &letter) {
                             return ChrIsAlpha(letter.code) && letter.height > 2 * usualHeight &&
                                    3 * letter.width > letter.height && !is_unsure(letter);
                         }) >= FEWEST;
}

int usual_height(const Page &page)
{
    std::vector<int> heights;
    for (int i = 0; i < page.letterCount; ++i) {
        if (page.letters[i].height)
            heights.push_back(page.letters[i].height);
    }
    return median(std::move(heights));
}

bool is_unsure(const LETTER &letter)
{
    constexpr int LEAST = 16;
    return (letter.doubt & LETTER_DOUBT_MASK) >= LEAST;
}

int count_unsure(const Line &line, const Page &page)
{
    return int(std::count_if(page.letters + line.firstLetter, page.letters + line.lastLetter + 1, is_unsure));
}

RECT with_zones(RECT drawing, const Page &page)
{
    constexpr int NEAR_SHARE = 8; // of an inch
    for (const Zone &zone : page.zones) {
        if (zone.graphic() && Overlap(Widened(drawing, page.resolution / NEAR_SHARE), zone.rect))
            drawing = Hull(drawing, zone.rect);
        else if (zone.table() && 2 * Area(Intersect(drawing, zone.rect)) > Area(zone.rect))
            drawing = Hull(drawing, zone.rect); // of the names and values that look like a table, none is lost
    }
    return drawing;
}

RECT with_labels(RECT drawing, Words words, const Page &page)
{
    constexpr int MOST_LETTERS = 200, MOST_GROWN = 5; // halves of its area
    drawing = with_zones(drawing, page);
    const Labels labels = labels_on(drawing, page);
    // Frames and ornaments stand around the few words of a title, and a host may have cut a picture out of a page without any.
    constexpr int FEW_READ = 12, MOST_OF_PAGE = 75, MOST_WITHOUT_WORDS = 50; // letters; per cent
    const int mostOfPage = page.letterCount == 0 ? MOST_WITHOUT_WORDS : labels.read <= FEW_READ ? 100 : MOST_OF_PAGE;
    const int mostOfText = words == Words::IN_BOXES ? 2 : 3; // a part of the letters
    const bool isText =
        labels.lines > 1 && (int(words) * labels.area > Area(drawing) || mostOfText * labels.ofText > labels.letters);
    if (labels.cut || isText || labels.letters > MOST_LETTERS ||
        100 * Area(drawing) > int64_t{mostOfPage} * page.size.cx * page.size.cy)
        return {};
    const RECT all = Hull(drawing, labels.rect);
    return 2 * Area(all) > MOST_GROWN * Area(drawing) ? drawing
                                                      : all; // the row of a table may hang together with its picture
}

} // namespace atm
