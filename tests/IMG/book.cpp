// Where a spread is cut in two.
#include <doctest/doctest.h>
#include <memory>

#include "img.h"
#include "imgapi.h"

TEST_CASE("a spread is cut in its dark fold or white gutter; a thin line there, as copies have it, changes nothing")
{
    struct Fold {
        RECT dark;
        int cut;
    };
    const int top = 200, bottom = 1800;
    for (const auto &[dark, cut] : {Fold{{}, 1500}, Fold{{1440, 0, 1443, 2000}, 1500},
                                    Fold{{1440, 0, 1450, 2000}, 1500}, Fold{{1440, 0, 1480, 2000}, 1460}}) {
        CAPTURE(dark.right);
        CImage spread;
        REQUIRE(spread.Create({3000, 2000}, {300, 300}, 1));
        const RECT pages[] = {{200, top, 1300, bottom}, {1700, top, 2800, bottom}};
        for (const RECT &page : pages) {
            ZONE zone{};
            zone.rect = page;
            spread.InsertZone(spread.ZoneCount(), &zone);
            REQUIRE(spread.SetRect(&page));
        }
        if (dark.right)
            REQUIRE(spread.SetRect(&dark));
        ImgClearContext *zones = nullptr;
        REQUIRE(ImgClear_TextZone_Init(spread.Handle(), 0, &zones) == ZOV_OK);
        const std::unique_ptr<ImgClearContext, ZOVERR (*)(ImgClearContext *)> closing(zones, ImgClear_TextZone_Quit);
        const BitmapLock lock(&spread);
        const BOOKSPLIT split = CutPages(&spread, zones);
        CHECK(split.x == cut);
        CHECK(split.side == BOOK_BOTH_PAGES);
    }
}
