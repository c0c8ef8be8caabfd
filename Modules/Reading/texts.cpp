// Each kind of ink that is no letter has a step of its own, and the next ones rely on it: frames go before the rules, which may be
// their sides.
#include "texts.h"

#include <algorithm>

#include "lines/lines.h"
#include "print/measures.h"

namespace reading {
namespace {

bool has_upright_rules(const ZoneJob &job)
{
    return std::ranges::any_of(job.cells, [](const TableCell &cell) { return cell.leftRule || cell.rightRule; });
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
            if (!text.isTable)
                std::ranges::copy(underlines_below(page, jobs[i].area, text.ink, text.lines),
                                  std::back_inserter(text.rules));
            drop_sides(page, jobs[i].area, rules, text.ink, text.lines);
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
