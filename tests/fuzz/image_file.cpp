// Loads the pages of invented files of one type. The sanitizers, the time and the memory say whether that went well.

#include <algorithm>
#include <string>
#include <zlib.h>

#include "IMF/formats.h"
#include "IMF/pages.h"
#include "imgapi.h"

namespace {

// Without right checksums hardly any invented PNG file would get past its first block.
void repair_png(std::vector<uint8_t> &file)
{
    constexpr size_t Signature = 8, AroundData = 12; // length and name, checksum
    for (size_t at = Signature; at + AroundData <= file.size();) {
        const size_t length = high32(&file[at]);
        if (length > file.size() - at - AroundData)
            break;
        put_high32(&file[at + 8 + length], uint32_t(crc32(0, &file[at + 4], uInt(length + 4))));
        at += AroundData + length;
    }
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    constexpr int32_t MostPages = 3, MostLines = 2000, MostBytes = 1 << 20; // more would only take time
    // A copy of its exact size, so that no read behind it stays unseen.
    std::vector<uint8_t> file(data, data + size);
    if (FILE_TYPE == FT_PNG)
        repair_png(file);
    const std::string name =
        "*" + std::to_string(reinterpret_cast<uintptr_t>(file.data())) + "," + std::to_string(file.size());
    try {
        const auto reader = open_reader(name, FILE_TYPE);
        for (int32_t number = 0; number < std::min(reader->page_count(), MostPages); ++number) {
            const Page &page = reader->start_page(number);
            if (page.lines <= MostLines && page.bytesPerLine <= MostBytes / page.height) {
                HIMG image = nullptr;
                load_page(*reader, number, image);
                ImgFree(image);
                continue;
            }
            std::vector<uint8_t> line(size_t(page.lineBytes));
            for (int32_t y = 0; y < std::min({page.lines, MostLines, 1 + MostBytes / page.lineBytes}); ++y)
                reader->line(line.data());
        }
    } catch (tagZOVERR) {
    }
    return 0;
}
