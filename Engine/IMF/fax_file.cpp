/*
 * Recognises and reads files of a single fax page behind a 296-byte header. read_header() turns
 * the text fields into the page's size, resolution and coding, then sets input_ to the data behind
 * them and gives the decoder a pointer to it. read_line() draws on that decoder, so it needs a
 * header read before.
 */
#include "IMF/fax_file.h"

#include <algorithm>

#include "zovtypes.h"

namespace {

constexpr size_t HEAD_SIZE = 296, FIELD_SIZE = 8, FIRST_FIELD = 114;
constexpr int32_t REST_OF_HEAD = 288; // what the first field says
enum Field { Width, Height, Pages, Resolution, Coding, LastChecked = 7, BitOrder };

// Blanks may stand before the digits; anything else ends them.
int32_t number_in(const uint8_t *text)
{
    // At most eight digits are read, so the value cannot overflow; a field without digits gives 0.
    int32_t value = 0;
    size_t i = 0;
    while (i < FIELD_SIZE && text[i] == ' ')
        ++i;
    for (; i < FIELD_SIZE && text[i] >= '0' && text[i] <= '9'; ++i)
        value = value * 10 + (text[i] - '0');
    return value;
}

const uint8_t *field(const uint8_t *head, int number) { return head + FIRST_FIELD + size_t(number) * FIELD_SIZE; }

} // namespace

bool is_fax_file(const uint8_t *head, size_t size)
{
    const auto digitOrEnd = [](uint8_t c) { return c == 0 || (c >= '0' && c <= '9'); };
    // The size is tested first because the last test reads up to byte 177. Blanks, which
    // number_in() skips, are refused in these eight fields.
    return size >= HEAD_SIZE && number_in(head) == REST_OF_HEAD &&
           std::all_of(field(head, Width), field(head, LastChecked + 1), digitOrEnd);
}

FaxFileReader::FaxFileReader(ByteFile file) : ImageReader(std::move(file), FT_FAX), input_(file_) {}

void FaxFileReader::read_header(int32_t, Page &page)
{
    uint8_t head[HEAD_SIZE];
    file_.seek(0);
    file_.read(head, HEAD_SIZE);
    if (number_in(head) != REST_OF_HEAD || number_in(field(head, Pages)) != 1)
        throw ZOV_IMF_FORMAT;
    page.width = number_in(field(head, Width));
    page.height = number_in(field(head, Height));
    page.xres = page.yres = number_in(field(head, Resolution));
    if (!page.width || !page.height || !page.xres)
        throw ZOV_IMF_FORMAT;
    // Codings as TIFF numbers them, and the formats that stand for pages of such files.
    struct {
        int32_t compression, format;
    } const codings[] = {{0, 126}, {3, 128}, {4, 127}};
    // This is an index into the list, not a compression number: 1 selects compression 3 and format
    // 128.
    const int32_t coding = number_in(field(head, Coding));
    if (coding >= int32_t(std::size(codings)))
        throw ZOV_IMF_UNSUPPORTED;
    page.format = codings[coding].format;
    page.fit(file_.limit());
    input_.start(HEAD_SIZE, file_.limit() - HEAD_SIZE, number_in(field(head, BitOrder)) != 0);
    fax_ = std::make_unique<FaxDecoder>(BlockInput::pull, &input_, page.width,
                                        tiff_coding(codings[coding].compression, 0));
}

bool FaxFileReader::read_line(uint8_t *out)
{
    // A bad line is only reported to the caller, but one that fails because the data ran out ends
    // the reading.
    const bool good = fax_->line(out) == ZOV_OK;
    if (!good && fax_->ran_out())
        throw ZOV_IMF_READ;
    return good;
}
