// Cuts a grey page into black and white with thresholds that follow the page, while its lines stream in.
//
//   LocalThresholds cutter(width, rules, sink);
//   for every line: cutter.take(line);
//   cutter.finish();
//
// The sink receives the lines in order, up to three bands of 64 lines late; most of a small page comes out only
// in finish(). Memory is that of three bands, never the page.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "ImgProc/black_white/cell_rating.h"
#include "ImgProc/black_white/even_grounds.h"
#include "ImgProc/black_white/patterned_paper.h"
#include "ImgProc/black_white/print_shades.h"

class LocalThresholds {
public:
    static constexpr int CELL_SIZE = 64; // pixels and lines
    static constexpr int STEP = 8;       // pixels and lines that share a threshold

    struct Rules : RatingRules {
        int hint = 128;                    // the threshold of a page that begins without any contrast
        bool palePrint = false;            // also cut the page for print that is paler than the rest
        std::vector<uint8_t> grounds = {}; // better_thresholds() of an earlier run over the same page
    };
    struct CutLine {
        const uint8_t *bits;        // packed pixels
        const uint8_t *thresholds;  // one for every eight pixels
        const uint8_t *pale, *dark; // cut twice more, as PalePrint takes it; null where there is no pale print
        const uint8_t *paleThresholds;
    };
    using Sink = std::function<void(int y, const CutLine &line)>;

    LocalThresholds(int width, const Rules &rules, Sink sink);

    void take(const uint8_t *line);
    void finish();

    // Most of the print on the page lacks the contrast of ordinary print.
    bool is_faint() const { return faintCells_ >= FEWEST_FAINT && contrastCells_ < faintCells_ / 2; }
    // So much does that the rest may be a pen's, a stamp's or the scanner's border.
    bool is_partly_faint() const { return faintCells_ - contrastCells_ >= std::max(FEWEST_FAINT, contrastCells_ / 4); }

    // Once finished: those of even grounds, if the page should be cut again with them.
    std::vector<uint8_t> better_thresholds() const
    {
        return follow_ && rules_.grounds.empty() ? thresholds_on_grounds(cut_, cells_) : std::vector<uint8_t>();
    }

    // Once finished: that of its paper, if the page has one.
    PaperPattern pattern() const
    {
        return follow_ && rules_.grounds.empty() ? find_pattern(cut_, cells_) : PaperPattern();
    }

    // Once finished: all of them, line by line, if the page has pale print.
    std::vector<CutCell> cells_with_pale_print() const
    {
        return follow_ && rules_.grounds.empty() && has_pale_print(cut_) ? cut_ : std::vector<CutCell>();
    }

    // For the whole process: whether cells learn from their neighbours.
    static void follow_neighbours(bool follow);

private:
    struct Cell {
        CellRating rated;
        int filled = 128, final = 128; // thresholds that it has from its neighbours, too
        int paper = 255;               // the level of its paper, or 0 where the cell seems to be all ink
        int tint = 0;                  // the level of a ground that is darker than paper, and white in the end
        bool tintAtTop = false, tintAtFoot = false; // what may be one goes on there

        // Print keeps its ink, however light; a photograph's shades may go.
        bool may_have(int threshold) const { return !rated.contrast || !rated.even || threshold > rated.ink; }
    };
    using Row = std::vector<Cell>;
    using Levels = std::vector<uint8_t>;

    uint8_t *slot(int band, int line) { return lines_.data() + (size_t(band) * CELL_SIZE + line) * stride_; }
    void fold(int lines);
    void complete_band(bool fresh);
    void rate_newest();
    bool has_print_on_tint(int cell, const CellRating &rating) const;
    bool goes_on(int cell, const CellRating &rating, int y) const;
    void follow_tints(const Row &above, Row &row, const Row &below) const;
    void borrow(Row &row, const Row &before) const;
    void keep_paper(Row &row, const Row &before, int first, int end) const;
    void smooth(const Row &above, Row &row, const Row &below) const;
    void produce();
    void take_grounds(Row &row, int band) const;
    void spread(const Row &row, Levels &levels) const;
    void mix_thresholds(int lineInBand);
    void find_pale_cells();

    static constexpr int STEPS = CELL_SIZE / STEP; // in a cell
    static constexpr int BANDS = 3;
    static constexpr int FEWEST_FAINT = 8;

    const int width_, cells_, stride_;
    const Rules rules_;
    const Sink sink_;
    const bool follow_;
    const bool isGiven_; // each cell's threshold: none has to be rated

    std::vector<uint8_t> lines_; // three bands of grey lines, used in turn
    int band_ = 0;               // the one being filled
    int line_ = 0;               // the next line in it
    int received_ = 0, produced_ = 0, completed_ = 0;
    int contrastCells_ = 0, faintCells_ = 0; // so far

    std::vector<uint8_t> darkest_;     // of the last four lines in each column
    std::vector<uint8_t> minima_;      // of 4 by 4 pixels, one row
    std::vector<uint16_t> histograms_; // 256 levels for each cell of the band being filled

    // The band whose lines come out next is current_; newest_ is the latest that is complete.
    Row above_, current_, below_, newest_;
    std::vector<CutCell> cut_;                         // so far
    Levels aboveLevels_, currentLevels_, belowLevels_; // the rows' thresholds, interpolated along the line
    Levels thresholds_;
    Levels paleThresholds_, darkThresholds_; // empty: none in this band
    std::vector<uint8_t> bits_, paleBits_, darkBits_;
};
