// Cuts single lines out of the page, straightens them and reads them as they stand and upside down: the way that is
// read with less doubt is the right one. Ten lines are tried until one is clear; then their sums decide. Rows of small
// digits may read better upside down by chance, so a page is turned only for letters that can be read well.

#include "ImgProc/turning/line_test.h"

#include <algorithm>
#include <string>

#include "Ground/stop_point.h"
#include "IMG/image_calls.h"
#include "ImgProc/turning/line_engine.h"
#include "ImgProc/turning/skew_view.h"
#include "imgproc.h"
#include "qvkit/params.h"
#include "zovcore.h"
#include "zovfile.h"

namespace {

INT_THRESHOLD saveTestImages("deskew_savetestimage", 0, "keep the lines that are read both ways", "bool");

// The lines of the next page take their places.
void save_test_image(CImage &line, int attempt)
{
    char folder[4096];
    void *save = nullptr; // image files lie above this room
    if (!saveTestImages || ZovGetTmpPath(folder, sizeof folder) != ZOV_OK || ZovGetAddr(ZOV_ROOM_IMF, "ImfSave", &save))
        return;
    const std::string name = folder + std::string("deskew") + std::to_string(attempt) + ".TIF";
    reinterpret_cast<ZOVERR (*)(const char *, int32_t, HIMG, int32_t)>(save)(name.c_str(), FF_TIFG4, line.Handle(), 0);
}

// A line read both ways.
struct BothWays {
    Reading upright, turned;
};

class LineTest {
public:
    LineTest(CImage &bin, const LinedGlyphs &text, UpDownVote &vote, int slope, bool vertical)
        : bin_(bin), text_(text), vote_(vote), slope_(slope), vertical_(vertical)
    {
    }

    int decide()
    {
        constexpr int ATTEMPTS = 10, UNREADABLE = 150;
        BothWays sums;
        int tried = 0, wereRead = 0;
        for (int attempt = 0; attempt < ATTEMPTS; ++attempt) {
            stop_point();
            TextLine *line = longest_unused();
            if (!line)
                break;
            BothWays readings;
            ++tried;
            if (!read(*line, attempt, readings))
                continue;
            ++wereRead;
            if (const int clear = judge(readings))
                return clear;
            const Reading &up = readings.upright, &down = readings.turned;
            if (up.doubt >= UNREADABLE * up.letters && down.doubt >= UNREADABLE * down.letters)
                continue;
            add(sums.upright, up);
            add(sums.turned, down);
        }
        const int undecided = vertical_ && (wereRead || !tried) ? NO_TEXT : 0;
        if (sums.upright.letters < FEW_LETTERS || sums.turned.letters < FEW_LETTERS)
            return undecided;
        const int up = sums.upright.per_letter(), down = sums.turned.per_letter();
        if (vertical_)
            return std::min(up, down) > HOPELESS ? undecided : up >= down ? -1 : 1;
        return 6 * down < 5 * up && down <= HOPELESS ? -1 : 6 * up < 5 * down ? 1 : 0;
    }

private:
    static constexpr int FEW_LETTERS = 10, SURE = 10, HOPELESS = 50; // the last two are doubts of a letter

    static void add(Reading &sum, const Reading &reading)
    {
        sum.letters += reading.letters;
        sum.doubt += reading.doubt;
    }

    TextLine *longest_unused()
    {
        constexpr int SHORTEST = 3;
        TextLine *best = nullptr;
        int longest = SHORTEST - 1;
        for (TextLine &line : vote_.lines) {
            const int length = text_.glyphs()[size_t(line.first)].length;
            if (!line.used && length > longest) {
                best = &line;
                longest = length;
            }
        }
        if (best)
            best->used = true;
        return best;
    }

    // The line's place on the page; its own coordinates are level and run along the text.
    RECT place(const TextLine &line) const
    {
        const int slope = vertical_ ? -slope_ : slope_;
        const int left = line.bottom + line.left * slope / 1000, right = line.bottom + line.right * slope / 1000;
        const int top = std::max(std::min(left, right) - line.height, 0), bottom = std::max(left, right);
        RECT box = vertical_ ? RECT{top, line.left, bottom, line.right} : RECT{line.left, top, line.right, bottom};
        return {std::max(box.left, 0), std::max(box.top, 0), std::min(box.right, bin_.Width()),
                std::min(box.bottom, bin_.Height())};
    }

    bool read(const TextLine &line, int attempt, BothWays &readings) const
    {
        const RECT box = place(line);
        CImage copy;
        const POINT slope = vertical_ ? POINT{-1000, slope_} : POINT{slope_, 1000};
        if (!copy.GetImageArea(&bin_, &box, nullptr, IMG_STRETCH_DELETE) || !ImageDeskew(&copy, &slope, 0) ||
            !make_zones(copy))
            return false;
        save_test_image(copy, attempt);
        show_test_image(copy);
        return read_line(copy, readings.upright) && ImageRotate(&copy, IMG_ROTATE_DOWN) && make_zones(copy) &&
               read_line(copy, readings.turned);
    }

    static bool make_zones(CImage &line)
    {
        tagZONE *blocks = nullptr;
        uint16_t count = 0;
        if (!TextSegmentation(&line, nullptr, &blocks, &count) || count == 0)
            return false;
        while (line.ZoneCount())
            line.DeleteZone(0);
        for (int i = 0; i < count; ++i) {
            tagZONE zone{};
            zone.rect = blocks[i].rect;
            zone.seq = i;
            zone.fm = FM_OMNIFONT;
            zone.rm = RM_KEL;
            zone.filter = CHR_ALL;
            zone.type = 'h';
            line.InsertZone(i, &zone);
            line.SetZoneCharSetMask(i, LINE_TEST_CHARSET);
        }
        ZovMemFree(blocks);
        return true;
    }

    // Clear only when the better way has much less doubt; less is asked where the ascenders say the same.
    int judge(const BothWays &readings) const
    {
        constexpr int VOTE = 100;
        const Reading &up = readings.upright, &down = readings.turned;
        const int64_t p = int64_t(down.letters) * up.doubt, q = int64_t(up.letters) * down.doubt;
        const bool upright = p < q;
        const Reading &better = upright ? up : down;
        const bool few = better.letters < FEW_LETTERS && (vertical_ || !upright); // digits read by chance
        if (better.doubt > (few ? SURE : HOPELESS) * better.letters)
            return 0;
        const int direction = upright ? 1 : -1;
        const int factor = vote_.confidence > VOTE && vote_.direction == direction ? 5 : 7;
        return factor * std::min(p, q) < 4 * std::max(p, q) ? direction : 0;
    }

    CImage &bin_;
    const LinedGlyphs &text_;
    UpDownVote &vote_;
    int slope_;
    bool vertical_;
};

} // namespace

int test_lines(CImage &bin, const LinedGlyphs &text, UpDownVote &vote, int slope, bool vertical)
{
    return LineTest(bin, text, vote, slope, vertical).decide();
}
