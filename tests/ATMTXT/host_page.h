// A page as a host has it: an image with zones, a table and recognised letters, all made by hand.
//
// Two columns whose lines arrive side by side, the first with a drop capital and a word divided at a line end, the
// second going on with the sentence; a table of two rows; a picture.
#pragma once

#include <cstring>
#include <doctest/doctest.h>

#include "img.h"
#include "imgapi.h"
#include "typesetter.h"
#include "zonetable.h"
#include "zovcore.h"

struct HostPage {
    enum { LeftColumn, RightColumn, Table, Picture };

    HIMG image = nullptr;
    std::vector<LETTER> typed; // as they were delivered

    // With `shift` all of the page lies further to the right.
    explicit HostPage(int shift = 0)
    {
        REQUIRE(ImgNew(2400, 3300, 300, 300, 1, &image) == ZOV_OK);
        CImage *page = CImage::CheckHandle(image);
        const RECT zones[] = {
            {100, 290, 590, 540}, {800, 290, 1290, 540}, {100, 980, 900, 1160}, {1000, 980, 1700, 1500}};
        for (int i = 0; i < 4; ++i) {
            ZONE zone{};
            zone.rect = {zones[i].left + shift, zones[i].top, zones[i].right + shift, zones[i].bottom};
            zone.type = "11tg"[i];
            REQUIRE(page->InsertZone(i, &zone) >= 0);
        }
        for (const RECT &cell :
             {RECT{100, 980, 500, 1070}, {500, 980, 900, 1070}, {100, 1070, 500, 1160}, {500, 1070, 900, 1160}}) {
            CELL_INFO info{};
            info.rect = {cell.left + shift, cell.top, cell.right + shift, cell.bottom};
            info.reference = -1;
            REQUIRE(TableInsertCell(image, Table, &info) == ZOV_OK);
        }
        set_text(shift);
        attach();
    }
    ~HostPage() { ImgFree(image); }
    HostPage(const HostPage &) = delete;
    HostPage &operator=(const HostPage &) = delete;

    std::vector<LETTER> letters() const
    {
        LETTER *first = nullptr;
        int32_t count = 0;
        REQUIRE(ImgGetText(image, &first, &count) == ZOV_OK);
        return std::vector<LETTER>(first, first + count);
    }

private:
    void set_text(int shift)
    {
        Typesetter text;
        const int left = 100 + shift, right = 800 + shift, besideInitial = left + 140;
        text.line(LeftColumn, left, 300, "O", 40);
        LETTER &initial = text.letters.back();
        initial.ends = 0;
        initial.width = 120;
        initial.height = 130;
        initial.baseline = 130;
        text.line(LeftColumn, besideInitial, 300, "nce upon a time a");
        text.line(RightColumn, right, 300, "nobody hears.");
        text.line(LeftColumn, besideInitial, 350, "king had two boys");
        text.line(RightColumn, right + 40, 350, "The king was sad, and", 10, LETTER_STYLE_ITALIC);
        text.line(LeftColumn, besideInitial, 400, "and they went to-");
        text.line(RightColumn, right, 400, "told it everybody.", 12, LETTER_STYLE_UNDERLINED);
        text.line(LeftColumn, left, 450, "gether into woods where");
        text.line(Table, left + 20, 1000, "Name", 10, LETTER_STYLE_BOLD);
        text.letters.back().ends = 0; // engines read a table across its cells
        text.line(Table, left + 520, 1000, "1.50");
        text.line(Table, left + 500, 1100, "12.25");
        uint8_t number = 0;
        for (LETTER &letter : text.letters) { // something in every field that is only carried along
            letter.engine = ++number;
            letter.alt1 = uint16_t(0x2100 + number);
            letter.alt2 = uint16_t(0x2200 + number);
            letter.origin = 0x07123400u + number;
            letter.doubt = number & 0x7F;
            letter.language = 8;
            letter.language2 = int16_t(number);
        }
        typed = text.letters;
    }

    void attach()
    {
        const size_t bytes = typed.size() * sizeof(LETTER);
        auto *letters = static_cast<LETTER *>(ZovMemAlloc(ZOV_MEM_PLAIN, bytes));
        REQUIRE(letters);
        std::memcpy(letters, typed.data(), bytes);
        REQUIRE(ImgAttachText(image, letters, int32_t(typed.size())) == ZOV_OK);
    }
};
