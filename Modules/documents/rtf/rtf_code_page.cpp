#include "rtf_code_page.h"

#include <iconv.h>
#include <utility>

#include "utf8.h"

namespace {

template <class Use>
void each_run(const Document &document, const Use &use)
{
    const auto paragraph = [&use](const TextParagraph &p) {
        for (const TextRun &run : p.runs)
            use(run);
    };
    for (const TextPage &page : document.pages) {
        for (const TextBlock &block : page.blocks) {
            for (const TextParagraph &p : block.paragraphs)
                paragraph(p);
            for (const TableRow &row : block.rows) {
                for (const auto &cell : row.cells) {
                    for (const TextParagraph &p : cell)
                        paragraph(p);
                }
            }
        }
    }
}

} // namespace

const RtfCodePage::Page RtfCodePage::WINDOWS[] = {{1252, 0, "CP1252", "en_US"},   {1250, 238, "CP1250", "pl_PL"},
                                                  {1251, 204, "CP1251", "ru_RU"}, {1253, 161, "CP1253", "el_GR"},
                                                  {1254, 162, "CP1254", "tr_TR"}, {1257, 186, "CP1257", "lt_LT"}};
const RtfCodePage::Page RtfCodePage::DOS[] = {
    {437, -1, "CP437"}, {850, -1, "CP850"}, {852, -1, "CP852"}, {866, -1, "CP866"}};

// The upper half of a code page.
RtfCodePage::Bytes RtfCodePage::bytes_of(const Page &page)
{
    Bytes bytes;
    const iconv_t converter = iconv_open("UTF-32LE", page.name);
    if (converter == iconv_t(-1))
        return bytes;
    for (int byte = 0x80; byte < 0x100; ++byte) {
        char from = char(byte), to[4];
        char *input = &from, *output = to;
        size_t left = 1, room = sizeof(to);
        if (iconv(converter, &input, &left, &output, &room) != size_t(-1) && room == 0)
            bytes[char32_t(uint8_t(to[0]) | uint8_t(to[1]) << 8 | uint8_t(to[2]) << 16)] = uint8_t(byte);
    }
    iconv_close(converter);
    return bytes;
}

void RtfCodePage::choose(const Document &document, std::span<const Page> pages)
{
    std::map<char32_t, size_t> counts;
    each_run(document, [&counts](const TextRun &run) {
        for (std::string_view text = run.text; !text.empty();) {
            if (const char32_t character = take_character(text); character >= 0x80)
                ++counts[character];
        }
    });
    size_t most = 0, all = 1;
    for (const auto &[character, count] : counts)
        all += count;
    for (const Page &page : pages) {
        if (most == all)
            break; // loading one takes nearly a millisecond
        Bytes bytes = bytes_of(page);
        size_t held = 1; // the first one serves a text that needs none
        for (const auto &[character, count] : counts)
            held += bytes.count(character) ? count : 0;
        if (held > most) {
            most = held;
            bytes_ = std::move(bytes);
            page_ = &page;
        }
    }
    lost_ = int(all - most);
}

RtfCodePage::RtfCodePage(const Document &document, RtfFor system) : page_(system == RtfFor::WINDOWS ? WINDOWS : DOS)
{
    if (system == RtfFor::WINDOWS)
        choose(document, WINDOWS);
    else
        choose(document, DOS);
}

uint8_t RtfCodePage::byte(char32_t character) const
{
    const auto found = bytes_.find(character);
    return found == bytes_.end() ? uint8_t('?') : found->second;
}
