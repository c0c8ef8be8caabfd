// The page is reduced, what is no text is taken out of it, and the rest is smeared until it falls into a reasonable
// number of blocks that do not overlap.
#include "DECOMP/ink/segmentation.h"

#include "DECOMP/columns/columns.h"
#include "DECOMP/ink/ink.h"
#include "Ground/stop_point.h"
#include "img.h"
#include "medians.h"
#include "qvkit/kernels.h"

namespace decomp {

bool IsLineLikeSize(const Context &c, int width, int height)
{
    const bool flat = (height <= c.unit / 12 && width > 60 * height) || (height <= c.unit / 25 && width > 30 * height);
    const bool upright = width <= c.unit / 6 && height > c.unit && height > 25 * width;
    return flat || upright;
}

bool OnRulingLine(const Context &c, const RECT &r)
{
    if (Width(r) <= Height(r))
        return true;
    for (const RuleLine &rule : c.horizontalRules) {
        if (rule.x <= r.left - c.xres / 50 || rule.x + rule.length >= r.right + c.xres / 50 ||
            rule.y <= r.top - c.yres / 50 || rule.y >= r.bottom + c.yres / 50)
            continue;
        const int top = std::max((std::min(rule.y1, rule.y2) - rule.thickness / 2) / 4 * 4, 0);
        const int bottom = std::min((std::max(rule.y1, rule.y2) + rule.thickness / 2 + 3) / 4 * 4, c.pageHeight);
        return r.top >= top - c.yres / 100 && r.bottom <= bottom + c.yres / 100;
    }
    return false;
}

void MakeLineBlock(Context &c, const RECT &rect, int subKind)
{
    const int i = AddBlock(c, rect);
    if (i < 0)
        return;
    Block &b = c.blocks[i];
    b.type = subKind >= BOX_TOP ? BOX : RULE;
    b.subKind = uint8_t(subKind);
    b.inner = rect;
    RECT &r = b.rect;
    const int x = (r.left + r.right) / 2, y = (r.top + r.bottom) / 2;
    switch (subKind) {
    case HORIZONTAL_RULE:
        r.top = y - 1;
        r.bottom = y + 1;
        break;
    case VERTICAL_RULE:
        r.left = x - 1;
        r.right = x + 1;
        break;
    case BOX_TOP:
        r.bottom = r.top + 2;
        r.right -= 2;
        break;
    case BOX_BOTTOM:
        r.top = r.bottom - 2;
        r.left += 2;
        break;
    case BOX_LEFT:
        r.right = r.left + 2;
        r.top += 2;
        break;
    case BOX_RIGHT:
        r.left = r.right - 2;
        r.bottom -= 2;
        break;
    }
}

void AddBoxEdges(Context &c, const RECT &rect)
{
    for (int side : {BOX_TOP, BOX_BOTTOM, BOX_LEFT, BOX_RIGHT})
        MakeLineBlock(c, rect, side);
}

// It would tie together whatever touches it. What is wide and has print on it is a panel of the page. The outermost line of
// a scan is often lighter than the next ones.
void ClearDarkEdges(const Context &c, ReducedBitmap &page)
{
    const int w = page.width(), h = page.height();
    const auto solid = [&](const RECT &line) { return CountInk(page, line) >= Area(line) * 9 / 10; };
    const auto blurred = [&](const RECT &line) { return !solid(line) && CountInk(page, line) >= Area(line) / 2; };
    const int widestShadow = c.unit / (12 * c.reduceX);
    const auto depth = [&](int limit, auto line) {
        int d = limit > 1 && blurred(line(0)) && solid(line(1));
        while (d < limit && solid(line(d)))
            ++d;
        int shadow = 0; // of a fold; what is wider is a sheet that lies askew
        while (d && shadow <= widestShadow && blurred(line(d + shadow)))
            ++shadow;
        d += shadow <= widestShadow ? shadow : 0;
        const bool panel = d > c.unit / (2 * c.reduceX) && HoldsWhitePrint(c, ToPage(c, Hull(line(0), line(d - 1))));
        return panel ? 0 : d;
    };
    const int top = depth(h / 4, [&](int d) { return RECT{0, d, w, d + 1}; });
    const int bottom = depth(h / 4, [&](int d) { return RECT{0, h - 1 - d, w, h - d}; });
    const int left = depth(w / 4, [&](int d) { return RECT{d, top, d + 1, h - bottom}; });
    const int right = depth(w / 4, [&](int d) { return RECT{w - 1 - d, top, w - d, h - bottom}; });
    const int slack = c.unit / (50 * c.reduceX); // the paper's edge is not quite straight
    const auto wide = [&](int d) { return d ? d + slack : 0; };
    ClearRect(page, {0, 0, w, wide(top)});
    ClearRect(page, {0, h - wide(bottom), w, h});
    ClearRect(page, {0, 0, wide(left), h});
    ClearRect(page, {w - wide(right), 0, w, h});
}

namespace {

// A page line counts as dark when more than a fifth of its bytes hold ink.
bool dark(const uint8_t *line, int bytes)
{
    int inked = 0;
    for (int i = 1; i < bytes - 1; ++i)
        inked += line[i] != 0;
    return inked > bytes / 5;
}

ReducedBitmap read_page(Context &c)
{
    const BitmapLock lock(c.image);
    if (!lock)
        throw ZOV_NO_MEMORY;
    const int stride = c.image->BytesPerLine();
    c.topEdgeDark = dark(lock.bits(), stride);
    c.bottomEdgeDark = dark(lock.bits() + ptrdiff_t(c.pageHeight - 1) * stride, stride);
    return ReducePage(lock.bits(), stride, c.pageWidth, c.pageHeight, c.reduceY);
}

// White titles on a dark panel were turned: for the panel they are part of it. TakePrintOnPictures reads them.
void close_panels(const Context &c, ReducedBitmap &page)
{
    for (const RECT &turned : TurnedAreas(c)) {
        const RECT title = ToReduced(c, turned), around = Widened(title, c.unit / c.reduceX / 15);
        const int rim = int(Area(around) - Area(title));
        if (10 * (CountInk(page, around) - CountInk(page, title)) > 9 * rim)
            FillRect(page, title);
    }
}

void clear_tables_and_outside(Context &c, ReducedBitmap &page)
{
    for (int i = 0; i < c.firstWorking; ++i)
        if (const Block &b = c.blocks[i]; b.active && b.type == TABLE)
            ClearRect(page, Widened(ToReduced(c, b.rect), c.unit / c.reduceX / 30, c.unit / c.reduceY / 30));
    const int n = SubtractRect(c, page.rect(), ToReduced(c, c.area));
    for (int i = 0; i < n; ++i)
        ClearRect(page, c.pieces[i]);
}

// The light parts of a printed photograph are dots.
void clear_dots_around(Context &c, ReducedBitmap &page, const RECT &photograph)
{
    struct Dots {
        const int most; // pixels
        std::vector<RECT> boxes;
    } dots = {c.unit / 50, {}};
    const int sides = SubtractRect(c, Intersect(Widened(photograph, c.unit / 4), c.image->Bounds()), photograph);
    for (int i = 0; i < sides; ++i)
        ImageSegmentation(
            c.image, &c.pieces[i],
            [](const RECT *box, int32_t, int32_t, void *user) {
                auto &found = *static_cast<Dots *>(user);
                if (std::max(Width(*box), Height(*box)) <= found.most)
                    found.boxes.push_back(*box);
                return 1;
            },
            &dots);
    for (const RECT &dot : dots.boxes)
        ClearRect(page, ToReduced(c, dot));
}

// They are whole pictures from the start, with their blurred edges.
void take_photographs(Context &c, ReducedBitmap &page)
{
    for (const RECT &photograph : c.photographs) {
        const RECT r = Intersect(photograph, c.area);
        if (Empty(r))
            continue;
        ClearRect(page, Widened(ToReduced(c, r), 1));
        clear_dots_around(c, page, r);
        AddPictureBlock(c, r, BIG_PICTURE);
    }
}

// Their frames hang together.
void take_cards(Context &c, ReducedBitmap &page)
{
    constexpr int STROKE = 3; // reduced pixels
    for (const RECT &card : AreasOf(c, CARDS)) {
        const RECT inner = Widened(ToReduced(c, card), -1);
        for (const RECT &side : Rim(inner, Widened(inner, 1 + STROKE)))
            ClearRect(page, side);
        AddBoxEdges(c, card);
    }
}

void clear_line_blocks(const Context &c, ReducedBitmap &page, int margin)
{
    for (int i = 0; i < c.firstWorking; ++i) {
        const Block &b = c.blocks[i];
        if (!b.active || (b.type != RULE && b.type != BOX))
            continue;
        const int x = b.rect.left / c.reduceX, y = b.rect.top / c.reduceY;
        const RECT r = ToReduced(c, b.rect);
        if (b.subKind == HORIZONTAL_RULE || b.subKind == BOX_TOP || b.subKind == BOX_BOTTOM)
            ClearRect(page, {r.left - margin, y - 1, r.right + margin, y + 3});
        else
            ClearRect(page, {x - 1, r.top - margin, x + 3, r.bottom + margin});
    }
}

// Along its longer side, a line hardly changes its thickness.
bool smooth(const ReducedBitmap &page, const RECT &r)
{
    const bool flat = Width(r) >= Height(r);
    int changes = 0, before = 0;
    const int length = flat ? Width(r) : Height(r);
    for (int i = 0; i < length; ++i) {
        const RECT slice =
            flat ? RECT{r.left + i, r.top, r.left + i + 1, r.bottom} : RECT{r.left, r.top + i, r.right, r.top + i + 1};
        const int ink = CountInk(page, slice);
        changes += i ? std::abs(ink - before) : 0;
        before = ink;
    }
    return changes < length;
}

// Specks in each other's way do not count.
bool text_blocks_overlap(const Context &c, int margin)
{
    const auto small = [&](const RECT &r) {
        return Width(r) - 2 * margin * c.reduceX < c.unit / 10 && Height(r) - 2 * margin * c.reduceY < c.unit / 10;
    };
    int pairs = 0;
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        for (int j = i + 1; j < c.blockCount && !small(c.blocks[i].rect); ++j)
            pairs += !small(c.blocks[j].rect) && Overlap(c.blocks[i].rect, c.blocks[j].rect);
    return 2 * pairs > c.blockCount;
}

// No three pixels in a row, across or down: a hyphen or a digit has them.
bool has_only_specks(const ReducedBitmap &page, const RECT &r)
{
    const auto ink = [&](int x, int y) { return x < r.right && y < r.bottom && (page.row(y)[x / 8] & 0x80 >> x % 8); };
    for (int y = r.top; y < r.bottom; ++y)
        for (int x = r.left; x < r.right; ++x)
            if (ink(x, y) && ((ink(x + 1, y) && ink(x + 2, y)) || (ink(x, y + 1) && ink(x, y + 2))))
                return false;
    return true;
}

constexpr int MOST_FOR_OVERLAPS = 9; // rounds: a quarter of an inch of white is closed then; with more, columns join

constexpr int DOTS_JOINED = 3; // rounds after which the dots of a text have come together with it

struct Smearing {
    Context &c;
    ReducedBitmap &page;
    int limit = 100; // blocks
    int margin = 0;  // how often the page was smeared
    bool dusty = false;
    const std::vector<RECT> aroundHeadlines = WhiteAroundHeadlines(c);

