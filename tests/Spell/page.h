// An image whose letters come from a text, as recognition would deliver them.
#pragma once

#include <string>

#include "chr.h"
#include "img.h"

class Page {
public:
    // Lines end with "\n"; a hyphen there divides a word. Every letter awaits its check.
    explicit Page(const std::u16string &text, const tagZONE &zone = {})
    {
        image_.InsertZone(0, &zone);
        int32_t count = 0;
        LETTER letter = {};
        for (size_t i = 0; i < text.size(); ++i) {
            if (text[i] == u' ')
                ++letter.spaces;
            if (text[i] == u' ' || text[i] == u'\n')
                continue;
            letter.code = U2I(text[i]);
            letter.doubt = LETTER_DOUBT_WORD;
            letter.language = -1;
            letter.ends = i + 1 == text.size() || text[i + 1] == u'\n' ? LETTER_END_LINE : 0;
            image_.InsertLetter(count++, &letter);
            letter = {};
        }
    }

    HIMG handle() const { return image_.Handle(); }
    CImage &image() { return image_; }
    LETTER *letters() const
    {
        int32_t count;
        return image_.GetText(&count);
    }

    // The letters that are still marked, without punctuation, a space between words.
    std::u16string suspects() const
    {
        int32_t count;
        LETTER *letters = image_.GetText(&count);
        std::u16string words;
        for (int32_t i = 0; i < count; ++i) {
            bool marked = letters[i].doubt & LETTER_DOUBT_WORD;
            char16_t letter = I2U(letters[i].code);
            if (marked && letter != 0xAD && std::u16string_view(u".,;:").find(letter) == std::u16string_view::npos)
                words += letter;
            if ((!marked || letters[i].ends & LETTER_END_WORD) && !words.empty() && words.back() != u' ')
                words += u' ';
        }
        return words;
    }

private:
    CImage image_;
};
