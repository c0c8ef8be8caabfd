// Numbers by hand. written_digits.png has digits of people from whom the engine never learned: for each digit a row by
// Europeans and one by Americans, 60 cells of 20 by 20 pixels each.
#include "forms.h"
#include "ocr.h"

namespace {

constexpr int CELL = 20, EACH = 60;
enum Hand { EUROPEAN = 0, AMERICAN = 1 };

class People {
public:
    People()
    {
        start_library();
        HIMG image = nullptr;
        IMG_INFO info{};
        void *bits = nullptr;
        ZovSetImgSource(IMG_SOURCE_FILE);
        REQUIRE(ZovLoadImgFilePage(QV_TEST_DATA "/written_digits.png", 0, &image) == ZOV_OK);
        REQUIRE(ZovGetImgArea(image, nullptr, nullptr, &info, &bits) == ZOV_OK);
        REQUIRE(info.bitsPerPixel == 8);
        for (int y = 0; y < info.height; ++y)
            for (int x = 0; x < info.width; ++x)
                ink_.push_back(float(static_cast<uint8_t *>(bits)[y * info.bytesPerLine + x]) / 255);
        width_ = info.width;
        ZovFreeImgArea(bits);
        ZovFreeImg(image);
    }

    // The cell becomes `size` pixels high and wide.
    void write(Sheet &sheet, int digit, Hand hand, int person, int left, int top, int size) const
    {
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x)
                if (between(digit * 2 + hand, person, (float(x) + 0.5f) * CELL / float(size) - 0.5f,
                            (float(y) + 0.5f) * CELL / float(size) - 0.5f) >= 0.45f)
                    sheet.rule(left + x, top + y, 1, 1);
    }

private:
    float at(int row, int column, int x, int y) const
    {
        return x < 0 || y < 0 || x >= CELL || y >= CELL ? 0
                                                        : ink_[size_t((row * CELL + y) * width_ + column * CELL + x)];
    }
    float between(int row, int column, float x, float y) const
    {
        const int left = int(std::floor(x)), top = int(std::floor(y));
        const float right = x - float(left), below = y - float(top);
        return (at(row, column, left, top) * (1 - right) + at(row, column, left + 1, top) * right) * (1 - below) +
               (at(row, column, left, top + 1) * (1 - right) + at(row, column, left + 1, top + 1) * right) * below;
    }

    std::vector<float> ink_;
    int width_ = 0;
};

struct Count {
    int right = 0, wrong = 0, told = 0; // wrong ones that are rejected or marked as doubtful
};

// What a form prints for them: nothing, boxes side by side or apart, or teeth on a line.
enum class Print { NOTHING, BOXES, APART, COMB, TALL_COMB };

void print_boxes(Sheet &sheet, Print print, int left, int top, int pitch)
{
    constexpr int HEIGHT = 83, LINE = 3, GAP = 4;
    const int tooth = print == Print::TALL_COMB ? HEIGHT : HEIGHT / 4;
    switch (print) {
    case Print::NOTHING: return;
    case Print::BOXES:
    case Print::APART:
        for (int box = 0; box < 10; ++box) {
            const int from = left + box * pitch, apart = print == Print::APART ? GAP : 0;
            frame(sheet, {from + apart, top, from + pitch + LINE - apart, top + HEIGHT}, LINE);
        }
        return;
    case Print::COMB:
    case Print::TALL_COMB:
        sheet.rule(left, top + HEIGHT - LINE, 10 * pitch + LINE, LINE);
        for (int box = 0; box <= 10; ++box)
            sheet.rule(left + box * pitch, top + HEIGHT - tooth, LINE, tooth);
    }
}

// Every person writes the ten digits in a row, `pitch` pixels apart.
Count read_rows(const People &people, Hand hand, Print print, int pitch)
{
    constexpr int PERSONS = 55, SIZE = 66, HEIGHT = 100;
    Sheet sheet(11 * pitch + 60, PERSONS * HEIGHT + 40, 300);
    for (int person = 0; person < PERSONS; ++person) {
        print_boxes(sheet, print, 30, 20 + person * HEIGHT, pitch);
        for (int digit = 0; digit < 10; ++digit) {
            const int left = 30 + digit * pitch, top = 20 + person * HEIGHT;
            people.write(sheet, (digit + person) % 10, hand, person, left + (pitch - SIZE) / 2 + 1, top + 8, SIZE);
        }
    }
    Page page(sheet);
    for (int person = 0; person < PERSONS; ++person)
        add_zone(page, {10, person * HEIGHT + 10, sheet.width() - 10, (person + 1) * HEIGHT + 10}, FM_ICR, RM_AUTO,
                 CHR_DIGIT);
    OcrICRSetDatabase(hand);
    CHECK(ZovRecognize(page, ".") == ZOV_OK);
    OcrICRSetDatabase(EUROPEAN);
    Count count;
    for (const LETTER &letter : page.letters()) {
        const int digit = ((letter.left + letter.width / 2 - 30) / pitch + letter.zone) % 10;
        const bool isTold = letter.code < '0' || letter.code > '9' || letter.doubt >= LETTER_DOUBT_SUSPECT;
        ++(letter.code == '0' + digit ? count.right : isTold ? count.told : count.wrong);
    }
    return count;
}

} // namespace

