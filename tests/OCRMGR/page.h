// A started library, and pages set by the test in it.
#pragma once

#include <algorithm>
#include <doctest/doctest.h>
#include <string>
#include <string_view>
#include <vector>

#include "img.h"
#include "typeset.h"
#include "utf8.h"
#include "zovapi.h"

inline const std::string DEJAVU = "/usr/share/fonts/truetype/dejavu/", URW = "/usr/share/fonts/opentype/urw-base35/";

// Started once for all tests of the program. 195: the other engines are missing.
inline void start_library()
{
    static const ZOVERR code = ZovInit(0);
    REQUIRE((code == ZOV_OK || code == ZOV_INIT_WARNING));
}

class Page {
public:
    explicit Page(const Sheet &sheet, bool grey = false)
    {
        start_library();
        std::vector<uint8_t> bits = grey ? sheet.greys() : sheet.bits();
        IMG_INFO info{sheet.width(),
                      sheet.height(),
                      sheet.resolution(),
                      sheet.resolution(),
                      int32_t(bits.size()) / sheet.height(),
                      uint16_t(grey ? 8 : 1)};
        REQUIRE(ZovCreateImg(info.width, info.height, info.xres, info.yres, info.bitsPerPixel, &image_) == ZOV_OK);
        SIZE size{info.width, info.height};
        REQUIRE(ZovPutImgArea(&info, bits.data(), image_, 0, 0, &size) == ZOV_OK);
    }
    explicit Page(const char *file)
    {
        start_library();
        ZovSetImgSource(IMG_SOURCE_FILE);
        REQUIRE(ZovLoadImgFilePage(file, 0, &image_) == ZOV_OK);
    }
    ~Page() { ZovFreeImg(image_); }
    Page(const Page &) = delete;
    Page &operator=(const Page &) = delete;

    operator HIMG() const { return image_; }

    void add_zone(RECT rect, int32_t filter = 0, char type = '1')
    {
        ZONE zone{};
        zone.rect = rect;
        zone.filter = filter;
        zone.type = type;
        int32_t count = 0;
        ZovGetZoneCount(image_, &count);
        REQUIRE(ZovInsertZone(image_, &zone, count) == ZOV_OK);
    }
    void add_whole_page()
    {
        IMG_INFO info{};
        ZovGetImgInfo(image_, &info);
        add_zone({0, 0, info.width, info.height});
    }

    std::vector<LETTER> letters() const
    {
        LETTER *block = nullptr;
        int32_t count = 0;
        REQUIRE(ZovGetLetters(image_, &block, &count) == ZOV_OK);
        std::vector<LETTER> copy(block, block + count);
        ZovFreeLetters(image_, block);
        return copy;
    }

    // Words with one blank between them; for pages in plain ASCII.
    std::string text() const
    {
        std::string result;
        bool first = true;
        for (const LETTER &letter : letters()) {
            if (!first && letter.spaces)
                result += ' ';
            result += letter.code < 128 ? char(letter.code) : '?';
            first = letter.ends & LETTER_END_LINE;
            if (first)
                result += ' ';
        }
        while (!result.empty() && result.back() == ' ')
            result.pop_back();
        return result;
    }

private:
    HIMG image_ = nullptr;
};

// One whose text is read. A sheet is one zone; a file is prepared, and divided as the library sees it.
class ReadPage : public Page {
public:
    explicit ReadPage(const Sheet &sheet, bool grey = false) : Page(sheet, grey)
    {
        add_whole_page();
        REQUIRE(ZovRecognize(*this, ".") == ZOV_OK);
    }
    explicit ReadPage(const char *file, int language = LANG_ENGLISH) : Page(file)
    {
        LANG_ENA languages{}, english = {1};
        languages[language] = 1;
        ZovSetLanguages(languages);
        REQUIRE(ZovPreprocessImg(*this) == ZOV_OK);
        REQUIRE(ZovLocateZones(*this, nullptr) == ZOV_OK);
        REQUIRE(ZovRecognize(*this, ".") == ZOV_OK);
        ZovSetLanguages(english);
    }
};

// To compare with Page::text().
inline std::string ascii(std::u32string_view text) { return {text.begin(), text.end()}; }

// Without spaces, which are no letters.
inline std::string letters_set(const Sheet &sheet)
{
    std::string text;
    for (const SetLetter &letter : sheet.letters)
        append_utf8(text, letter.unicode);
    return text;
}

inline std::string letters_read(const Page &page)
{
    std::string text;
    for (const LETTER &letter : page.letters())
        append_utf8(text, letter.code);
    return text;
}

struct Match {
    const SetLetter *set;
    const LETTER *read;
};

// Each set letter with the read one that covers most of it.
inline std::vector<Match> match(const Sheet &sheet, const std::vector<LETTER> &letters)
{
    std::vector<Match> matches;
    for (const SetLetter &set : sheet.letters) {
        const LETTER *best = nullptr;
        int most = 0;
        for (const LETTER &read : letters) {
            const int width = std::min(set.right, read.left + read.width) - std::max<int>(set.left, read.left);
            const int height = std::min(set.bottom, read.top + read.height) - std::max<int>(set.top, read.top);
            if (width > 0 && height > 0 && width * height > most) {
                most = width * height;
                best = &read;
            }
        }
        matches.push_back({&set, best});
    }
    return matches;
}