    // One more round; true when there are still too many blocks, or blocks in each other's way.
    bool smear()
    {
        ++margin;
        clear_line_blocks(c, page, margin);
        page = DilateCross(page);
        KeepAlleysWhite(c, page);
        for (const RECT &white : aroundHeadlines) { // but for the edges of what stands there, as with alleys
            const RECT r = ToReduced(c, white);
            const int middle = (r.top + r.bottom) / 2;
            ClearRect(page, {r.left, std::min(r.top + 1, middle), r.right, std::max(r.bottom - 1, middle + 1)});
        }
        c.blockCount = c.firstWorking;
        const std::vector<RECT> boxes = FindComponentBoxes(page);
        if (margin == DOTS_JOINED)
            dusty = is_dusty(boxes);
        int64_t area = 0;
        bool full = false;
        for (const RECT &box : boxes) {
            add(box);
            area += Area(box);
            full = c.blockCount - c.firstWorking >= limit || c.blockCount >= Context::MAX_BLOCKS;
            if (full && margin > 1)
                break;
        }
        if (margin == 1) {
            const int64_t usual = int64_t(c.unit) * c.unit * 40 / (c.reduceX * c.reduceY);
            if (area < usual)
                limit = std::max(int(limit * area / usual), limit / 4);
            full = c.blockCount - c.firstWorking >= limit;
        }
        return full || (margin < MOST_FOR_OVERLAPS && text_blocks_overlap(c, margin));
    }

