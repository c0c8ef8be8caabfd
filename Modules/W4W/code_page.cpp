/*
 * Converts between bytes of the export code set, the library's internal codes and Unicode. The
 * constructor builds a table from byte to character; writing goes the other way, from UTF-8
 * through the internal code to bytes, gathers the whole text and counts what the set lacks on the
 * way.
 */
#include "code_page.h"

#include "chr.h"
#include "utf8.h"
#include "writers.h"

namespace {

constexpr uint16_t LETTER_A = 0x2041;

// Of a character that the set lacks it gives a similar one.
std::string exported(uint16_t code, int &lost)
{
    uint8_t bytes[128];
    uint32_t count = 0;
    // A failed conversion counts as one lost character, yet the bytes it gave are still used.
    lost += ChrConv2Export(code, sizeof(bytes), bytes, &count) != ZOV_OK;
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

ZOVERR write_in_code_page(const char *file, std::string_view utf8)
{
    int lost = 0;
    // The capital A is C1 in EBCDIC and 41 in ASCII, which tells the two families apart and
    // decides line ends and tabs.
    const bool ebcdic = exported(LETTER_A, lost) == "\xC1";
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
            text += exported(code, lost);
        else
            text += exported(CHR_REJECTED, lost);
    }
    const ZOVERR written = write_file(file, text);
    char set[64] = "";
    ChrGetInfo(sizeof set, set, 0, nullptr, nullptr);
    if (written == ZOV_OK)
        report_lost_letters(lost, set);
    return written;
}
