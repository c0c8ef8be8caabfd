// Whether letters lie where they were printed.
//
//   bench_letter_boxes [--dpi N] [--specks] [--list] FILE.pdf...
//
// Draws the first page of each document, reads it, and looks up every word that was read as printed. A letter lies in its
// place when its box and the printed letter's ink have more than half of either in common. --specks strews dirt over the
// page, --list names the words that lie elsewhere. tests/OCRMGR/typeset.h sets pages with ruling lines and other columns.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <leptonica/allheaders.h>
#include <map>
#include <memory>
#include <poppler-document.h>
#include <poppler-page-renderer.h>
#include <poppler-page.h>
#include <random>
#include <string>
#include <unistd.h>
#include <vector>

#include "chr.h"
#include "img.h"
#include "imgapi.h"
#include "ocr.h"
#include "rects.h"
#include "zovapi.h"

namespace {

namespace fs = std::filesystem;

struct Options {
    double dpi = 300;
    bool specks = false, list = false;
};

struct Word {
    std::u32string text;
    std::vector<RECT> letters, cells; // of printed words: where each letter's ink may lie
};

using Pixels = std::unique_ptr<PIX, decltype([](PIX *pix) { pixDestroy(&pix); })>;

// Black and white.
Pixels ink_of(const poppler::image &page)
{
    Pixels ink(pixCreate(page.width(), page.height(), 1));
    for (int y = 0; y < page.height(); ++y)
        for (int x = 0; x < page.width(); ++x)
            if (uint8_t(page.const_data()[long(y) * page.bytes_per_row() + x]) < 128)
                pixSetPixel(ink.get(), x, y, 1);
    return ink;
}

RECT scaled(const poppler::rectf &box, double scale)
{
    return {int(std::lround(box.left() * scale)), int(std::lround(box.top() * scale)),
            int(std::lround(box.right() * scale)), int(std::lround(box.bottom() * scale))};
}

// Boxes of the connected ink around a word.
std::vector<RECT> pieces_of(PIX *ink, const RECT &word)
{
    const RECT wide = Widened(word, Height(word) / 4);
    BOX *area = boxCreate(wide.left, wide.top, Width(wide), Height(wide));
    BOX *inside = nullptr;
    const Pixels part(pixClipRectangle(ink, area, &inside));
    std::vector<RECT> pieces;
    if (part) {
        BOXA *boxes = pixConnCompBB(part.get(), 8);
        for (int i = 0; i < boxaGetCount(boxes); ++i) {
            int x, y, width, height;
            boxaGetBoxGeometry(boxes, i, &x, &y, &width, &height);
            x += inside->x, y += inside->y;
            pieces.push_back({x, y, x + width, y + height});
        }
        boxaDestroy(&boxes);
    }
    boxDestroy(&inside);
    boxDestroy(&area);
    return pieces;
}

// What is printed in a letter's cell: the pieces that lie in it for the most part, and of others, which touch their
// neighbours, what is in it. Empty for white letters on dark ground, whose cell is full of ink.
RECT printed_in(const RECT &cell, const std::vector<RECT> &pieces)
{
    RECT box{};
    for (const RECT &piece : pieces) {
        const int middle = (piece.top + piece.bottom) / 2;
        const bool tailFromAbove = piece.top <= cell.top && middle < cell.top + Height(cell) / 3;
        if (!Overlap(cell, piece) || tailFromAbove || middle >= cell.bottom)
            continue;
        if (piece.left < cell.left && piece.right > cell.right && piece.top <= cell.top && piece.bottom >= cell.bottom)
            return {};
        const RECT common = Intersect(cell, piece);
        const int share = 100 * Width(common) / Width(piece);
        if (share > 30)
            box = Hull(box, share > 70 ? piece : common);
    }
    return box;
}

std::vector<Word> printed_words(const poppler::page &source, const poppler::image &page, double scale)
{
    const Pixels ink = ink_of(page);
    std::vector<Word> words;
    for (const poppler::text_box &box : source.text_list()) {
        Word word;
        const poppler::ustring text = box.text();
        const std::vector<RECT> pieces = pieces_of(ink.get(), scaled(box.bbox(), scale));
        for (size_t i = 0; i < text.size(); ++i) {
            word.text += char32_t(text[i]);
            word.cells.push_back(scaled(box.char_bbox(i), scale));
            word.letters.push_back(printed_in(word.cells.back(), pieces));
        }
        words.push_back(std::move(word));
    }
    return words;
}

std::vector<Word> read_words(HIMG image)
{
    LETTER *letters = nullptr;
    int32_t count = 0;
    ZovGetLettersI(image, &letters, &count);
    std::vector<Word> words;
    for (int i = 0; i < count; ++i) {
        const LETTER &l = letters[i];
        if (i == 0 || l.spaces || (letters[i - 1].ends & LETTER_END_LINE))
            words.emplace_back();
        words.back().text += char32_t(I2U(l.code));
        words.back().letters.push_back({l.left, l.top, l.left + l.width, l.top + l.height});
    }
    return words;
}

bool in_place(const RECT &read, const RECT &printed)
{
    if (!Overlap(read, printed))
        return false;
    const double both = double(Area(Intersect(read, printed)));
    return 2 * both > double(Area(read)) && 2 * both > double(Area(printed));
}

// The printed word that was read here: of several alike the one whose cells the letters lie in, then the nearest, which
// must be on the same line. Null when it is printed with other letters around it.
const Word *find_printed(const Word &read, const std::vector<Word> &printed, const std::vector<size_t> &candidates)
{
    const Word *best = nullptr;
    std::pair<int, double> value{-1, 0};
    for (size_t candidate : candidates) {
        const Word &word = printed[candidate];
        const RECT &p = read.letters.front(), &q = word.letters.front();
        std::pair<int, double> own{0, -std::hypot(p.left - q.left, p.top - q.top)};
        for (size_t i = 0; i < word.letters.size(); ++i)
            own.first += Overlap(read.letters[i], word.cells[i]);
        if (own > value) {
            value = own;
            best = &word;
        }
    }
    return value.first || OverlapDown(read.letters.front(), best->cells.front()) ? best : nullptr;
}

void strew_specks(poppler::image &page)
{
    std::mt19937 chance(1);
    const int count = page.width() * page.height() / 8000;
    for (int i = 0; i < count; ++i) {
        const int size = 1 + int(chance() % 3), x = int(chance() % unsigned(page.width() - size)),
                  y = int(chance() % unsigned(page.height() - size));
        for (int row = y; row < y + size; ++row)
            std::memset(page.data() + long(row) * page.bytes_per_row() + x, 0, size_t(size));
    }
}

struct Count {
    int letters = 0, elsewhere = 0;
};

Count read_page(const char *file, const Options &options)
{
    const std::unique_ptr<poppler::document> document(poppler::document::load_from_file(file));
    const std::unique_ptr<poppler::page> source(document ? document->create_page(0) : nullptr);
    if (!source)
        return {};
    poppler::page_renderer renderer;
    renderer.set_image_format(poppler::image::format_gray8);
    renderer.set_render_hints(poppler::page_renderer::antialiasing | poppler::page_renderer::text_antialiasing);
    poppler::image page = renderer.render_page(source.get(), options.dpi, options.dpi);
    const std::vector<Word> printed = printed_words(*source, page, options.dpi / 72);
    if (options.specks)
        strew_specks(page);
    const fs::path picture = fs::temp_directory_path() / ("boxes" + std::to_string(getpid()) + ".png");
    page.save(picture, "png", int(options.dpi));

    HIMG image = nullptr;
    ZovLoadImgFilePage(picture.c_str(), 0, &image);
    ZovPreprocessImg(image);
    ZovLocateZones(image, nullptr);
    ZovRecognize(image, ".");
    const std::vector<Word> read = read_words(image);
    ZovFreeImg(image);
    fs::remove(picture);

    std::map<std::u32string, std::vector<size_t>> places;
    for (size_t i = 0; i < printed.size(); ++i)
        places[printed[i].text].push_back(i);
    Count count;
    for (size_t i = 0; i < read.size(); ++i) {
        const auto place = places.find(read[i].text);
        if (place == places.end())
            continue;
        const Word *found = find_printed(read[i], printed, place->second);
        if (!found)
            continue;
        const Word &word = *found;
        std::string wrong;
        for (size_t k = 0; k < word.letters.size(); ++k) {
            const RECT &own = read[i].letters[k], &right = word.letters[k];
            if (right.right <= right.left)
                continue;
            ++count.letters;
            if (in_place(own, right))
                continue;
            ++count.elsewhere;
            wrong += " " + std::string(1, char(word.text[k])) + "(" + std::to_string(own.left) + "," +
                     std::to_string(own.top) + "," + std::to_string(own.right) + "," + std::to_string(own.bottom) +
                     " not " + std::to_string(right.left) + "," + std::to_string(right.top) + "," +
                     std::to_string(right.right) + "," + std::to_string(right.bottom) + ")";
        }
        if (options.list && !wrong.empty())
            std::printf("  %s:%s\n", std::string(word.text.begin(), word.text.end()).c_str(), wrong.c_str());
    }
    return count;
}

} // namespace

int main(int argc, char **argv)
{
    Options options;
    std::vector<const char *> files;
    for (int i = 1; i < argc; ++i)
        if (!std::strcmp(argv[i], "--dpi") && i + 1 < argc)
            options.dpi = std::atof(argv[++i]);
        else if (!std::strcmp(argv[i], "--specks"))
            options.specks = true;
        else if (!std::strcmp(argv[i], "--list"))
            options.list = true;
        else
            files.push_back(argv[i]);
    if (ZovInit(0) != ZOV_OK)
        return 1;
    Count all;
    for (const char *file : files) {
        const Count page = read_page(file, options);
        std::printf("%-40s %6d letters %5d elsewhere  %.4f in place\n", fs::path(file).stem().c_str(), page.letters,
                    page.elsewhere, page.letters ? 1 - double(page.elsewhere) / page.letters : 0);
        all.letters += page.letters;
        all.elsewhere += page.elsewhere;
    }
    std::printf("%zu pages: %d letters, %d elsewhere, %.4f in place\n", files.size(), all.letters, all.elsewhere,
                all.letters ? 1 - double(all.elsewhere) / all.letters : 0);
    return ZovQuit();
}
