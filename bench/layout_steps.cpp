// What the layout makes of a page, step by step: for a page whose columns are merged or whose cells are wrong.
//
//   bench_layout_steps FOLDER IMAGE [PAGE]
//   bench_layout_steps --without STEP IMAGE...   names the images whose zones change when the step is left out
//
// The first names the steps in their order, and draws the blocks after each one that changed them as FOLDER/NN-STEP.png (blue:
// text, green: tables with their cells, red: pictures, grey: ruling lines and boxes). What was found before is orange where it is
// white across which nothing may be joined (Context::alleys), and violet where it is a list, a table or a card (Context::areas).
// FOLDER/zones.png has the page's zones, numbered in reading order, FOLDER/prepared.png the page before all this, and
// FOLDER/read.png the black-and-white one that its letters are read from.
// The function of a step is found by its name. When the zones differ from the last step's, one of the other layouts has won
// that DECOMP/steady_blocks.h speaks of.
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <leptonica/allheaders.h>
#include <string>

#include "DECOMP/flow.h"
#include "DECOMP/page/context.h"
#include "DECOMP/page/run_step.h"
#include "img.h"
#include "imgapi.h"
#include "zovapi.h"

namespace {

namespace fs = std::filesystem;
using decomp::Context;

constexpr int SMALLER = 2; // pixels of the page in one of the picture
enum COLOUR : l_uint32 {
    TEXT_COLOUR = 0x0040ff00,
    TABLE_COLOUR = 0x00a00000,
    PICTURE_COLOUR = 0xff000000,
    RULE_COLOUR = 0x90909000,
    ALLEY_COLOUR = 0xff900000,
    AREA_COLOUR = 0xa000ff00
};

fs::path gFolder;

COLOUR colour_of(char type)
{
    switch (type) {
    case decomp::TABLE: return TABLE_COLOUR;
    case decomp::PICTURE:
    case decomp::BIG_PICTURE: return PICTURE_COLOUR;
    case decomp::RULE:
    case decomp::BOX: return RULE_COLOUR;
    default: return TEXT_COLOUR;
    }
}

// The page that is laid out, at half its size. Its pixels may be larger or smaller than those that zones are told in.
struct Page {
    const Context *context = nullptr;
    double scale = 1;
    PIX *picture = nullptr;

    void take(const Context &c)
    {
        context = &c;
        scale = c.scale;
        const BitmapLock lock(c.image);
        PIX *bits = pixCreate(c.image->Width(), c.image->Height(), 1);
        for (int y = 0; y < c.image->Height(); ++y)
            for (int x = 0; x < c.image->Width(); ++x)
                if (lock.bits()[ptrdiff_t(y) * c.image->BytesPerLine() + x / 8] & 0x80 >> x % 8)
                    pixSetPixel(bits, x, y, 1);
        PIX *grey = pixScaleToGray2(bits);
        picture = pixConvertTo32(grey);
        pixDestroy(&grey);
        pixDestroy(&bits);
    }
} gPage;

class Drawing {
public:
    explicit Drawing(double scale) : scale_(scale / SMALLER), canvas_(pixCopy(nullptr, gPage.picture)) {}
    Drawing(const Drawing &) = delete;
    ~Drawing() { pixDestroy(&canvas_); }

    void add(const RECT &rect, const CTable *table, char type)
    {
        const l_uint32 colour = table ? TABLE_COLOUR : colour_of(type);
        if (table)
            for (const CELL_INFO &cell : table->Cells())
                outline({rect.left + cell.rect.left, rect.top + cell.rect.top, rect.left + cell.rect.right,
                         rect.top + cell.rect.bottom},
                        colour, 1);
        outline(rect, colour, 3);
    }
    void add_known(const Context &c)
    {
        for (const decomp::Alley &alley : c.alleys)
            outline(alley.rect, ALLEY_COLOUR, 2);
        for (const decomp::KnownArea &area : c.areas) {
            outline(area.rect, AREA_COLOUR, 2);
            for (const decomp::Span &gap : area.gaps)
                outline({gap.left, area.rect.top, gap.right, area.rect.bottom}, AREA_COLOUR, 1);
        }
    }
    void number(const RECT &rect, int number)
    {
        static L_BMF *const font = bmfCreate(nullptr, 20);
        pixSetTextline(canvas_, font, std::to_string(number).c_str(), 0xff000000, int(rect.left * scale_) + 6,
                       int(rect.top * scale_) + 34, nullptr, nullptr);
    }
    void write(const std::string &name) const { pixWrite((gFolder / (name + ".png")).c_str(), canvas_, IFF_PNG); }

private:
    void outline(const RECT &rect, l_uint32 colour, int thickness)
    {
        BOX *box = boxCreate(int(rect.left * scale_), int(rect.top * scale_), int(Width(rect) * scale_),
                             int(Height(rect) * scale_));
        pixRenderBoxArb(canvas_, box, thickness, colour >> 24, colour >> 16 & 255, colour >> 8 & 255);
        boxDestroy(&box);
    }

