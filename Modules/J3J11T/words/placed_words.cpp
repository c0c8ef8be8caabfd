#include "placed_words.h"

#include <algorithm>
#include <cstddef>
#include <utility>

#include "chr.h"
#include "medians.h"
#include "reader/looks.h"
#include "rects.h"
#include "rules/rules.h"
#include "stamps_over_print.h"

namespace {

constexpr int POINTS_PER_INCH = 72;

char16_t unicode_of(const LETTER &letter)
{
    char16_t character = 0;
    ChrConv2Unicode(letter.code, &character);
    return character;
}

// Hebrew, Arabic and their like.
bool runs_to_the_left(const LETTER &letter)
{
    const char16_t character = unicode_of(letter);
    return (character >= 0x590 && character < 0x900) || (character >= 0xFB1D && character < 0xFF00);
}

int median_baseline(const std::vector<LETTER> &letters)
{
    std::vector<int> baselines;
    for (const LETTER &letter : letters)
        baselines.push_back(letter.top + letter.baseline);
    return median(std::move(baselines));
}

} // namespace

void PlacedPages::add_letter(const LETTER &letter, PlacedPage &page)
{
    if (!letter.width || !letter.height)
        return;
    if (const char16_t character = unicode_of(letter); character && character < u' ') { // of a two-dimensional code
        end_word(page);
        look_.line += character == u'\n';
        linesOfCode_ += character == u'\n';
        return;
    }
    word_.push_back(letter);
    wordColors_.push_back(openColors_.empty() ? 0 : openColors_.back());
}

void PlacedPages::end_word(PlacedPage &page)
{
    if (word_.empty())
        return;
    PlacedWord word = look_;
    const LETTER &first = word_.front();
    word.box = {first.left, first.top, first.left + first.width, first.top + first.height};
    word.baseline = median_baseline(word_);
    word.first = first.code;
    word.last = word_[word_.size() - (word_.size() > 1 && word_.back().code == CHR_HYPHEN ? 2 : 1)].code;
    if (word_.front().left > word_.back().left && std::ranges::any_of(word_, runs_to_the_left)) {
        std::reverse(word_.begin(), word_.end());
        std::reverse(wordColors_.begin(), wordColors_.end());
    }
    if (std::any_of(wordColors_.begin(), wordColors_.end(), [](int color) { return color != 0; }))
        word.colors = wordColors_;
    float doubt = 0, ofFigures = 0;
    for (const LETTER &letter : word_) {
        const float own = float(letter.doubt & LETTER_DOUBT_MASK);
        doubt += own / float(word_.size());
        const char16_t character = unicode_of(letter);
        if (character >= u'0' && character <= u'9')
            ofFigures = std::max(ofFigures, own);
        word.text += character;
        word.box = {std::min<int>(word.box.left, letter.left), std::min<int>(word.box.top, letter.top),
                    std::max(word.box.right, letter.left + letter.width),
                    std::max(word.box.bottom, letter.top + letter.height)};
        word.suspect |= letter.doubt >= LETTER_DOUBT_SUSPECT;
    }
    // The letters of a word tell each other; a number is as sure as its least sure figure.
    word.sureness = 1 - std::max(doubt, ofFigures) / float(LETTER_DOUBT_MASK);
    page.words.push_back(word);
    word_.clear();
    wordColors_.clear();
}

// The letters of a two-dimensional code stand side by side, each as high as the code. Where they hold several lines, these
// are put below each other, with the longest as wide as the code.
void PlacedPages::place_lines_of_code(PlacedPage &page)
{
    if (!linesOfCode_)
        return;
    const int ends = std::exchange(linesOfCode_, 0), first = look_.line - ends;
    const auto words =
        std::find_if(page.words.begin(), page.words.end(), [&](const PlacedWord &word) { return word.line >= first; });
    if (words == page.words.end())
        return;
    RECT code = words->box;
    std::vector<RECT> lines(size_t(ends) + 1);
    int longest = 0;
    for (auto word = words; word != page.words.end(); ++word) {
        RECT &line = lines[size_t(word->line - first)];
        line = Hull(line, word->box);
        longest = std::max(longest, Width(line));
        code = Bounds(code, word->box);
    }
    const int size = Height(code) * POINTS_PER_INCH / int(lines.size()) / std::max(page.header.resolution, 1);
    for (auto word = words; word != page.words.end(); ++word) {
        const int row = word->line - first, left = lines[size_t(row)].left;
        const auto across = [&](int x) { return code.left + int(int64_t(x - left) * Width(code) / longest); };
        const auto down = [&](int line) {
            return code.top + int(int64_t(line) * Height(code) / int64_t(lines.size()));
        };
        word->box = {across(word->box.left), down(row), across(word->box.right), down(row + 1)};
        word->baseline = word->box.bottom;
        word->size = std::min(word->size, size);
    }
}

