// The bytes that stand behind the characters of an RTF file, for programs that know no Unicode: those of the code page that
// holds most of its text.
#pragma once

#include <map>
#include <span>

#include "writers.h"

class RtfCodePage {
public:
    RtfCodePage(const Document &document, RtfFor system);

    int number() const { return page_->number; }
    int font_charset() const { return page_->fontCharset; } // -1: none of its own
    uint8_t byte(char32_t character) const;                 // '?' for one that it lacks

private:
    struct Page {
        int number;
        int fontCharset;
        const char *name;
    };
    static const Page WINDOWS[], DOS[];
    using Bytes = std::map<char32_t, uint8_t>;

    static Bytes bytes_of(const Page &page);
    void choose(const Document &document, std::span<const Page> pages);

    const Page *page_ = nullptr;
    Bytes bytes_; // its upper half
};
