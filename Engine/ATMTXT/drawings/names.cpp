// Text is set in lines of many letters, below each other. What is shorter, or has much white beside it, is a name.
#include "ATMTXT/drawings/names.h"

#include <algorithm>
#include <cstdlib>

#include "ATMTXT/drawings/labels.h"
#include "chr.h"
#include "rects.h"

namespace atm {

namespace {

// The parts of a line with more white between them than between words.
std::vector<Line> stretches_of(const Line &line, int widest, const Page &page)
{
    std::vector<Line> stretches;
    for (int i = line.firstLetter; i <= line.lastLetter; ++i) {
        if (i == line.firstLetter || white_before(page, i) > widest) {
            stretches.push_back(line);
            stretches.back().firstLetter = i;
        }
        stretches.back().lastLetter = i;
    }
    return stretches;
}

bool is_number(const Line &line, const Page &page)
{
    return std::none_of(page.letters + line.firstLetter, page.letters + line.lastLetter + 1,
                        [](const LETTER &letter) { return ChrIsAlpha(letter.code) != 0; });
}

// A mark may have been read as a letter or two, but never surely as a word.
Line without_mark(Line line, const Page &page)
{
    constexpr int MOST = 3, WORD = 2;
    int read = 0;
    for (int i = line.firstLetter + 1; i <= std::min(line.firstLetter + MOST, line.lastLetter); ++i) {
        read += ChrIsAlNum(page.letters[i - 1].code) && !is_unsure(page.letters[i - 1]);
        if (page.letters[i].spaces && read >= WORD)
            break;
        if (page.letters[i].spaces) {
            line.firstLetter = i;
            break;
        }
    }
    return line;
}

// Names side by side, as below the bars of a chart, all begin with a capital letter. Most words of a text do not.
bool are_capitalised(const Line &line, const Page &page)
{
    constexpr int FEWEST = 3;
    int words = 0;
    bool isSmall = false; // the letter before
    for (int i = line.firstLetter; i <= line.lastLetter; ++i) {
        const LETTER &letter = page.letters[i];
        const bool begins = i == line.firstLetter || letter.spaces;
        if (begins && ChrIsLower(letter.code))
            return false;
        words += isSmall && ChrIsUpper(letter.code); // they may touch
        isSmall = ChrIsLower(letter.code) != 0;
    }
    return words + 1 >= FEWEST;
}

// Not so are handwriting, words that are struck out, and drawings.
bool is_read(int unsure, int letters) { return 3 * unsure <= 2 * letters; }

bool is_phrase(const Line &line, const Page &page)
{
    constexpr int FEWEST_WORDS = 3, FEWEST_LETTERS = 10;
    int words = 1, letters = 0;
    for (int i = line.firstLetter; i <= line.lastLetter; ++i) {
        words += i > line.firstLetter && page.letters[i].spaces;
        letters += ChrIsAlpha(page.letters[i].code) != 0;
    }
    return words >= FEWEST_WORDS && letters >= FEWEST_LETTERS;
}

// The words on a drawing are smaller than a heading.
bool is_heading(const Line &line, int usualHeight, const Page &page)
{
    constexpr int LEAST_SHARE = 14, FEWEST = 4; // tenths of the usual height; letters
    int letters = 0, large = 0;
    for (int i = line.firstLetter; i <= line.lastLetter; ++i) {
        const LETTER &letter = page.letters[i];
        letters += ChrIsAlpha(letter.code) != 0;
        large += ChrIsAlpha(letter.code) && 10 * letter.height > LEAST_SHARE * usualHeight && !is_unsure(letter);
    }
    return letters >= FEWEST && 2 * large > letters;
}

} // namespace

// A line of text may go on with a name, or begin with one, when the chart stands beside it.
Names::Names(const Page &page, const DrawnPictures &pictures) : inch_(page.resolution), sheet_(page.size)
{
    constexpr int LONGEST = 25; // letters
    const int height = usual_height(page);
    const auto is_on_picture = [&](const RECT &line) {
        return std::any_of(page.zones.begin(), page.zones.end(), [&](const Zone &zone) {
            return zone.graphic() && 2 * Area(Intersect(zone.rect, line)) > Area(line) && pictures.is_drawn(zone.rect);
        });
    };
    std::vector<RECT> headings;
    for (const Line &line : page.lines) {
        if (line.empty())
            continue;
        const bool isText = !are_capitalised(line, page) && !is_in_names(line, page) &&
                            is_read(count_unsure(line, page), line.lastLetter - line.firstLetter + 1) &&
                            (is_text(line, page) || is_in_narrow_text(line, page)) && !is_on_picture(page.box_of(line));
        const std::vector<Line> stretches = stretches_of(line, isText ? 4 * height : 3 * height / 2, page);
        for (const Line &stretch : stretches) {
            const int letters = stretch.lastLetter - stretch.firstLetter + 1, unsure = count_unsure(stretch, page);
            const bool isShort = stretches.size() > 1 && letters <= LONGEST;
            const bool isNumber = is_number(stretch, page);
            const RECT rect = page.box_of(stretch);
            if (!isShort && (isText || is_headline(stretch, height, page)))
                texts_.push_back(rect);
            else if (!isNumber && is_heading(stretch, height, page))
                headings.push_back(rect);
            else
                names_.push_back({rect, page.box_of(without_mark(stretch, page)), letters, unsure, isNumber,
                                  is_phrase(stretch, page), stretches.size() > 1, is_read(unsure, letters)});
        }
    }
    sure_ = texts_.size();
    take_ends_of_text(height);
    texts_.insert(texts_.end(), headings.begin(), headings.end());
}

// The last line of a paragraph, a short one, or a heading: it begins where the lines of its text do.
void Names::take_ends_of_text(int height)
{
    std::erase_if(names_, [&](const Name &name) {
        const RECT &r = name.rect;
        const bool isEnd = !name.isNumber && !name.hasNeighbours &&
                           std::any_of(texts_.begin(), texts_.begin() + std::ptrdiff_t(sure_), [&](const RECT &text) {
                               return std::abs(text.left - r.left) < height && Width(text) > 8 * height &&
                                      2 * std::max(text.top - r.bottom, r.top - text.bottom) < 3 * height;
                           });
        if (isEnd) {
            texts_.push_back(r);
            ends_.push_back(name);
        }
        return isEnd;
    });
}

bool Names::is_on_text(const RECT &drawing) const
{
    return std::any_of(texts_.begin(), texts_.begin() + std::ptrdiff_t(sure_),
                       [&](const RECT &text) { return 4 * Area(Intersect(text, drawing)) > Area(text); });
}

std::vector<RECT> Names::ends_in(const RECT &drawing) const
{
    constexpr int FEWEST_LABELS = 4; // of a chart, some of which may begin where a text above it does
    const auto begins_as = [&](const Name &name, auto is_meant) {
        return std::any_of(texts_.begin(), texts_.begin() + std::ptrdiff_t(sure_ + ends_.size()),
                           [&](const RECT &text) {
                               return is_meant(text) && 2 * std::abs(name.rect.left - text.left) < Height(text);
                           });
    };
    std::vector<RECT> found, belowText;
    int labels = 0;
    for (const std::vector<Name> *names : {&ends_, &names_}) {
        for (const Name &name : *names) {
            if (4 * name.unsure > name.letters || !Overlap(name.rect, drawing))
                continue;
            if (begins_as(name, [&](const RECT &text) { return Overlap(text, drawing); }))
                found.push_back(name.rect);
            else if (begins_as(name, [&](const RECT &text) { return text.bottom <= drawing.top; }))
                belowText.push_back(name.rect);
            else
                ++labels;
        }
    }
    if (labels < FEWEST_LABELS)
        found.insert(found.end(), belowText.begin(), belowText.end());
    return found;
}

std::vector<RECT> Names::names() const
{
    std::vector<RECT> names;
    for (const Name &name : names_)
        names.push_back(name.rect);
    return names;
}

std::vector<RECT> Names::phrases() const
{
    std::vector<RECT> phrases;
    for (const Name &name : names_) {
        if (name.isPhrase)
            phrases.push_back(name.rect);
    }
    return phrases;
}

bool Names::stands_apart(const Name &name) const
{
    const RECT around = Widened(name.rect, Height(name.rect));
    return std::none_of(names_.begin(), names_.end(), [&](const Name &other) {
        return !SameRect(other.rect, name.rect) && Overlap(around, other.rect);
    });
}

Names::Count Names::count_in(const RECT &block, const RECT &drawing) const
{
    Count count;
    for (const Name &name : names_) {
        if (!Overlap(block, name.rect))
            continue;
        count.letters += name.letters;
        if (!Overlap(drawing, name.rect)) {
            ++count.beside;
            count.unread += !name.isRead;
        }
        if (name.isRead && 2 * Width(name.rect) < Width(block) && stands_apart(name)) {
            ++count.apart;
            count.numbers += name.isNumber;
        }
    }
    return count;
}

bool Names::have_legend(const RECT &block, const RECT &drawing, const DrawnPictures &pictures, bool isPhotograph) const
{
    constexpr int SHORTEST_WORD = 3; // letters
    struct Entry {
        RECT word;
        int mark;
    };
    std::vector<Entry> entries;
    for (const Name &name : names_) {
        const auto is_before = [&](const Name &other) { // as the page numbers of a contents list
            return other.isNumber && other.isRead && !Overlap(drawing, other.rect) &&
                   other.rect.right <= name.word.left && other.rect.top < name.word.bottom &&
                   other.rect.bottom > name.word.top;
        };
        if (name.isNumber || !Overlap(block, name.rect) || Overlap(drawing, name.rect) ||
            std::any_of(names_.begin(), names_.end(), is_before))
            continue;
        int from = 0; // the words of a heading may stand far apart
        for (const Name &other : names_) {
            if (isPhotograph && other.isRead && other.letters >= SHORTEST_WORD && other.rect.right <= name.word.left &&
                other.rect.top < name.word.bottom && other.rect.bottom > name.word.top)
                from = std::max<int>(from, other.rect.right);
        }
        if (const auto mark = pictures.mark_before(name.word, from))
            entries.push_back({name.word, *mark});
    }
    // Below or beside each other: the first words of centred lines may look like marks, too.
    const auto is_set_with = [](const RECT &a, const RECT &b) {
        const int near = std::max(Height(a), Height(b)) / 2;
        return std::abs(a.left - b.left) < near || std::abs(a.bottom - b.bottom) < near;
    };
    std::vector<int> marks;
    for (const Entry &entry : entries) {
        if (std::any_of(entries.begin(), entries.end(),
                        [&](const Entry &other) { return &other != &entry && is_set_with(other.word, entry.word); }))
            marks.push_back(entry.mark);
    }
    return pictures.are_of_legend(marks);
}

bool Names::are_rows_beside(const RECT &picture) const
{
    constexpr int FEWEST_ROWS = 3, FEWEST_FIELDS = 3;
    std::vector<RECT> beside;
    for (const Name &name : names_) {
        const RECT &r = name.rect;
        if (name.isRead && r.bottom > picture.top && r.top < picture.bottom &&
            (r.left >= picture.right || r.right <= picture.left))
            beside.push_back(r);
    }
    int rows = 0;
    for (const RECT &first : beside) {
        const auto stands_level = [&](const RECT &r) { return 2 * std::abs(r.bottom - first.bottom) < Height(first); };
        const auto stands_before = [&](const RECT &r) { return stands_level(r) && r.left < first.left; };
        rows += std::none_of(beside.begin(), beside.end(), stands_before) &&
                std::count_if(beside.begin(), beside.end(), stands_level) >= FEWEST_FIELDS;
    }
    return rows >= FEWEST_ROWS;
}

bool Names::are_read_in(const RECT &table) const
{
    int letters = 0, unsure = 0;
    for (const Name &name : names_) {
        letters += Overlap(name.rect, table) ? name.letters : 0;
        unsure += Overlap(name.rect, table) ? name.unsure : 0;
    }
    return is_read(unsure, letters);
}

RECT Names::with_unread(RECT drawing) const
{
    constexpr int SHORTEST_WORD = 3; // letters
    constexpr int MOST_GROWN = 3;    // times its area: a page that is hard to read is no drawing
    const int64_t most = MOST_GROWN * Area(drawing);
    const bool isOfWords = std::any_of(names_.begin(), names_.end(), [&](const Name &name) {
        return !name.isRead && name.letters >= SHORTEST_WORD && Overlap(name.rect, drawing);
    });
    if (!isOfWords) // what stands below an emblem is a title
        return drawing;
    const auto is_read_in = [&](const RECT &area) {
        return [&](const Name &name) { return name.isRead && !name.isNumber && Overlap(name.rect, area); };
    };
    const auto meets_text = [&](const RECT &area) {
        return std::any_of(texts_.begin(), texts_.end(), [&](const RECT &text) { return Overlap(text, area); });
    };
    const auto own = std::count_if(names_.begin(), names_.end(), is_read_in(drawing));
    std::vector<Name> left = names_;
    const auto take = [&](const Name &name) {
        const RECT all = Hull(drawing, name.rect);
        if (name.isRead || Area(all) > most || !Overlap(Widened(drawing, 2 * Height(name.rect)), name.rect) ||
            meets_text(all) || std::count_if(names_.begin(), names_.end(), is_read_in(all)) > own)
            return false;
        drawing = all;
        return true;
    };
    while (std::erase_if(left, take) > 0) {}
    return drawing;
}

// As on no photograph.
bool Names::are_around(const RECT &picture) const
{
    constexpr int FEWEST = 4, NEAR_SHARE = 5; // of an inch
    const RECT reach = Widened(picture, inch_ / NEAR_SHARE);
    return std::count_if(names_.begin(), names_.end(),
                         [&](const Name &name) { return Overlap(reach, name.rect) && stands_apart(name); }) >= FEWEST;
}

} // namespace atm
