// Zones of a form, laid on copies that were fed in a little off.
#include <cstdlib>
#include <doctest/doctest.h>
#include <memory>
#include <random>

#include "ImgProc/set_text.h"
#include "img.h"
#include "imgproc.h"

namespace {

constexpr int WIDTH = 2480, HEIGHT = 3508, MARGIN = 3;

// A block of text whose ink begins at (x, y); answers its box.
RECT write_text(Pix *page, int x, int y, int width, int size, const char *text)
{
    PixPtr block(pixCreate(width + 40, 600, 1));
    L_BMF *font = bmfCreate(nullptr, size);
    l_int32 overflow = 0;
    pixSetTextblock(block.get(), font, text, 1, 10, 60, width, 0, &overflow);
    bmfDestroy(&font);
    Box *box = nullptr;
    pixClipToForeground(block.get(), nullptr, &box);
    l_int32 left, top, w, h;
    boxGetGeometry(box, &left, &top, &w, &h);
    boxDestroy(&box);
    pixRasterop(page, x, y, w, h, PIX_PAINT, block.get(), left, top);
    return {x, y, x + w, y + h};
}

void draw_frame(Pix *page, const RECT &r)
{
    Box *box = boxCreate(r.left, r.top, r.right - r.left, r.bottom - r.top);
    pixRenderBox(page, box, 3, L_SET_PIXELS);
    boxDestroy(&box);
}

RECT with_margin(const RECT &r, int margin = MARGIN)
{
    return {r.left - margin, r.top - margin, r.right + margin, r.bottom + margin};
}

void add_zone(CImage &page, const RECT &rect)
{
    tagZONE zone{};
    zone.rect = rect;
    zone.type = '1';
    REQUIRE(page.InsertZone(page.ZoneCount(), &zone));
}

struct Form {
    PixPtr page{pixCreate(WIDTH, HEIGHT, 1)};
    std::vector<RECT> zones;
    std::vector<int> columns, rows; // of the table in the last zone
};

Form draw_form(bool table)
{
    Form form;
    const char *const blocks[] = {
        "Application for a change of address. Please write clearly and in capitals.",
        "Name and first name of the person who applies",
        "Street and number",
        "The office keeps this form for ten years; copies are sent to the offices that need them.",
        "Date and place",
        "Signature of the applicant or of a person who may sign for him"};
    for (int i = 0; i < 6; ++i)
        form.zones.push_back(with_margin(
            write_text(form.page.get(), 250 + i % 2 * 1050, 300 + i / 2 * 420, 900, 10 + i % 3 * 2, blocks[i])));
    if (!table)
        return form;
    RECT all = {300, 1800, 1900, 1800 + 5 * 90};
    for (int row = 0; row < 5; ++row)
        for (int column = 0; column < 4; ++column)
            write_text(form.page.get(), all.left + 20 + column * 400, all.top + 20 + row * 90, 360, 12,
                       row ? "4711 pieces" : "Number of");
    form.zones.push_back(all);
    form.columns = {400, 800, 1200};
    form.rows = {90, 180, 270, 360};
    return form;
}

// The form moved, with specks and what somebody filled in.
std::unique_ptr<CImage> copy_of(const Form &form, int dx, int dy, bool used)
{
    PixPtr moved(pixTranslate(nullptr, form.page.get(), dx, dy, L_BRING_IN_WHITE));
    if (used) {
        std::mt19937 random(7);
        for (int i = 0; i < 400; ++i)
            pixSetPixel(moved.get(), l_int32(random() % WIDTH), l_int32(random() % HEIGHT), 1);
        write_text(moved.get(), 700 + dx, 2600 + dy, 800, 14, "Jane Doe, 22 January");
    }
    auto page = image_of(moved.get());
    for (const RECT &zone : form.zones)
        add_zone(*page, zone);
    if (!form.columns.empty()) {
        const RECT &zone = form.zones.back();
        CTable *table = new CTable({zone.right - zone.left, zone.bottom - zone.top}, {300, 300}, 1);
        for (const int x : form.columns)
            REQUIRE(table->SplitCells(1, x, 1, 1, nullptr, nullptr) == ZOV_OK);
        for (const int y : form.rows)
            REQUIRE(table->SplitCells(0, y, 1, 1, nullptr, nullptr) == ZOV_OK);
        REQUIRE(page->Attach(page->ZoneCount() - 1, table));
    }
    return page;
}

} // namespace