    // Specks far from everything else.
    bool is_dust(const RECT &box) const
    {
        const int x = c.unit / (5 * c.reduceX), y = c.unit / (5 * c.reduceY);
        const RECT r = Widened(box, -margin), around = Widened(r, x, y);
        return Width(r) < x && Height(r) < y && 16 * CountInk(c.reduced, around) < Area(around) &&
               has_only_specks(c.reduced, r);
    }

    // Dust lies all over the page; the specks of a picture or a screen do not.
    bool is_dusty(const std::vector<RECT> &boxes) const
    {
        int specks[2][2] = {};
        for (const RECT &box : boxes)
            specks[box.top > page.height() / 2][box.left > page.width() / 2] += is_dust(box);
        return std::min({specks[0][0], specks[0][1], specks[1][0], specks[1][1]}) >= 3;
    }

    void add(const RECT &box)
    {
        if (dusty && is_dust(box))
            return;
        const RECT onPage = ToPage(c, box);
        const int w = (Width(box) - 2 * margin) * c.reduceX, h = (Height(box) - 2 * margin) * c.reduceY;
        if (margin < 3 && IsLineLikeSize(c, w, h) && smooth(page, box) && OnRulingLine(c, onPage)) {
            ClearRect(page, box);
            MakeLineBlock(c, onPage, w <= h ? VERTICAL_RULE : HORIZONTAL_RULE);
        } else {
            AddZoneBlock(c, onPage);
        }
    }
};

constexpr int MAX_MARGIN = 32;

// White between the lines of the page's text.
int between_lines(const Context &c)
{
    std::vector<int> gaps;
    for (int i = 0; i < c.words.count(); ++i) {
        const RECT &word = c.words[i].rect;
        c.words.each_between(word.bottom, word.bottom + 2 * c.words.height(), [&](const PageWord &below) {
            const bool next = below.rect.top >= word.bottom && OverlapAcross(below.rect, word);
            if (next)
                gaps.push_back(below.rect.top - word.bottom);
            return !next;
        });
    }
    return median(gaps);
}

// The number of blocks is often near its limit, and another scan of the page would take one round more. So the lines of a
// text come together, and on pages without pictures, around which it may flow, all that stands within a ninth of an inch.
int least_margin(const Context &c)
{
    const auto is_code = [&](const RECT &picture) {
        return std::any_of(c.barCodes.begin(), c.barCodes.end(),
                           [&](const RECT &code) { return SameRect(Intersect(code, c.area), picture); });
    };
    const bool pictures = std::any_of(c.blocks.begin(), c.blocks.begin() + c.firstWorking,
                                      [&](const Block &b) { return b.active && IsPicture(b) && !is_code(b.rect); });
    const int round = 2 * c.reduceY; // each brings two lines so much nearer
    const int lines = (between_lines(c) + round - 1) / round;
    return std::max(lines, pictures ? 0 : c.unit / (18 * c.reduceX));
}

// Blocks that were found before the smearing grow as the others did; the pipeline takes that back from all.
void grow_leading_blocks(Context &c, int margin)
{
    const RECT covered = {0, 0, c.pageWidth / c.reduceX * c.reduceX, c.pageHeight / c.reduceY * c.reduceY};
    for (int i = 0; i < c.firstWorking; ++i)
        if (Block &b = c.blocks[i];
            b.active && b.active != GRIDDED && (b.type == TEXT || b.type == TABLE || b.type == NOISE))
            b.rect = Intersect(Widened(b.rect, margin * c.reduceX, margin * c.reduceY), covered);
}

} // namespace

int SmearIntoPieces(Context &c)
{
    ReducedBitmap page = read_page(c);
    ReportDecompProgress(c);
    close_panels(c, page);
    ClearDarkEdges(c, page);
    clear_tables_and_outside(c, page);
    take_photographs(c, page);
    take_cards(c, page);
    FindAlleysBetween(c, ScanComponents(c, page));
    ReportDecompProgress(c);

    clear_line_blocks(c, page, 1);
    c.reduced = page;
    CloseTypedSpaces(c, page);
    Smearing smearing{c, page};
    const int least = least_margin(c);
    while ((smearing.smear() || smearing.margin < least) && smearing.margin < MAX_MARGIN)
        stop_point();
    ReportDecompProgress(c);
    grow_leading_blocks(c, smearing.margin);
    return smearing.margin;
}

} // namespace decomp
