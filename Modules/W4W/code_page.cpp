#include "code_page.h"

#include "chr.h"
#include "utf8.h"

namespace {

constexpr uint16_t LETTER_A = 0x2041;

std::string exported(uint16_t code)
{
    uint8_t bytes[128];
    uint32_t count = 0;
    ChrConv2Export(code, sizeof(bytes), bytes, &count); // of a character that the set lacks it gives a similar one
    return {reinterpret_cast<const char *>(bytes), count};
}

} // namespace

CodePage::CodePage()
{
    for (size_t byte = 0; byte < characters_.size(); ++byte) {
        const uint8_t text[] = {uint8_t(byte), 0};
        Character &character = characters_[byte];
        if (ChrConvFromExport(text, &character.code) == ZOV_OK)
            ChrConv2Unicode(character.code, &character.unicode);
    }
}

std::string to_code_page(std::string_view utf8)
{
    const bool ebcdic = exported(LETTER_A) == "\xC1";
    std::string text;
    while (!utf8.empty()) {
        const char32_t character = take_character(utf8);
        uint16_t code = 0;
        if (character == '\n')
            text += ebcdic ? "\x25" : "\r\n";
        else if (character == '\t')
            text += ebcdic ? '\x05' : '\t';
        else if (character < ' ')
            text += char(character); // the others have one place in all sets
        else if (ChrConvFromUnicode(char16_t(character), &code) == ZOV_OK)
            text += exported(code);
        else
            text += exported(CHR_REJECTED);
    }
    return text;
}