TEST_CASE("the zones of a form follow its print")
{
    const struct {
        int dx, dy;
    } offsets[] = {{12, -9}, {-35, 20}, {60, 60}, {0, 31}, {-58, -44}, {25, 0}, {-6, -5}, {7, 6}, {-8, 5}, {0, -7}};
    for (const bool table : {false, true}) {
        const Form form = draw_form(table);
        for (const auto &offset : offsets) {
            CAPTURE(table);
            CAPTURE(offset.dx);
            CAPTURE(offset.dy);
            const auto page = copy_of(form, offset.dx, offset.dy, true);
            const ZOVERR code = ImgAutoZonePosition(page.get());
            CHECK(code == ZOV_OK);
            for (int i = 0; i < page->ZoneCount(); ++i) {
                const RECT &zone = page->Zone(i).rect, &before = form.zones[size_t(i)];
                CHECK(std::abs(zone.left - before.left - offset.dx) <= 3);
                CHECK(std::abs(zone.top - before.top - offset.dy) <= 3);
                CHECK(zone.right - zone.left == before.right - before.left);
            }
        }
        const auto same = copy_of(form, 0, 0, false);
        CHECK(ImgAutoZonePosition(same.get()) == ZOV_IMG_NOTHING_FOUND);
        CHECK(same->Zone(0).rect.left == form.zones[0].left);
        same->FreeZoneBuffer();
        CHECK(ImgAutoZonePosition(same.get()) == ZOV_IMG_NOTHING_FOUND);
        add_zone(*same, {INT32_MIN, -5, INT32_MAX, -1}); // beside the page
        CHECK(ImgAutoZonePosition(same.get()) == ZOV_IMG_NOTHING_FOUND);
    }
}

TEST_CASE("zones that were found on one copy, without any white around them, follow their print on others")
{
    Form form = draw_form(false);
    for (RECT &zone : form.zones)
        zone = with_margin(zone, -MARGIN);
    for (const POINT offset : {POINT{0, 0}, POINT{12, -9}, POINT{-35, 20}}) {
        CAPTURE(offset.x);
        const auto page = copy_of(form, offset.x, offset.y, true);
        CHECK(ImgAutoZonePosition(page.get()) == (offset.x ? ZOV_OK : ZOV_IMG_NOTHING_FOUND));
        CHECK(std::abs(page->Zone(0).rect.left - form.zones[0].left - offset.x) <= 1);
        CHECK(std::abs(page->Zone(0).rect.top - form.zones[0].top - offset.y) <= 1);
    }
}

TEST_CASE("zones that lie well stay where they are when somebody has written across a few")
{
    Form form = draw_form(false);
    for (const size_t i : {0, 3})
        write_text(form.page.get(), form.zones[i].left + 40, form.zones[i].bottom - 10, 500, 14, "Jane Doe");
    const auto page = copy_of(form, 0, 0, false);
    CHECK(ImgAutoZonePosition(page.get()) == ZOV_IMG_NOTHING_FOUND);
}

TEST_CASE("zones drawn around frames, along or within them follow them")
{
    constexpr int FRAMES = 6, DX = -17, DY = 12;
    const auto frame = [](int i) {
        const int x = 250 + i % 2 * 1050, y = 300 + i / 2 * 420;
        return RECT{x, y, x + 940, y + 380};
    };
    PixPtr form(pixCreate(WIDTH, HEIGHT, 1));
    for (int i = 0; i < FRAMES; ++i) {
        const RECT r = frame(i);
        draw_frame(form.get(), {r.left + DX, r.top + DY, r.right + DX, r.bottom + DY});
        write_text(form.get(), r.left + DX + 40, r.top + DY + 40, 700, 12,
                   "Name and first name of the person who applies");
    }
    for (const int margin : {5, 0, -8}) {
        CAPTURE(margin);
        const auto page = image_of(form.get());
        for (int i = 0; i < FRAMES; ++i)
            add_zone(*page, with_margin(frame(i), margin));
        CHECK(ImgAutoZonePosition(page.get()) == ZOV_OK);
        const RECT &zone = page->Zone(0).rect;
        CHECK(std::abs(zone.left - (frame(0).left - margin) - DX) <= 4);
        CHECK(std::abs(zone.top - (frame(0).top - margin) - DY) <= 4);
    }
}

TEST_CASE("zones drawn close within the frames of a form follow it like those of its ticks")
{
    constexpr int CLOSE = 5, DX = -20, DY = 12;
    Form form;
    for (int i = 0; i < 8; ++i) {
        const int x = 250 + i % 2 * 1050, y = 300 + i / 2 * 200;
        const RECT frame = i < 6 ? RECT{x, y, x + 940, y + 110} : RECT{x, y, x + 40, y + 40};
        draw_frame(form.page.get(), frame);
        if (i < 6)
            write_text(form.page.get(), x + 40, y + 40, 850, 10, "Anderson Trading London");
        form.zones.push_back(with_margin(frame, i < 6 ? -CLOSE : CLOSE));
    }
    const auto page = copy_of(form, DX, DY, false);
    REQUIRE(ImgAutoZonePosition(page.get()) == ZOV_OK);
    CHECK(std::abs(page->Zone(0).rect.left - form.zones[0].left - DX) <= CLOSE);
    CHECK(std::abs(page->Zone(0).rect.top - form.zones[0].top - DY) <= CLOSE);
}