    const double scale_;
    PIX *canvas_;
};

void add_rect(std::string &text, const RECT &r)
{
    for (const int32_t side : {r.left, r.top, r.right, r.bottom})
        text += std::to_string(side) + ' ';
}

std::string state_of(const Context &c)
{
    std::string state;
    const auto add = [&state](const RECT &r) { add_rect(state, r); };
    for (const decomp::Alley &alley : c.alleys)
        add(alley.rect);
    for (const decomp::KnownArea &area : c.areas)
        add(area.rect);
    for (int i = 0; i < c.blockCount; ++i)
        if (const decomp::Block &b = c.blocks[i]; b.active) {
            state += b.type;
            add(b.rect);
            if (b.table)
                for (const CELL_INFO &cell : b.table->Cells())
                    add(cell.rect);
        }
    return state;
}

// The page is laid out several times, side by side; the first context is the page as it is.
void draw_step(const char *step, const Context &c)
{
    static std::string last;
    static int number = 0;
    if (!gPage.context)
        gPage.take(c);
    if (&c != gPage.context)
        return;
    std::string now = state_of(c);
    if (now == last) {
        std::printf("   %s changed nothing\n", step);
        return;
    }
    last = std::move(now);
    Drawing drawing(1);
    drawing.add_known(c);
    for (int i = 0; i < c.blockCount; ++i)
        if (const decomp::Block &b = c.blocks[i]; b.active)
            drawing.add(b.rect, b.table, b.type);
    char name[100];
    std::snprintf(name, sizeof name, "%02d-%s", ++number, step);
    drawing.write(name);
    std::printf("%s\n", name);
}

void draw_zones(const CImage &page)
{
    Drawing drawing(gPage.scale);
    for (int i = 0; i < page.ZoneCount(); ++i) {
        const CZone &zone = page.Zone(i);
        drawing.add(zone.rect, zone.Table(), zone.type);
        drawing.number(zone.rect, i + 1);
    }
    drawing.write("zones");
}

std::string zones_of(const char *file)
{
    HIMG page = nullptr;
    std::string zones;
    if (ZovLoadImgFilePage(file, 0, &page) == ZOV_OK && ZovPreprocessImg(page) == ZOV_OK &&
        ZovLocateZones(page, nullptr) == ZOV_OK)
        for (int i = 0; i < CImage::CheckHandle(page)->ZoneCount(); ++i) {
            const CZone &zone = CImage::CheckHandle(page)->Zone(i);
            zones += zone.type;
            add_rect(zones, zone.rect);
            for (size_t k = 0; zone.Table() && k < zone.Table()->Cells().size(); ++k)
                add_rect(zones, zone.Table()->Cells()[k].rect);
        }
    if (page)
        ZovFreeImg(page);
    return zones;
}

void leave_out(const char *step, char **images, char **end)
{
    for (; images != end; ++images) {
        const std::string with = zones_of(*images);
        decomp::LeaveOutStep(step);
        if (zones_of(*images) != with)
            std::puts(*images);
        decomp::LeaveOutStep(nullptr);
    }
}

void save(HIMG page, const char *name)
{
    if (page)
        ZovSaveImg((gFolder / (std::string(name) + ".png")).c_str(), FF_PNG, page, 0);
}

} // namespace

int main(int count, char **arguments)
{
    if (count < 3) {
        std::fputs("see the head of bench/layout_steps.cpp\n", stderr);
        return 2;
    }
    ZovInit(0);
    ZovSetImgSource(IMG_SOURCE_FILE);
    if (std::string(arguments[1]) == "--without") {
        leave_out(arguments[2], arguments + 3, arguments + count);
        ZovQuit();
        return 0;
    }
    gFolder = arguments[1];
    fs::create_directories(gFolder);
    HIMG page = nullptr;
    ZOVERR code = ZovLoadImgFilePage(arguments[2], count > 3 ? std::atoi(arguments[3]) - 1 : 0, &page);
    if (page && code == ZOV_OK)
        code = ZovPreprocessImg(page);
    save(page, "prepared");
    decomp::WatchSteps(draw_step);
    if (page && code == ZOV_OK)
        code = ZovLocateZones(page, nullptr);
    decomp::WatchSteps(nullptr);
    if (code != ZOV_OK)
        std::fprintf(stderr, "%s: answer %u\n", arguments[2], unsigned(code));
    else
        draw_zones(*CImage::CheckHandle(page));
    HIMG read = nullptr;
    if (code == ZOV_OK && ImgGetOCRImg(page, &read) == ZOV_OK)
        save(read, "read");
    ZovQuit();
    return code != ZOV_OK;
}