TEST_CASE("digits of people that the engine never saw")
{
    const People people;
    const struct {
        Hand hand;
        Print print;
        int pitch;
    } cases[] = {{EUROPEAN, Print::BOXES, 75},     {EUROPEAN, Print::NOTHING, 75}, {AMERICAN, Print::BOXES, 75},
                 {AMERICAN, Print::NOTHING, 40},   {AMERICAN, Print::APART, 75},   {AMERICAN, Print::COMB, 75},
                 {EUROPEAN, Print::TALL_COMB, 75}, {AMERICAN, Print::COMB, 100}};
    int right = 0, all = 0;
    for (const auto &c : cases) {
        CAPTURE(c.hand);
        CAPTURE(int(c.print));
        const Count count = read_rows(people, c.hand, c.print, c.pitch);
        CHECK(count.wrong <= 1);
        CAPTURE(count.right);
        CHECK(std::abs(count.right + count.wrong + count.told - 550) <= 5); // some touch each other
        right += count.right;
        all += 550;
    }
    CHECK(100 * right >= 96 * all);
}

TEST_CASE("what is no digit leaves a gap in a number")
{
    constexpr int SIDE = 75;
    const People people;
    Sheet sheet(900, 600, 300);
    const auto write = [&](int digit, int place, int top) {
        people.write(sheet, digit, AMERICAN, 3, 54 + place * SIDE, top + 8, 66);
    };
    for (int place = 0; place < 8; ++place)
        frame(sheet, {50 + place * SIDE, 30, 50 + (place + 1) * SIDE + 3, 113}, 3);
    for (const int place : {0, 1, 4, 7}) // 12  3  4
        write(place == 0 ? 1 : place == 1 ? 2 : place == 4 ? 3 : 4, place, 30);
    for (const int place : {0, 1, 2, 3}) // 56.78 in boxes that are not seen
        for (const int top : {230, 430})
            write(5 + place, place, top);
    stroke(sheet, {{54 + 2 * SIDE - 4, 290}, {54 + 2 * SIDE - 2, 292}}, 9);
    Page page(sheet);
    add_zone(page, {20, 10, 880, 130}, FM_ICR, RM_AUTO, CHR_DIGIT);
    add_zone(page, {20, 210, 880, 330}, FM_ICR, RM_AUTO, CHR_DIGIT);
    add_zone(page, {20, 410, 880, 530}, FM_ICR, RM_AUTO, CHR_DIGIT);
    const auto read = [&] {
        CHECK(ZovRecognize(page, ".") == ZOV_OK);
        std::string text;
        for (const LETTER &letter : page.letters())
            text += std::string(letter.spaces, ' ') + (letter.code < 128 ? char(letter.code) : '?') +
                    (letter.ends & LETTER_END_LINE ? "/" : "");
        return text;
    };
    CHECK(read() == "12  3  4/56?78/5678/");
    const int32_t box[] = {83, SIDE, 0}, unknown[] = {0, 0, 0};
    OcrICRSetParams(box, 0); // no spaces
    CHECK(read() == "1234/56?8/5678/");
    OcrICRSetParams(unknown, 1);
}

TEST_CASE("digits stay when small marks outnumber them")
{
    const People people;
    Sheet sheet(500, 160, 300);
    for (int place = 0; place < 5; ++place) {
        sheet.rule(50 + place * 80, 90, 4, 15);
        if (place < 4)
            people.write(sheet, 5 + place, AMERICAN, 3, 60 + place * 80, 30, 66);
    }
    Page page(sheet);
    add_zone(page, {20, 10, 480, 150}, FM_ICR, RM_AUTO, CHR_DIGIT);
    CHECK(ZovRecognize(page, ".") == ZOV_OK);
    std::string digits;
    for (const LETTER &letter : page.letters())
        if (letter.code >= '0' && letter.code <= '9')
            digits += char(letter.code);
    CHECK(digits == "5678");
}
