// A host with objects of each kind that the library offers, built against an installed copy.
#include <cstdio>
#include <cstring>

#include "qvkit/bitserial.h"
#include "qvkit/codecs.h"
#include "qvkit/kernels.h"
#include "qvkit/lists.h"
#include "qvkit/manwin.h"
#include "qvkit/params.h"
#include "qvkit/pixels.h"
#include "qvkit/stats.h"
#include "qvkit/values.h"
#include "qvkit/voteagents.h"

namespace {

int failures;

void check(bool good, const char *what)
{
    if (!good)
        std::printf("wrong: %s\n", what);
    failures += !good;
}

struct Page : DLIST_PTR {
    explicit Page(int number) : number(number) {}
    int number;
};

INT_THRESHOLD copies("host_copies", 1, "how many to print", "range: 1 9");

struct Coded {
    uint8_t bytes[64];
    int32_t size = 0, read = 0;
};

int32_t take(void *to, const uint8_t *data, int32_t size)
{
    Coded &coded = *static_cast<Coded *>(to);
    std::memcpy(coded.bytes + coded.size, data, size_t(size));
    coded.size += size;
    return size;
}

int32_t give(void *from, uint8_t *buffer, int32_t size)
{
    Coded &coded = *static_cast<Coded *>(from);
    const int32_t count = size < coded.size - coded.read ? size : coded.size - coded.read;
    std::memcpy(buffer, coded.bytes + coded.read, size_t(count));
    coded.read += count;
    return count;
}

bool keeps_a_fax_line()
{
    const uint8_t line[4] = {0x0F, 0xF0, 0x00, 0x81};
    uint8_t decoded[4] = {};
    Coded coded;
    CG3G4 codec;
    int32_t bytes = 0;
    return codec.EncodeInit(take, &coded, 32, FF_TIFG4) == ZOV_OK && codec.EncodeBuffer(line) == ZOV_OK &&
           codec.EncodeEnd(&bytes) == ZOV_OK && codec.DecodeInit2(give, &coded, 32, -1, 0, 0, 0, 0) == ZOV_OK &&
           codec.DecodeBuffer(decoded) == ZOV_OK && std::memcmp(line, decoded, sizeof line) == 0;
}

} // namespace

int main()
{
    Page first(1), second(2);
    DLIST pages;
    DLIST_ITERATOR at(&pages);
    at.append_at_end(&first);
    at.append_at_end(&second);
    check(pages.size() == 2 && static_cast<Page *>(pages.back())->number == 2, "lists");

    check(set_value("host_copies", "5", 0) && copies == 5 && !set_value("host_copies", "12", 0), "parameters");

    CMean mean;
    for (int sample : {1, 2, 3, 100})
        mean.Add(sample);
    check(mean.Get(25, 1) == 2, "statistics");

    LINLSQ line;
    for (int x = 0; x < 4; ++x)
        line.add(float(x), float(2 * x + 1), 1);
    check(line.m() > 1.99 && line.m() < 2.01, "values");

    const RECT box{2, 3, 6, 8};
    check(RectArea(&box) == 20, "kernels");

    const unsigned char packed[] = {13};
    BIT_SERIAL bits;
    bits.open_array(packed, 1);
    check(bits.read_bits(3) == 5 && bits.read_bits(1) == 1, "bits");

    PIXELS raster;
    raster.allocate(8, 8, 8, 300, 300, true);
    std::memset(raster.image_data(0, 0), 200, 64);
    PIXELS small;
    small.allocate(2, 2, 8, 75, 75, true);
    small.reducing_paste(4, 0, 0, &raster, 0, 0, 8, 8, 0);
    check(*small.image_data(1, 1) == 200, "pixels");

    check(keeps_a_fax_line(), "fax lines");

    CVoteRes result;
    const uint16_t letter = 'a';
    result.Append(10, 10, 20, 30, 30, &letter, 1, 0, 0, 0, 10, 0, VOTE_WORD_END, 0);
    check(result.GetObjNum() == 1 && result.GetLength() == 1, "votes");
    CVoteSync::PD_Checker_CP = 1;
    check(*INT_THRESHOLD::find_by_name("PD_Checker_CP") == 1, "a parameter of the library");
    return failures;
}
