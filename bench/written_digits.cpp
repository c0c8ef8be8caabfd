// Numbers by hand: how many digits are read in boxes, in combs and on plain paper, and how many wrong ones come without a
// mark of doubt, which is what costs money. Each hand is bent, and has another pen than its own.
//
//   bench_written_digits written_digits.png    people from whom the engine never learned, as tests/OCRMGR has them
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <vector>

#include "img.h"
#include "ocr.h"
#include "varied_digits.h"
#include "zovapi.h"

namespace {

using namespace handprint;

constexpr int CELL = 20, PEOPLE = 60, ROWS = 12, DIGITS = 8;
constexpr unsigned FORMS = 12; // of each print

enum class Print { NOTHING, RULE, COMB, OPEN_BOXES, BOXES, BOXES_APART, PALE_BOXES };
constexpr const char *NAMES[] = {"nothing", "a rule", "a comb", "open boxes", "boxes", "boxes apart", "pale boxes"};

// By digit, then by person.
std::vector<std::vector<Strokes>> read_people(const char *file)
{
    std::vector<std::vector<Strokes>> people(10);
    const PixPtr all(pixRead(file));
    if (!all || pixGetWidth(all.get()) < PEOPLE * CELL || pixGetHeight(all.get()) < 20 * CELL)
        return {};
    const PixPtr grey = made(pixConvertTo8(all.get(), 0));
    for (int digit = 0; digit < 10; ++digit)
        for (int person = 0; person < PEOPLE; ++person) {
            constexpr int LARGE = DRAWN_SIDE - 12, WHITE_ON_BLACK = 115;
            const PixPtr cell = made(pixCreate(CELL, CELL, 8));
            pixRasterop(cell.get(), 0, 0, CELL, CELL, PIX_SRC, grey.get(), person * CELL, (2 * digit + 1) * CELL);
            const PixPtr large = made(pixScaleToSize(cell.get(), LARGE, LARGE)),
                         paper = made(pixThresholdToBinary(large.get(), WHITE_ON_BLACK)),
                         ink = made(pixInvert(nullptr, paper.get())), square = made(pixAddBorder(ink.get(), 6, 0));
            people[size_t(digit)].emplace_back(square.get());
        }
    return people;
}

// Not with so fine a pen that only crumbs are left.
PixPtr written(const Strokes &digit, std::mt19937 &random)
{
    constexpr int PIECES = 2, LEAST = 40; // a 5 has two; its ink covers a fortieth of the square
    for (;;) {
        PixPtr drawn = digit.varied(random);
        int pieces = 0, ink = 0;
        pixCountConnComp(drawn.get(), 8, &pieces);
        pixCountPixels(drawn.get(), &ink, nullptr);
        if (pieces <= PIECES && LEAST * ink >= pixGetWidth(drawn.get()) * pixGetHeight(drawn.get()))
            return drawn;
    }
}

struct Form {
    PixPtr print, pen; // 1 bit
    std::vector<RECT> zones;
    std::vector<std::vector<int>> digits;
    int left, pitch;
};

class Drawing {
public:
    Drawing(int resolution, unsigned seed) : resolution_(resolution), random_(seed) {}

    Form draw(Print print, const std::vector<std::vector<Strokes>> &people)
    {
        const int width = pixels(100), height = pixels(14 * ROWS + 10), pitch = pixels(6);
        Form form = {made(pixCreate(width, height, 1)), made(pixCreate(width, height, 1)), {}, {}, pixels(10), pitch};
        for (int row = 0; row < ROWS; ++row) {
            const int top = pixels(10 + 14 * row), bottom = top + pixels(7.5);
            draw_print(form, print, top, bottom);
            const size_t person = random_() % PEOPLE;
            std::vector<int> &digits = form.digits.emplace_back();
            for (int place = 0; place < DIGITS; ++place) {
                digits.push_back(int(random_() % 10));
                const PixPtr drawn = written(people[size_t(digits.back())][person], random_),
                             digit = made(pixScaleToSize(drawn.get(), pixels(7), pixels(7)));
                pixRasterop(form.pen.get(), form.left + place * pitch + (pitch - pixels(7)) / 2, top + pixels(0.25),
                            pixels(7), pixels(7), PIX_SRC | PIX_DST, digit.get(), 0, 0);
            }
            const int margin = pixels(2);
            form.zones.push_back(
                {form.left - margin, top - margin, form.left + DIGITS * pitch + margin, bottom + margin});
        }
        return form;
    }

private:
    int pixels(double millimetres) const { return int(std::lround(millimetres * resolution_ / 25.4)); }

    void draw_print(Form &form, Print print, int top, int bottom)
    {
        if (print == Print::NOTHING)
            return;
        const int line = std::max(1, pixels(0.2)), right = form.left + DIGITS * form.pitch,
                  apart = print == Print::BOXES_APART ? pixels(0.4) : 0,
                  tooth = print == Print::COMB   ? pixels(2)
                          : print == Print::RULE ? 0
                                                 : bottom - top;
        const auto fill = [&](int x, int y, int width, int height) {
            pixRasterop(form.print.get(), x, y, width, height, PIX_SET, nullptr, 0, 0);
        };
        for (int place = 0; place < DIGITS; ++place) {
            const int from = form.left + place * form.pitch + apart, to = from + form.pitch - 2 * apart;
            fill(from, bottom, to - from + line, line);
            if (print >= Print::BOXES)
                fill(from, top, to - from + line, line);
            fill(from, bottom - tooth, line, tooth);
            if (apart || to == right)
                fill(to, bottom - tooth, line, tooth);
        }
    }

