// Reads invented files of one type to their end. The sanitizers, the time and the memory say whether that went well.

#include <string>

#include "IMF/formats.h"
#include "IMF/image_reader.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    constexpr int32_t MostPages = 3, MostLines = 3000; // more would only take time
    // A copy of its exact size, so that no read behind it stays unseen.
    const std::vector<uint8_t> file(data, data + size);
    const std::string name =
        "*" + std::to_string(reinterpret_cast<uintptr_t>(file.data())) + "," + std::to_string(file.size());
    try {
        const auto reader = open_reader(name, FILE_TYPE);
        for (int32_t number = 0; number < std::min(reader->page_count(), MostPages); ++number) {
            const Page &page = reader->start_page(number);
            std::vector<uint8_t> line(size_t(page.lineBytes));
            for (int32_t y = 0; y < std::min(page.lines, MostLines); ++y)
                reader->line(line.data());
        }
    } catch (tagZOVERR) {
    }
    return 0;
}
