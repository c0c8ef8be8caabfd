#include "ImgProc/turning/single_lines.h"

#include <algorithm>
#include <string>

#include "IMG/image_calls.h"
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

bool make_zones(CImage &line)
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

} // namespace

const TextLine *SingleLines::next()
{
    constexpr int SHORTEST = 3; // letters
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

// Its own coordinates are level and run along the text.
RECT SingleLines::place(const TextLine &line) const
{
    const int slope = vertical_ ? -slope_ : slope_;
    const int left = line.bottom + line.left * slope / 1000, right = line.bottom + line.right * slope / 1000;
    const int top = std::max(std::min(left, right) - line.height, 0), bottom = std::max(left, right);
    RECT box = vertical_ ? RECT{top, line.left, bottom, line.right} : RECT{line.left, top, line.right, bottom};
    return {std::max(box.left, 0), std::max(box.top, 0), std::min(box.right, bin_.Width()),
            std::min(box.bottom, bin_.Height())};
}

bool SingleLines::read(const TextLine &line, int attempt, BothWays &readings, bool mirrored) const
{
    const RECT box = place(line);
    CImage copy;
    const POINT slope = vertical_ ? POINT{-1000, slope_} : POINT{slope_, 1000};
    if (!copy.GetImageArea(&bin_, &box, nullptr, IMG_STRETCH_DELETE) || !ImageDeskew(&copy, &slope, 0) ||
        (mirrored && !copy.FlipHorizontal()) || !make_zones(copy))
        return false;
    save_test_image(copy, attempt);
    show_test_image(copy);
    return read_line(copy, readings.upright) && ImageRotate(&copy, IMG_ROTATE_DOWN) && make_zones(copy) &&
           read_line(copy, readings.turned);
}