    int resolution_;
    std::mt19937 random_;
};

// Grey and a little out of focus, or black and white.
HIMG scan(const Form &form, int resolution, bool isGrey, int printShade)
{
    constexpr int PAPER = 235, PEN = 60, BLACK = 150;
    const int width = pixGetWidth(form.pen.get()), height = pixGetHeight(form.pen.get());
    const PixPtr sharp = made(pixCreate(width, height, 8));
    pixSetAllArbitrary(sharp.get(), PAPER);
    pixSetMasked(sharp.get(), form.print.get(), uint32_t(printShade));
    pixSetMasked(sharp.get(), form.pen.get(), PEN);
    const PixPtr page = made(pixBlockconvGray(sharp.get(), nullptr, 1, 1));
    const uint16_t depth = isGrey ? 8 : 1;
    std::vector<uint8_t> bits(size_t(width + 7) * size_t(height));
    const int stride = isGrey ? width : (width + 7) / 8;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int shade = GET_DATA_BYTE(pixGetData(page.get()) + ptrdiff_t(y) * pixGetWpl(page.get()), x);
            if (isGrey)
                bits[size_t(y) * size_t(stride) + size_t(x)] = uint8_t(shade);
            else if (shade < BLACK)
                bits[size_t(y) * size_t(stride) + size_t(x / 8)] |= uint8_t(0x80 >> x % 8);
        }
    HIMG image = nullptr;
    IMG_INFO info{width, height, resolution, resolution, stride, depth};
    SIZE size{width, height};
    if (ZovCreateImg(width, height, resolution, resolution, depth, &image) != ZOV_OK ||
        ZovPutImgArea(&info, bits.data(), image, 0, 0, &size) != ZOV_OK)
        std::exit(1);
    return image;
}

struct Count {
    int all = 0, right = 0, doubtful = 0, wrong = 0, lost = 0; // doubtful: of the right ones; wrong: without a mark
    double milliseconds = 0;
};

void read(const Form &form, HIMG image, Count &count)
{
    for (size_t i = 0; i < form.zones.size(); ++i) {
        ZONE zone{};
        zone.rect = form.zones[i];
        zone.fm = FM_ICR;
        zone.rm = RM_HNR;
        zone.filter = CHR_DIGIT;
        zone.type = '1';
        ZovInsertZone(image, &zone, int32_t(i));
    }
    STATISTIC statistics{};
    const auto start = std::chrono::steady_clock::now();
    OcrIcrPass(image, &statistics, nullptr);
    count.milliseconds += std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
    LETTER *letters = nullptr;
    int32_t found = 0;
    ZovGetLetters(image, &letters, &found);
    std::vector<std::vector<int>> seen(form.zones.size(), std::vector<int>(DIGITS));
    for (int32_t i = 0; i < found; ++i) {
        const LETTER &letter = letters[i];
        const int place = (letter.left + letter.width / 2 - form.left) / form.pitch;
        const bool isDigit = letter.code >= '0' && letter.code <= '9', isSure = letter.doubt < LETTER_DOUBT_SUSPECT;
        const bool isRight = place >= 0 && place < DIGITS && !seen[letter.zone][size_t(place)] &&
                             letter.code == '0' + form.digits[letter.zone][size_t(place)];
        count.right += isRight;
        count.doubtful += isRight && !isSure;
        count.wrong += isDigit && isSure && !isRight;
        if (place >= 0 && place < DIGITS)
            ++seen[letter.zone][size_t(place)];
    }
    for (const std::vector<int> &row : seen)
        count.lost += int(std::count(row.begin(), row.end(), 0));
    count.all += ROWS * DIGITS;
    ZovFreeLetters(image, letters);
    ZovFreeImg(image);
}

} // namespace

int main(int arguments, char **values)
{
    const std::vector<std::vector<Strokes>> people =
        arguments == 2 ? read_people(values[1]) : std::vector<std::vector<Strokes>>();
    if (people.empty())
        return std::fprintf(stderr, "bench_written_digits written_digits.png\n"), 2;
    ZovInit(0);
    std::printf("printed      digits  right  doubtful  wrong without a mark  lost  ms a digit\n");
    for (const Print print : {Print::NOTHING, Print::RULE, Print::COMB, Print::OPEN_BOXES, Print::BOXES,
                              Print::BOXES_APART, Print::PALE_BOXES}) {
        Count count;
        for (unsigned form = 0; form < FORMS; ++form) {
            const int resolution = form % 2 ? 200 : 300;
            const bool isGrey = form / 2 % 2;
            const Form drawn = Drawing(resolution, FORMS * unsigned(print) + form).draw(print, people);
            read(drawn, scan(drawn, resolution, isGrey, print == Print::PALE_BOXES ? 170 : 60), count);
        }
        std::printf("%-12s %6d  %.3f  %8.3f  %20d  %4d  %10.2f\n", NAMES[int(print)], count.all,
                    double(count.right) / count.all, double(count.doubtful) / count.all, count.wrong, count.lost,
                    count.milliseconds / count.all);
    }
    ZovQuit();
}
