// What engines read, made from text: a string is laid out as letters, and a second engine's reading is the first one with
// mistakes in it.
//
//   Reading a(u"The quick fox\njumps.");
//   Reading b = a.misread(u"quick", u"qu1ck").misread(u"The ", u"The");   // a misread letter, a lost space
//   CHECK(text_of(b.letters) == u"Thequ1ck fox\njumps.");
//
// A place keeps its boxes when it is read as something else. Where the number of letters changes, the new ones share the
// old place: "m" read as "rn" has two boxes on one. Words marks what a dictionary knows.
#pragma once

#include <algorithm>
#include <cstdio>
#include <doctest/doctest.h>
#include <fstream>
#include <initializer_list>
#include <string>
#include <vector>

#include "chk.h"
#include "chr.h"
#include "img.h"
#include "qvkit/vote.h"
#include "spell.h"

namespace doctest {
template <>
struct StringMaker<std::u16string> {
    static String convert(const std::u16string &text)
    {
        std::string bytes;
        for (char16_t c : text)
            if (c < 0x80)
                bytes += c == u'\n' ? '/' : char(c);
            else if (c < 0x800)
                (bytes += char(0xC0 | c >> 6)) += char(0x80 | (c & 0x3F));
            else
                ((bytes += char(0xE0 | c >> 12)) += char(0x80 | (c >> 6 & 0x3F))) += char(0x80 | (c & 0x3F));
        return bytes.c_str();
    }
};
} // namespace doctest

using Letters = std::vector<LETTER>;

// Spaces between words, "\n" at line ends.
inline std::u16string text_of(const Letters &letters)
{
    std::u16string text;
    bool startsLine = true;
    for (const LETTER &letter : letters) {
        if (letter.spaces && !startsLine)
            text += u' ';
        text += I2U(letter.code);
        startsLine = letter.ends & LETTER_END_LINE;
        if (startsLine)
            text += u'\n';
    }
    if (!text.empty() && text.back() == u'\n')
        text.pop_back();
    return text;
}

inline std::u16string text_of(const CVoteRes &result)
{
    Letters letters(result.GetLength());
    result.write2Letters(letters.data(), result.GetLength());
    return text_of(letters);
}

class Reading {
public:
    enum { WIDTH = 20, GAP = 4, SPACE = 18, HEIGHT = 30, SMALL = 20, PITCH = 60, LEFT = 100, TOP = 100, SIZE = 10 };

    explicit Reading(const std::u16string &text, uint16_t top = TOP, uint16_t left = LEFT)
    {
        LETTER letter = blank();
        uint16_t x = left, baseline = uint16_t(top + HEIGHT);
        for (char16_t character : text) {
            if (character == u'\n' || character == u' ') {
                if (character == u'\n') {
                    end_line();
                    x = left;
                    baseline = uint16_t(baseline + PITCH);
                } else {
                    x += SPACE;
                    ++letter.spaces;
                }
                continue;
            }
            letter.code = U2I(character);
            letter.left = x;
            letter.width = WIDTH;
            letter.height = small(character) ? SMALL : HEIGHT;
            letter.top = uint16_t(baseline - letter.height);
            letter.baseline = int16_t(letter.height);
            letters.push_back(letter);
            x = uint16_t(x + WIDTH + GAP);
            letter = blank();
        }
        end_line();
    }

    // The same page with another text in one place; only the first such place changes. Letters that both texts begin or
    // end with stay where they are.
    Reading misread(std::u16string what, std::u16string as) const
    {
        std::u16string text = text_of(letters);
        size_t at = text.find(what);
        REQUIRE(at != text.npos);
        for (; !what.empty() && !as.empty() && what[0] == as[0]; ++at)
            what.erase(0, 1), as.erase(0, 1);
        while (!what.empty() && !as.empty() && what.back() == as.back())
            what.pop_back(), as.pop_back();
        const size_t first = count(text.substr(0, at)), old = count(what);
        Reading result = *this;
        Letters replacement = Reading(as).letters;
        auto from = result.letters.begin() + ptrdiff_t(first), to = from + ptrdiff_t(old);
        if (old)
            place(replacement, Letters(from, to));
        else if (first)
            place(replacement, {behind(from[-1])});
        result.letters.insert(result.letters.erase(from, to), replacement.begin(), replacement.end());
        text.replace(at, what.size(), as);
        result.set_breaks(text);
        return result;
    }

    // The same text in other places, as an engine with looser boxes would give them.
    Reading moved(int x, int y) const
    {
        Reading result = *this;
        for (LETTER &letter : result.letters) {
            letter.left = uint16_t(letter.left + x);
            letter.top = uint16_t(letter.top + y);
        }
        return result;
    }