static RECT pixels(const PlacedPage &page, const RECT &twips)
{
    const auto pixels = [&page](int length) { return TwipsToPixels(length, page.header.resolution); };
    return {pixels(twips.left), pixels(twips.top), pixels(twips.right), pixels(twips.bottom)};
}

// What text stands on, and between.
void PlacedPages::add_ground(const std::string &tag, const std::vector<int> &fields, PlacedPage &page)
{
    if (fields.size() < 4)
        return;
    const RECT place = pixels(page, {fields[0], fields[1], fields[2], fields[3]});
    if (tag == ATM_PAGE_RULE)
        page.rules.push_back(place);
    else if (tag == ATM_DRAWING)
        page.pictures.push_back(place);
    else if (tag == ATM_STAMP) {
        const auto zone =
            std::find_if(zones_.begin(), zones_.end(), [&](const RECT &rect) { return is_zone_of_stamp(rect, place); });
        page.stamps.push_back({place, zone == zones_.end() ? 0 : int(zone - zones_.begin()) + 1});
    } else if (fields.size() > 4)
        page.panels.push_back(panel_of(place, fields));
}

void PlacedPages::add_zone(PlacedPage &page)
{
    const AtmZone zone = reader_.GetZone();
    const int number = look_.zone + 1, line = look_.line + 1;
    look_ = PlacedWord();
    look_.zone = number;
    look_.line = line;
    zones_.push_back(pixels(page, zone.rect));
    if (zone.kind == AtmZone::Picture)
        page.pictures.push_back(pixels(page, zone.rect));
}

void PlacedPages::text_record(const std::string &tag, PlacedPage &page)
{
    if (tag == "BNP") {
        reader_.GetParagraph();
        return;
    }
    const std::vector<int> fields = reader_.GetNumbers();
    if (take_look(look_, tag, fields))
        return;
    if (tag == "SFF" && fields.size() > 1) // without both marks nobody looked at the letters' shape
        look_.fontName = !fields[0] && !fields[1] ? 0 : (fields[0] == 1 ? 0 : 2) + (fields[1] == 1 ? 0 : 1);
    else if (tag == "BCL")
        openColors_.push_back(fields.empty() ? 0 : fields[0]);
    else if (tag == "ECL" && !openColors_.empty())
        openColors_.pop_back();
    else if (tag == ATM_PAGE_RULE || tag == ATM_SHADE || tag == ATM_DRAWING || tag == ATM_STAMP)
        add_ground(tag, fields, page);
    else if (tag != "ECL")
        end_word(page); // lines, cells and all that parts a text
    if (tag == "SNL" || tag == "HNL" || tag == "FNL" || tag == "NEC" || tag == "NCR") {
        place_lines_of_code(page);
        ++look_.line;
    }
}

bool PlacedPages::read(PlacedPage &page)
{
    page = PlacedPage();
    std::string tag = reader_.GetTag();
    if (tag.empty())
        return false;
    if (tag != "PDT")
        throw AtmError{ZOV_TXT_RESULT_FILE};
    page.header = reader_.GetPage();
    look_ = PlacedWord();
    zones_.clear();
    for (tag = reader_.GetTag(); tag != "EOP"; tag = reader_.GetTag()) {
        if (tag.empty())
            throw AtmError{ZOV_TXT_RESULT_FILE};
        if (tag == "ZOV") {
            const LETTER letter = reader_.GetLetter();
            if (IsAtmMark(letter))
                continue;
            if (letter.code == CHR_SPACE)
                end_word(page);
            else
                add_letter(letter, page);
        } else if (tag == "SHL") {
            add_letter(reader_.GetHyphen(), page);
            end_word(page);
            if (!page.words.empty())
                page.words.back().divided = true;
        } else if (tag == "APO") {
            end_word(page);
            add_zone(page);
        } else if (tag == ATM_CLEARED) {
            page.header.cleared.push_back(reader_.GetCleared());
        } else {
            text_record(tag, page);
        }
    }
    end_word(page);
    reader_.SkipRecord();
    return true;
}