TEST_CASE("zones drawn close within a few frames do not leave them for the white below, where ticks have others")
{
    constexpr int CLOSE = 4, DX = -8, DY = 6;
    Form form;
    for (int i = 0; i < 10; ++i) {
        const bool isTick = i >= 4;
        const int x = (isTick ? 110 : 355) + i % 2 * 695, y = isTick ? 433 + (i - 4) / 2 * 60 : 278 + i / 2 * 83;
        const RECT frame = {x, y, x + (isTick ? 23 : 417), y + (isTick ? 23 : 56)};
        draw_frame(form.page.get(), frame);
        write_text(form.page.get(), x + (isTick ? 330 : 15), y + (isTick ? 0 : 15), 380, 6, "Anderson");
        form.zones.push_back(with_margin(frame, isTick ? CLOSE : -CLOSE));
    }
    const auto page = copy_of(form, DX, DY, false);
    ImgAutoZonePosition(page.get());
    CHECK(std::abs(page->Zone(0).rect.left - form.zones[0].left - DX) <= CLOSE);
    CHECK(std::abs(page->Zone(0).rect.top - form.zones[0].top - DY) <= CLOSE);
}

TEST_CASE("the rows of a table that reaches the page's edge move with it")
{
    const Form form = draw_form(true);
    const auto page = copy_of(form, 0, 25, false);
    RECT wide = form.zones.back();
    wide.right = WIDTH;
    page->SetZoneRect(page->ZoneCount() - 1, &wide);
    REQUIRE(ImgAutoZonePosition(page.get()) == ZOV_OK);
    std::vector<int32_t> rows(form.rows.size());
    REQUIRE(page->GetTableInfo(page->ZoneCount() - 1)->GetHSplitters(rows.data()) == ZOV_OK);
    CHECK(rows == form.rows);
}

TEST_CASE("no zone of a form ends beside its field, wherever the sheet lies")
{
    constexpr int WHITE = 20, CUT = 19; // pixels: so far off, zones cut their frames, but no text yet
    Form form;
    for (const RECT &frame : {RECT{300, 900, 380, 980}, RECT{900, 900, 980, 980}, RECT{300, 1300, 2100, 1700}}) {
        draw_frame(form.page.get(), frame);
        form.zones.push_back(with_margin(frame, WHITE));
    }
    for (const int y : {460, 660, 2660})
        form.zones.push_back(
            with_margin(write_text(form.page.get(), 700, y, 900, 12, "Anderson Trading London"), WHITE + 10));
    for (const int dx : {-CUT, -10, 0, 10, CUT})
        for (const int dy : {-CUT, -10, 0, 10, CUT}) {
            CAPTURE(dx);
            CAPTURE(dy);
            const auto page = copy_of(form, dx, dy, false);
            const bool fits = std::abs(dx) < CUT && std::abs(dy) < CUT;
            CHECK(ImgAutoZonePosition(page.get()) == (fits ? ZOV_IMG_NOTHING_FOUND : ZOV_OK));
            const RECT &zone = page->Zone(0).rect, &before = form.zones[0];
            CHECK(std::abs(zone.left - before.left - dx) < CUT);
            CHECK(std::abs(zone.top - before.top - dy) < CUT);
        }
}

TEST_CASE("zones stay where they are when several places would do")
{
    constexpr int BOXES = 8, APART = 70;
    Form form;
    for (int i = 0; i < BOXES; ++i) {
        const RECT box = {300, 900 + i * APART, 340, 940 + i * APART};
        draw_frame(form.page.get(), box);
        if (i > 1 && i < BOXES - 2)
            form.zones.push_back(with_margin(box, 5));
    }
    const auto page = copy_of(form, 0, APART / 2, false);
    CHECK(ImgAutoZonePosition(page.get()) == ZOV_IMG_NOTHING_FOUND);
    CHECK(page->Zone(0).rect.top == form.zones[0].top);
}

TEST_CASE("the rows of a table come to lie between its lines, however much white is around the zones")
{
    constexpr int WHITE = 40, DY = 38;
    Form form = draw_form(true);
    for (RECT &zone : form.zones)
        zone = with_margin(zone, WHITE);
    for (int &row : form.rows)
        row += WHITE;
    const auto page = copy_of(form, 0, DY, false);
    REQUIRE(ImgAutoZonePosition(page.get()) == ZOV_OK);
    CHECK(std::abs(page->Zone(0).rect.top - form.zones[0].top - DY) <= 30);
}
