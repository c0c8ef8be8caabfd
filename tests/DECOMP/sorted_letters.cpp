// After recognition letters find their zones, tables read row by row, and zones of noise go.
#include <doctest/doctest.h>
#include <filesystem>

#include "DECOMP/typed_page.h"
#include "decomp.h"
#include "ocr.h"
#include "qvkit/params.h"

TEST_CASE("letters go to the zones that they lie in")
{
    struct Case {
        const char *what, *text;
        void (*fill)(TypedPage &);
    };
    for (const Case &k : {
             Case{"in order already", "ab|cd/",
                  [](TypedPage &p) { p.type(110, 110, "ab", 0), p.type(110, 510, "cd", 1); }},
             Case{"numbers mixed up", "ab|cd/",
                  [](TypedPage &p) { p.type(110, 110, "ab", 1), p.type(110, 510, "cd", 0); }},
             Case{"no such zone", "ab|cd/",
                  [](TypedPage &p) { p.type(110, 510, "cd", 0xFFFF), p.type(110, 110, "ab", 7); }},
             Case{"outside all zones: as it was", "x|ab/",
                  [](TypedPage &p) { p.type(110, 510, "ab", 1), p.type(2000, 3000, "x", 0); }},
             Case{
                 "where zones overlap, the text behind decides", "ab/cd|ef/",
                 [](TypedPage &p) { p.type(110, 455, "ab", 1), p.type(154, 455, "cd", 0), p.type(110, 600, "ef", 1); }},
         }) {
        CAPTURE(k.what);
        TypedPage page;
        page.add_zone({100, 100, 1000, 490});
        page.add_zone({100, 440, 1000, 900});
        k.fill(page);
        SortLettersByZones(page.Handle());
        CHECK(page.text() == k.text);
    }
}

namespace {

// Two columns of two rows, as they are read column by column; the first cell has two lines, none beside its second.
void fill_table(TypedPage &page)
{
    page.add_zone({100, 100, 1000, 500}, 't');
    const SIZE size{900, 400}, resolution{300, 300};
    page.Attach(0, ImgNewTable(&size, &resolution, 1));
    page.type(110, 110, "ab c");
    page.type(110, 160, "de");
    page.type(110, 260, "fg");
    page.type(610, 112, "1 2");
    page.type(610, 258, "3");
}

} // namespace

TEST_CASE("tables read row by row")
{
    TypedPage page;
    fill_table(page);
    int32_t companions[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9}, count = 0;
    CHECK(SortLettersByCells(page.Handle(), companions) == 1);
    CHECK(page.text() == "ab c 1 2/de/fg 3/");
    CHECK(companions[3] == 7);
    CHECK(companions[9] == 9);
    const LETTER *letters = page.GetText(&count);
    CHECK((letters[9].ends & LETTER_END_CELL) != 0);

    SUBCASE("no line is made of letters a size apart")
    {
        page.type(300, 280, "low");
        SortLettersByCells(page.Handle(), nullptr);
        CHECK(page.text() == "ab c 1 2/de/fg 3/low/");
    }
    SUBCASE("letters that do not know their size are as large as their boxes")
    {
        for (const uint8_t unknown : {0, 255}) {
            LETTER *all = page.GetText(&count);
            for (int i = 0; i < count; ++i)
                all[i].size = unknown;
            SortLettersByCells(page.Handle(), nullptr);
            CHECK(page.text() == "ab c 1 2/de/fg 3/");
        }
    }
}

TEST_CASE("the letters before and behind the sort can be kept in files")
{
    const auto folder = std::filesystem::temp_directory_path() / "sorted_letters";
    std::filesystem::create_directory(folder);
    const auto quoted = [&](const char *name) { return '"' + (folder / name).string() + '"'; };
    set_value("save_lcs_nonsort", quoted("before").c_str(), 0);
    set_value("save_lcs_sort", quoted("behind").c_str(), 0);
    TypedPage page, empty, kept;
    SortLettersByCells(empty.Handle(), nullptr);
    CHECK(std::filesystem::is_empty(folder));
    fill_table(page);
    SortLettersByCells(page.Handle(), nullptr);
    CHECK(OcrReadLcs(kept.Handle(), (folder / "before").c_str()) == ZOV_OK);
    CHECK(kept.text() == "ab c/de/fg/1 2/3/");
    CHECK(OcrReadLcs(kept.Handle(), (folder / "behind").c_str()) == ZOV_OK);
    CHECK(kept.text() == page.text());
    set_value("save_lcs_nonsort", "", 0);
    set_value("save_lcs_sort", "", 0);
    std::filesystem::remove_all(folder);
}

TEST_CASE("zones of noise go or become pictures")
{
    struct Case {
        const char *what;
        void (*fill)(TypedPage &);
        const char *types; // of the zones that are left, with their numbers
    };
    static const auto add = [](TypedPage &page, const RECT &box, uint16_t code, uint8_t doubt) {
        LETTER l{};
        l.left = uint16_t(box.left), l.top = uint16_t(box.top);
        l.width = uint16_t(box.right - box.left), l.height = uint16_t(box.bottom - box.top);
        l.code = code, l.doubt = doubt, l.zone = uint16_t(page.ZoneCount() - 1);
        page.add(l);
    };
    for (const Case &k : {
             Case{"a rule read as letters",
                  [](TypedPage &p) {
                      p.add_zone({1500, 100, 1504, 1300});
                      for (int y = 100; y < 1300; y += 100)
                          add(p, {1500, y, 1501, y + 99}, 0x2049, 0);
                  },
                  "10"},
             Case{"two specks on an empty page",
                  [](TypedPage &p) {
                      p.add_zone({1500, 1500, 1560, 1540});
                      add(p, {1500, 1500, 1504, 1504}, 0x202E, 0), add(p, {1550, 1535, 1554, 1539}, 0x202C, 0);
                  },
                  "10"},
             Case{"an area of rejects",
                  [](TypedPage &p) {
                      p.add_zone({1500, 1500, 2100, 2100});
                      for (int i = 0; i < 20; ++i)
                          add(p, {1500 + i * 20, 1500 + i * 20, 1530 + i * 20, 1540 + i * 20}, CHR_REJECTED, 255);
                  },
                  "10g1"},
             Case{"the same, where the first zone is kept",
                  [](TypedPage &p) {
                      p.SetZoneZflags(p.add_zone({1500, 1500, 2100, 2100}), 2);
                      for (int i = 0; i < 20; ++i)
                          add(p, {1500, 1500, 1530, 1540}, CHR_REJECTED, 255);
                  },
                  "1011"},
             Case{"a page number",
                  [](TypedPage &p) {
                      p.type(1200, 3300, "17", p.add_zone({1200, 3300, 1242, 3330}));
                  },
                  "1011"},
         }) {
        CAPTURE(k.what);
        TypedPage page;
        page.add_zone({100, 100, 1000, 200});
        page.type(110, 110, "a line of words");
        page.SetZoneSeq(0, 5);
        k.fill(page);
        page.type(110, 3400, "the last words", page.add_zone({100, 3390, 1000, 3440}));
        CHECK(ConsolidatePage(page.Handle(), 0x40000) == ZOV_OK);
        std::string types;
        for (int i = 0; i + 1 < page.ZoneCount(); ++i)
            types += page.Zone(i).type + std::to_string(page.Zone(i).seq);
        CHECK(types == k.types);
        int32_t count = 0;
        const LETTER *letters = page.GetText(&count);
        CHECK(letters[count - 1].zone == page.ZoneCount() - 1);
        CHECK(page.text().substr(0, 15) == "a line of words");
    }
}
