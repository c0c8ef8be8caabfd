// The bytes that stand behind the characters of an RTF file, or in the cells of an old spreadsheet, for programs that know no
// Unicode: those of the code page that holds most of the text.
#pragma once

#include <map>
#include <span>

#include "writers.h"

class RtfCodePage {
public:
    RtfCodePage(const Document &document, RtfFor system);

    int number() const { return page_->number; }
    int font_charset() const { return page_->fontCharset; } // -1: none of its own
    const char *name() const { return page_->name; }
    const char *language() const { return page_->language; }
    uint8_t byte(char32_t character) const; // '?' for one that it lacks
    int lost() const { return lost_; }      // letters of the text that it lacks

private:
    struct Page {
        int number;
        int fontCharset;
        const char *name;
        const char *language = ""; // one that it is for, as systems name them
    };
    static const Page WINDOWS[], DOS[];
    using Bytes = std::map<char32_t, uint8_t>;

    static Bytes bytes_of(const Page &page);
    void choose(const Document &document, std::span<const Page> pages);

    const Page *page_ = nullptr;
    Bytes bytes_; // its upper half
    int lost_ = 0;
};