    // A run of letters read earlier or later.
    Reading reordered(const std::u16string &what, size_t to) const
    {
        size_t at = text_of(letters).find(what);
        REQUIRE(at != std::u16string::npos);
        auto first = letters.begin() + ptrdiff_t(count(text_of(letters).substr(0, at)));
        auto end = first + ptrdiff_t(count(what));
        Reading result = *this;
        result.letters.assign(letters.begin(), first);
        result.letters.insert(result.letters.end(), end, letters.end());
        result.letters.insert(result.letters.begin() + ptrdiff_t(to), first, end);
        return result;
    }

    CVoteRes result() const
    {
        CVoteRes made;
        made.readLetters(letters.data(), uint32_t(letters.size()));
        return made;
    }

    Letters letters;

private:
    static LETTER blank()
    {
        LETTER letter = {};
        letter.size = SIZE;
        letter.language = letter.language2 = -1;
        letter.origin = 1u << LETTER_ORIGIN_LANG_SHIFT; // English
        return letter;
    }
    static bool small(char16_t character)
    {
        return std::u16string_view(u"acemnorsuvwxz.,").find(character) != std::u16string_view::npos;
    }
    static size_t count(const std::u16string &text)
    {
        return size_t(std::count_if(text.begin(), text.end(), [](char16_t c) { return c != u' ' && c != u'\n'; }));
    }

    static LETTER behind(LETTER letter)
    {
        letter.left = uint16_t(letter.left + letter.width);
        letter.width = GAP;
        return letter;
    }

    void end_line()
    {
        if (!letters.empty())
            letters.back().ends |= LETTER_END_LINE;
    }

    static void place(Letters &letters, const Letters &old)
    {
        if (old.empty())
            return;
        int left = old.front().left, width = old.back().left + old.back().width - left;
        int top = old.front().top, bottom = top + old.front().height;
        for (const LETTER &letter : old) {
            top = std::min<int>(top, letter.top);
            bottom = std::max(bottom, letter.top + letter.height);
        }
        for (size_t i = 0; i < letters.size(); ++i) {
            LETTER &letter = letters[i];
            if (letters.size() == old.size()) {
                letter.left = old[i].left, letter.top = old[i].top, letter.width = old[i].width;
                letter.height = old[i].height, letter.baseline = old[i].baseline;
                continue;
            }
            int from = left + width * int(i) / int(letters.size()),
                to = left + width * int(i + 1) / int(letters.size());
            letter.left = uint16_t(from), letter.width = uint16_t(to - from);
            letter.top = uint16_t(top), letter.height = uint16_t(bottom - top);
            letter.baseline = int16_t(bottom - top);
        }
    }

    void set_breaks(const std::u16string &text)
    {
        size_t i = 0;
        uint8_t spaces = 0;
        for (char16_t character : text)
            if (character == u' ')
                ++spaces;
            else if (character == u'\n')
                letters[i - 1].ends |= LETTER_END_LINE;
            else {
                letters[i].spaces = spaces;
                letters[i].ends &= uint8_t(~LETTER_END_LINE);
                spaces = 0;
                ++i;
            }
        end_line();
    }
};

// A page at 300 dpi with one text zone over most of it.
class Page {
public:
    Page()
    {
        image_.Create({2500, 3500}, {300, 300}, 1);
        tagZONE zone = {};
        zone.rect = {0, 0, 2000, 3000};
        zone.type = '1';
        image_.InsertZone(0, &zone);
    }
    HIMG handle() { return image_.Handle(); }
    CImage &image() { return image_; }

private:
    CImage image_;
};

// A check handle with a dictionary of just these words.
class Words {
public:
    explicit Words(std::initializer_list<const char *> words)
    {
        REQUIRE(SpellInit() == ZOV_OK);
        std::ofstream(FILE + ".aff") << "SET UTF-8\n";
        std::ofstream list(FILE + ".dic");
        list << words.size() << '\n';
        for (const char *word : words)
            list << word << '\n';
        list.close();
        REQUIRE(ChkLoadLangExtDict((FILE + ".dic").c_str(), &dictionary_) == ZOV_OK);
        REQUIRE(ChkAttachDicts(&dictionary_, 1, &check_) == ZOV_OK);
    }
    ~Words()
    {
        ChkFreeCheckHandle(check_);
        ChkReleaseDict(dictionary_);
        SpellQuit();
        std::remove((FILE + ".aff").c_str());
        std::remove((FILE + ".dic").c_str());
    }
    Words(const Words &) = delete;
    Words &operator=(const Words &) = delete;
    operator HCHK() const { return check_; }

private:
    const std::string FILE = "/tmp/vote_words_" + std::to_string(reinterpret_cast<uintptr_t>(this));
    HDICT dictionary_ = nullptr;
    HCHK check_ = nullptr;
};
