// Finds out how a page lies: along which side its lines run, how they slope, and whether they stand on their heads.
//
// The boxes of the page's letters are linked into lines in both directions; the direction in which letters stand
// closer together is that of the text. The page's slope is a trimmed mean over its lines. Ascenders and descenders tell
// up from down, and where they do not suffice the shapes of all letters do, or some lines are read both ways.

#include <algorithm>

#include "IMG/image_calls.h"
#include "IMG/slope.h"
#include "ImgProc/turning/letter_boxes.h"
#include "ImgProc/turning/letter_stand.h"
#include "ImgProc/turning/line_test.h"
#include "ImgProc/turning/skew_view.h"
#include "chr.h"
#include "imgproc.h"
#include "qvkit/kernels.h"
#include "zovcore.h"

namespace {

constexpr int MEASURE = 1000; // in place of a slope: it is not known

// What puts the page upright.
struct PageLie {
    int32_t rotation = IMG_ROTATE_AUTO; // not known
    int slope = 0;                      // per mille
    bool illegible = false;             // neither its letters nor its lines tell what is up
};

// How far each glyph's neighbour in the line is, by id; 0 without one.
std::vector<int> distances(const LinedGlyphs &text)
{
    std::vector<int> distance(text.glyphs().size());
    for (const Glyph &glyph : text.glyphs()) {
        if (glyph.next >= 0)
            distance[size_t(glyph.id)] = text.scale().normalized_width(text.glyphs()[size_t(glyph.next)].x - glyph.x);
    }
    return distance;
}

// True when the text runs vertically. Letters stand closer in a line than lines do, and most of them are higher than
// wide. Where that is not clear, as in columns of typewritten figures, lines of one slope tell it from lines of many.
bool runs_vertically(const LinedGlyphs &horizontal, const LinedGlyphs &vertical)
{
    const int x = horizontal.scale().along, y = horizontal.scale().across;
    int wide = 0, tall = 0;
    for (const Glyph &glyph : horizontal.glyphs()) {
        if (glyph.width < x / 20 || glyph.width > x / 4 || glyph.height < y / 20 || glyph.height > y / 4)
            continue;
        const int w = horizontal.scale().normalized_width(glyph.width);
        const int h = horizontal.scale().normalized_height(glyph.height);
        wide += w > h && w < 4 * h;
        tall += h >= w && h < 4 * w;
    }
    int across = 0, down = 0;
    const std::vector<int> right = distances(horizontal), below = distances(vertical);
    for (size_t i = 0; i < right.size(); ++i) {
        down += below[i] && (!right[i] || 2 * below[i] < right[i]);
        across += right[i] && (!below[i] || 2 * right[i] < below[i]);
    }
    if (wide + tall < int(right.size()) / 5)
        wide = tall = 0;
    const int evenAcross = vertical.torn() && !horizontal.torn() ? 2 : 1;
    const int evenDown = horizontal.torn() && !vertical.torn() ? 2 : 1;
    return evenAcross * int64_t(across + 1) * (tall + 1) < evenDown * int64_t(down + 1) * (wide + 1);
}

bool is_enabled(const LANG_ENA &languages, std::initializer_list<int> wanted)
{
    return std::any_of(wanted.begin(), wanted.end(), [&](int language) { return languages[language] != 0; });
}

// Greek and Cyrillic small letters have too few ascenders to tell.
bool letters_tell()
{
    LANG_ENA languages{};
    ChrGetLanguages(languages);
    return !is_enabled(languages, {LANG_GREEK, LANG_SERBIAN, LANG_MACEDONIAN, LANG_MOLDAVIAN, LANG_BULGARIAN,
                                   LANG_BYELORUSSIAN, LANG_UKRAINIAN, LANG_RUSSIAN});
}

int find_up(CImage &bin, const std::vector<Glyph> &letters, const LinedGlyphs &text, int slope, bool vertical,
            SkewView *view)
{
    constexpr int SURE_ON_LEVEL_PAGE = 300;
    UpDownVote vote = vote_up_down(text);
    if (view)
        view->draw_lines(text, slope, vertical);
    if (!letters_tell() || text.uneven())
        vote.direction = vote.confidence = 0;
    progress_step();
    const bool sure = vote.direction != 0 && vote.confidence >= SURE_ON_LEVEL_PAGE + 3 * std::abs(slope) / 2;
    // Strokes of Korean letters may hang like descenders: then their shapes tell, or which way they read better.
    if (sure && (vertical || vote.direction > 0))
        return vote.direction;
    const LetterStand stand = stand_of_letters(bin, letters, vertical);
    if (stand.level == (vertical ? 1 : -1))
        return NO_TEXT;
    if (stand.up)
        return stand.up;
    const int read = test_lines(bin, text, vote, slope, vertical);
    if (read == NO_TEXT && stand.level) // its letters do lie along these lines
        return 0;
    return read != NOT_READ ? read : sure ? vote.direction : 0;
}

// The letters in one of the two directions in which they may read.
struct Direction {
    LinedGlyphs text;
    int slope = 0;      // per mille
    bool found = false; // the lines tell it

    // Links letters whose lines slope by about so much.
    void follow(int guess)
    {
        constexpr int LINK_AGAIN = 40; // a steeper page links better along its slope
        text.link(guess);
        const bool mayFan = guess == 0;
        found = text.estimate_slope(slope, mayFan);
        if (!found || std::abs(slope - guess) <= LINK_AGAIN)
            return;
        text.link(slope);
        if (int second = 0; text.estimate_slope(second, mayFan))
            slope = second;
    }

