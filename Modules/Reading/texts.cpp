// Each kind of ink that is no letter has a step of its own, and the next ones rely on it: frames go before the rules, which may be
// their sides.
#include "texts.h"

#include <algorithm>

#include "lines/lines.h"
#include "print/measures.h"

namespace reading {
namespace {

constexpr int THIN = 6; // times as high as wide

// The upright sides of a frame, thin strokes from one rule to another, are no letters of the field inside. Where the zone ends
// at the letters, they run through it.
void drop_sides(const Bitmap &page, const Box &area, const std::vector<Box> &rules, Text &text)
{
    const int near = std::max(4, typical_height(text.ink) / 7); // the rules took their frayed edges along
    const auto meets = [&](int x, int y) {
        return std::any_of(rules.begin(), rules.end(), [&](const Box &rule) {
            return x >= rule.left - near && x < rule.right + near && y >= rule.top - near && y <= rule.bottom + near;
        });
    };
    const auto leaves = [&](int x, int last, int next) {
        return (last == area.top || last == area.bottom - 1) && next >= 0 && next < page.height() &&
               page.is_black(x, next);
    };
    for (TextLine &line : text.lines)
        std::erase_if(line.blobs, [&](uint32_t blob) {
            const Box &box = text.ink.blobs[blob].box;
            const int middle = (box.left + box.right) / 2;
            return box.height() >= THIN * box.width() &&
                   (meets(middle, box.top) || leaves(middle, box.top, box.top - 1)) &&
                   (meets(middle, box.bottom) || leaves(middle, box.bottom - 1, box.bottom));
        });
    std::erase_if(text.lines, [](const TextLine &line) { return line.blobs.empty(); });
}

// Where a zone reaches a pixel or two into the letters beside it, their edges were read as signs before and behind its lines. Most
// of such a letter lies outside; a stop or an I of its own that the zone cuts is as narrow there.
void drop_edges_of_others(const Bitmap &page, const Box &zone, Ink &ink)
{
    constexpr int THIN = 5, LETTER = 3; // parts of a letter's height: what is inside at most, and the whole at least
    const Box area = common(zone, {0, 0, page.width(), page.height()});
    const int height = typical_height(ink), thin = std::max(1, height / THIN);
    std::erase_if(ink.blobs, [&](const Blob &blob) {
        const Box &box = blob.box;
        if (box.width() > thin || (box.left != area.left && box.right != area.right))
            return false;
        const Ink around = find_ink(page, {box.left - height, box.top, box.right + height, box.bottom});
        return std::ranges::any_of(around.blobs, [&](const Blob &whole) {
            return common(whole.box, box) == box && LETTER * whole.box.width() > height;
        });
    });
}

// A browser draws a frame around each cell: the pieces of a faint one came out as "[8338" or "16448". They are higher than all
// letters, or thinner. What stands on the line, next to a letter, may be the I of "Invoice", beside which all are low.
void drop_pieces_of_sides(const Ink &ink, const std::vector<TableCell> &cells, int resolution,
                          std::vector<TextLine> &lines)
{
    constexpr float HIGHER = 1.12f, CAPITAL = 1.5f, HAIRLINE = 0.07f; // heights of the line's tallest letter
    const int near = resolution / 12, level = std::max(1, resolution / 150);
    const auto is_stroke = [](const Box &box) { return box.height() >= THIN * box.width(); };
    const auto is_at_side = [&](const Box &box) {
        const int x = (box.left + box.right) / 2;
        return std::ranges::any_of(cells, [=](const TableCell &cell) {
            return std::abs(x - cell.box.left) <= near || std::abs(x - cell.box.right) <= near;
        });
    };
    for (TextLine &line : lines) {
        Box tallest;
        for (uint32_t blob : line.blobs)
            if (const Box &box = ink.blobs[blob].box; !is_stroke(box) && box.height() > tallest.height())
                tallest = box;
        const float height = float(tallest.height());
        const auto has_neighbour = [&, all = line.blobs](const Box &box) {
            return std::ranges::any_of(all, [&](uint32_t other) {
                const int gap = ink.blobs[other].box.left - box.right;
                return gap > 0 && 3 * gap < tallest.height();
            });
        };
        std::erase_if(line.blobs, [&](uint32_t blob) {
            const Box &box = ink.blobs[blob].box;
            const bool onLine = std::abs(box.bottom - tallest.bottom) <= level;
            const float highest = onLine && has_neighbour(box) ? CAPITAL : HIGHER;
            return height > 0 && is_stroke(box) && is_at_side(box) &&
                   (float(box.height()) > highest * height || float(box.width()) < HAIRLINE * height);
        });
    }
}

bool has_upright_rules(const ZoneJob &job)
{
    return std::ranges::any_of(job.cells, [](const TableCell &cell) { return cell.leftRule || cell.rightRule; });
}

// The lower side of a frame: from one of its ends at least an upright one rises past the line. Faint ones may be missing.
bool is_of_frame(const Bitmap &page, const Box &rule, const Box &line)
{
    constexpr int ABOVE = 3, BESIDE = 3; // pixels
    const auto has_ink = [&](int x, int y) {
        return !find_ink(page, {x - BESIDE, y, x + BESIDE + 1, y + 1}).blobs.empty();
    };
    const auto rises_at = [&](int x) { return has_ink(x, rule.top - ABOVE) && has_ink(x, line.top - ABOVE); };
    return rises_at(rule.left) || rises_at(rule.right - 1);
}

// A zone ends above a rule that is as long as its last line: the layout took it for one between two texts.
void find_underline_below(const Bitmap &page, const Box &area, Text &text)
{
    constexpr int BESIDE = 5; // a frame leaves more than a fifth of a letter's height beside the text
    if (text.isTable || text.lines.empty())
        return;
    const int height = typical_height(text.ink);
    Ink below = find_ink(page, {area.left - height, area.bottom, area.right + height, area.bottom + height});
    for (const Box &rule : remove_rules(below, 3 * height, std::max(4, height / 4)))
        if (std::ranges::any_of(text.lines, [&](const TextLine &line) {
                return BESIDE * std::abs(rule.left - line.box.left) < height &&
                       BESIDE * std::abs(rule.right - line.box.right) < height && rule.top - line.box.bottom < height &&
                       !is_of_frame(page, rule, line.box);
            }))
            text.rules.push_back(rule);
}

} // namespace

std::vector<Text> texts_of(const PageToRead &whole, const Manner &manner, std::vector<Others> &others)
{
    Bitmap page = whole.bits;
    const std::vector<ZoneJob> &jobs = whole.jobs;
    const int resolution = whole.mode.resolution;
    std::vector<Text> texts;
    std::vector<TickBox> boxes; // of the zones so far
    for (size_t i = 0; i < jobs.size(); ++i) {
        std::vector<Box> removed = clean_cells(page, jobs[i].cells, resolution);
        Ink ink = find_ink(page, jobs[i].area);
        drop_edges_of_others(page, jobs[i].area, ink);
        others.emplace_back();
        if (allows_signs(jobs[i].allowed))
            others.back().boxes = take_out_tick_boxes(ink, boxes);
        boxes.insert(boxes.end(), others.back().boxes.begin(), others.back().boxes.end());
        const std::vector<Box> frames = take_out_frames(ink);
        removed.insert(removed.end(), frames.begin(), frames.end());
        const std::vector<Box> dashes = take_out_dashed_sides(ink);
        removed.insert(removed.end(), dashes.begin(), dashes.end());
        const std::vector<Box> typed = take_out_typed_rules(ink, jobs[i].cells);
        removed.insert(removed.end(), typed.begin(), typed.end());
        others.back().leaders = take_out_leaders(ink);
        const std::vector<Box> rules = take_out_rules(ink);
        removed.insert(removed.end(), rules.begin(), rules.end());
        for (const Leader &leader :
             others.back().leaders) // the first dot is near enough to a word to show in its shades
            removed.insert(removed.end(), leader.begin(), leader.end());
        join_broken_letters(ink);
        std::vector<Ink> columns;
        if (jobs[i].cells.empty())
            columns.push_back(std::move(ink));
        else
            columns = share_ink(ink, jobs[i].cells, resolution);
        for (Ink &column : columns) {
            std::vector<ReadLine> signs;
            if (!jobs[i].cells.empty())
                for (const std::vector<PlacedLetter> &letters :
                     take_out_cell_signs(column, has_upright_rules(jobs[i]), jobs[i].allowed, resolution)) {
                    signs.emplace_back();
                    for (const PlacedLetter &letter : letters)
                        signs.back().push_back(measure_letter(letter, rules));
                }
            texts.push_back(
                {i, !jobs[i].cells.empty(), &whole.bits, &whole.shades, std::move(column), rules, removed, {}, {}, {}});
            Text &text = texts.back();
            text.lines = find_lines(text.ink, text.isTable);
            find_underline_below(page, jobs[i].area, text);
            drop_sides(page, jobs[i].area, rules, text);
            drop_pieces_of_sides(text.ink, jobs[i].cells, resolution, text.lines);
            if (manner.linesAlone)
                sort_out(text.ink, text.lines);
            find_small_stops(text.ink, text.lines);
            if (whole.shades.empty()) {
                find_faint_tails(text.ink, text.lines);
            } else {
                find_faint_dots(whole.shades, removed, text.ink, text.lines);
                find_faint_dashes(whole.shades, removed, text.ink, text.lines);
            }
            text.bands = cut_bands(text.lines, manner.linesPerBand);
            text.read.resize(text.bands.size());
            text.read.push_back(std::move(signs));
        }
    }
    return texts;
}

Picture draw(const Text &text, std::span<const uint32_t> blobs)
{
    if (!text.shades->empty())
        return Picture(draw_shaded(*text.shades, text.ink, blobs, text.removed), text.shades->enlarged());
    Box area;
    for (uint32_t blob : blobs)
        area.add(text.ink.blobs[blob].box);
    return Picture(area, text.ink, blobs);
}

// A screen or noise is a crowd of specks: no text is in it, and the engine would look for it for minutes.
constexpr int SPECK = 2; // pixels
constexpr size_t CROWD = 100;

// A dotted underline has as many, but the letters above it hold most of the ink.
bool is_crowd_of_specks(const Ink &ink, std::span<const uint32_t> blobs)
{
    int specks = 0, all = 0; // pixels
    for (const uint32_t i : blobs) {
        const Blob &blob = ink.blobs[i];
        specks += blob.box.height() <= SPECK ? blob.area : 0;
        all += blob.area;
    }
    return blobs.size() >= CROWD && 2 * specks > all;
}

} // namespace reading
