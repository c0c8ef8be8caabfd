// Bar codes: how many are read, and how fast. code_pages.py draws the pages and calls this.
//
//   bench_codes score LIST   one code a page; lines of file, type (100: two-dimensional), name, resolution, angle, text
//   bench_codes speed PAGE   codes with common types, beside libzbar, from the grey page in memory to the texts
#include <cstring>
#include <fstream>
#include <leptonica/allheaders.h>
#include <map>
#include <sstream>
#include <string>
#include <vector>
#include <zbar.h>

#include "rounds.h"
#include "zovapi.h"

namespace {

constexpr int TWO_DIMENSIONAL = 100;

// The codes of the whole page, "|" behind each.
std::string read_page(HIMG image, int32_t method)
{
    IMG_INFO info{};
    ZovGetImgInfo(image, &info);
    ZONE zone{};
    zone.rect = {0, 0, info.width, info.height};
    zone.fm = method;
    zone.type = '1';
    ZovInsertZone(image, &zone, 0);
    ZovRecognize(image, ".");
    LETTER *letters = nullptr;
    int32_t count = 0;
    ZovGetLetters(image, &letters, &count);
    std::string text;
    for (int32_t i = 0; i < count; ++i) {
        text += std::string(letters[i].spaces, ' ') + char(letters[i].code);
        if (letters[i].ends & LETTER_END_LINE)
            text += '|';
    }
    ZovFreeLetters(image, letters);
    return text;
}

void enable(int type)
{
    BAR_ENA types{};
    if (type < ZOV_BAR_TYPES)
        types[type] = 1;
    ZovSetBarTypes(types);
}

int score(const char *list)
{
    struct Count {
        int all = 0, read = 0, wrong = 0;
    };
    std::map<std::string, Count> counts;
    std::ifstream lines(list);
    for (std::string line; std::getline(lines, line);) {
        std::istringstream fields(line);
        std::string file, type, name, resolution, angle, text;
        for (std::string *field : {&file, &type, &name, &resolution, &angle, &text})
            std::getline(fields, *field, '\t');
        HIMG image = nullptr;
        if (ZovLoadImgFilePage(file.c_str(), 0, &image) != ZOV_OK)
            return 1;
        enable(std::stoi(type));
        const std::string read = read_page(image, std::stoi(type) == TWO_DIMENSIONAL ? FM_BARCODE2D : FM_BARCODE);
        ZovFreeImg(image);
        for (Count *count : {&counts[name], &counts["all"]}) {
            ++count->all;
            count->read += read == text + '|';
            count->wrong += !read.empty() && read != text + '|';
        }
        if (read != text + '|')
            std::printf("%s: \"%s\" instead of \"%s\"\n", file.c_str(), read.c_str(), text.c_str());
    }
    for (const auto &[name, count] : counts)
        std::printf("%-12s %5d codes %5d read %3d wrong\n", name.c_str(), count.all, count.read, count.wrong);
    return 0;
}

int speed(const char *file)
{
    Pix *pix = pixConvertTo8(pixRead(file), 0);
    const int width = pixGetWidth(pix), height = pixGetHeight(pix);
    std::vector<uint8_t> grey(size_t(width) * size_t(height));
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            grey[size_t(y) * size_t(width) + size_t(x)] =
                uint8_t(GET_DATA_BYTE(pixGetData(pix) + size_t(y) * size_t(pixGetWpl(pix)), x));
    pixDestroy(&pix);

    constexpr int ROUNDS = 9;
    std::vector<HIMG> images(ROUNDS); // each is read once: what a page keeps would speed up the next reading
    for (HIMG &image : images) {
        ZovCreateImg(width, height, 300, 300, 8, &image);
        const IMG_INFO info{width, height, 300, 300, width, 8};
        const SIZE size{width, height};
        ZovPutImgArea(&info, grey.data(), image, 0, 0, &size);
    }
    std::string ours;
    int peer = 0, round = 0;
    bench::compare(
        "codes of a page", [&] { ours = read_page(images[size_t(round++)], FM_BARCODE); },
        [&] {
            zbar::ImageScanner scanner;
            zbar::Image image(unsigned(width), unsigned(height), "Y800", grey.data(), grey.size());
            peer = scanner.scan(image);
        },
        ROUNDS);
    std::printf("    ours %ld codes, peer %d\n", long(std::count(ours.begin(), ours.end(), '|')), peer);
    return 0;
}

} // namespace

int main(int count, char **arguments)
{
    if (count != 3) {
        std::fputs("This bench is run by bench/code_pages.py.\n", stderr);
        return 2;
    }
    ZovInit(0);
    ZovSetImgSource(IMG_SOURCE_FILE);
    const int result = std::strcmp(arguments[1], "speed") ? score(arguments[2]) : speed(arguments[2]);
    ZovQuit();
    return result;
}