    // Widely set letters link only near their slope.
    void search()
    {
        for (int guess : {150, -150})
            if (!found)
                follow(guess);
        if (!found)
            text.link(0);
    }
};

// `known` is what the caller knows of the rotation already; `slope` may be given too.
PageLie find_lie(CImage &bin, int known, int slope, SkewView *view = nullptr)
{
    constexpr size_t FEWEST_LETTERS = 20;
    constexpr int STEEPEST = 270;
    const SIZE resolution = resolution_of_letters(bin);
    const std::vector<Glyph> glyphs = letter_boxes(bin, resolution);
    progress_step();
    if (glyphs.size() < FEWEST_LETTERS)
        return {};

    const TextScale scale(resolution.cx, resolution.cy);
    Direction horizontal{LinedGlyphs(glyphs, scale)};
    Direction turned{LinedGlyphs(exchanged(glyphs), scale.exchanged())};
    const bool measured = slope == MEASURE;
    if (measured) {
        horizontal.follow(0);
        turned.follow(0);
        if (!horizontal.found && !turned.found) {
            horizontal.search();
            turned.search();
        }
    } else {
        horizontal.text.link(horizontal.slope = slope);
        turned.text.link(turned.slope = -slope); // seen along vertical text a line that falls to the right rises
    }
    progress_step();
    bool vertical = known == IMG_ROTATE_AUTO ? runs_vertically(horizontal.text, turned.text)
                                             : known == IMG_ROTATE_LEFT || known == IMG_ROTATE_RIGHT;
    progress_step();
    const auto look = [&](Direction &direction) {
        if (measured && !direction.found)
            direction.search();
        if (std::abs(direction.slope) > STEEPEST)
            return 0;
        if (view)
            view->draw_links(direction.text, vertical);
        direction.text.level(direction.slope);
        slope = vertical ? -direction.slope : direction.slope;
        if (known == IMG_ROTATE_AUTO)
            return find_up(bin, glyphs, direction.text, slope, vertical, view);
        return known == IMG_ROTATE_NO || known == IMG_ROTATE_RIGHT ? 1 : -1;
    };
    int up = look(vertical ? turned : horizontal);
    if (up == NO_TEXT) { // figures stand below each other as close as letters in a line, and so do the dots of leaders
        vertical = !vertical;
        up = look(vertical ? turned : horizontal);
        if (vertical && std::abs(up) != 1) { // in a script that nobody reads here: the page stays as it is
            vertical = false;
            slope = horizontal.slope;
        }
    }
    if (std::abs(vertical ? turned.slope : horizontal.slope) > STEEPEST)
        return {};
    progress_step();
    const bool illegible = std::abs(up) != 1;
    if (vertical)
        return {up == 1 ? IMG_ROTATE_RIGHT : IMG_ROTATE_LEFT, slope, illegible};
    return {up == -1 ? IMG_ROTATE_DOWN : IMG_ROTATE_NO, slope, illegible};
}

// Pale print is cut, and needle print is joined, along the lines of an upright page. Of text on its side that may leave nothing
// to read: then the page is looked at after a quarter turn.
PageLie lie_of_page(CImage &image, int known, int slope, SkewView *view = nullptr)
{
    const PageLie lie = find_lie(*check(GetBinImg(&image, BIN_ENHANCED)), known, slope, view);
    if (known != IMG_ROTATE_AUTO || !lie.illegible)
        return lie;
    CImage turned;
    if (!turned.RotateImageArea(&image, nullptr, IMG_ROTATE_RIGHT))
        fail_as_image();
    CImage &bin = *check(GetBinImg(&turned, BIN_ENHANCED));
    if (stand_of_letters(bin, letter_boxes(bin, resolution_of_letters(bin)), false).level != 1)
        return lie;
    const PageLie level = find_lie(bin, IMG_ROTATE_AUTO, slope);
    if (level.illegible || (level.rotation != IMG_ROTATE_NO && level.rotation != IMG_ROTATE_DOWN))
        return lie;
    return {level.rotation == IMG_ROTATE_NO ? IMG_ROTATE_RIGHT : IMG_ROTATE_LEFT, level.slope};
}

} // namespace

int32_t ImageSkewDetect(CImage *image, int32_t rotation, POINT *slope)
{
    *slope = {0, 0};
    ImgSetFpuControl();
    return success_of([&] {
        const std::unique_ptr<SkewView> view = SkewView::open(*check(GetBinImg(image, BIN_ENHANCED)));
        PageLie lie = lie_of_page(*image, rotation, MEASURE, view.get());
        if (lie.rotation == IMG_ROTATE_AUTO)
            lie.rotation = rotation;
        *slope = slope_point(lie.rotation, lie.slope);
        ZovTrace(TRACE_LINE, "%s slope = %d\n", TraceStr(image->GetPathName()), lie.slope);
    });
}

int32_t ImageOrientDetect(CImage *image, int32_t slope, int32_t *rotation)
{
    *rotation = IMG_ROTATE_NO;
    ImgSetFpuControl();
    return success_of([&] {
        const PageLie lie = lie_of_page(*image, IMG_ROTATE_AUTO, slope);
        if (lie.rotation != IMG_ROTATE_AUTO)
            *rotation = lie.rotation;
    });
}
