// What a host does with image handles: bitmaps in its own memory, lines, settings, loading, transforms.
#include <doctest/doctest.h>
#include <functional>
#include <thread>

#include "Ground/thread_settings.h"
#include "imgapi.h"
#include "imgproc.h"
#include "pages.h"
#include "zonetable.h"
#include "zovapi.h"

namespace {

struct FreshSettings {
    FreshSettings() { ImgSetDefault(); }
    ~FreshSettings() { ImgSetDefault(); }
    ThreadSettingsBlock *operator->() const { return ZovGetThreadSettings(); }
};

struct Freed {
    HIMG handle = nullptr;
    ~Freed()
    {
        if (handle)
            ImgFree(handle);
    }
    CImage &operator*() const { return *CImage::CheckHandle(handle); }
    CImage *operator->() const { return CImage::CheckHandle(handle); }
};

} // namespace

TEST_CASE("areas leave and come back in the caller's own layout")
{
    FreshSettings settings;
    std::mt19937 random(31);
    for (int depth : {1, 8, 24})
        for (int padding : {1, 2, 4})
            for (int order : {IMG_LINEORDER_TOPDOWN, IMG_LINEORDER_BOTTOMUP})
                for (int rgb : {IMG_RGBORDER_RGB, IMG_RGBORDER_BGR}) {
                    CAPTURE(depth);
                    CAPTURE(padding);
                    Bitmap bitmap = noise_of(random, 45, 12, depth);
                    CImage page, target;
                    fill_page(page, bitmap, depth);
                    REQUIRE(ZovSetImgFormat(order, padding, rgb) == ZOV_OK);
                    const RECT rect = {8, 2, 45, 11};
                    IMG_INFO info;
                    void *bits = nullptr;
                    REQUIRE(ImgGetArea(page.Handle(), &rect, nullptr, &info, &bits) == ZOV_OK);
                    const int least = (37 * depth + 7) / 8;
                    CHECK(info.bytesPerLine == (least + padding - 1) / padding * padding);
                    CHECK(ZovGetImgTLS()->lineAlignment == 32);
                    const uint8_t *first = static_cast<uint8_t *>(bits);
                    if (order == IMG_LINEORDER_BOTTOMUP)
                        first += 8 * info.bytesPerLine;
                    CHECK(first[rgb == IMG_RGBORDER_BGR && depth == 24 ? 2 : 0] == bitmap.line(2)[depth]);

                    REQUIRE(target.Create({45, 12}, {300, 300}, uint16_t(depth)));
                    CHECK(ImgPutArea(&info, bits, target.Handle(), 8, 2, nullptr) == ZOV_OK);
                    CImage part, returned;
                    REQUIRE(part.GetImageArea(&page, &rect, nullptr, IMG_STRETCH_DELETE));
                    REQUIRE(returned.GetImageArea(&target, &rect, nullptr, IMG_STRETCH_DELETE));
                    CHECK(pixels_of(part) == pixels_of(returned));
                    CHECK(ImgPutArea(&info, bits, target.Handle(), 9, 2, nullptr) == ZOV_IMG_RECT);
                    CHECK(ImgFreeArea(bits) == ZOV_OK);
                }
    settings->padding = 0;
    IMG_INFO info;
    void *bits = nullptr;
    CImage page;
    REQUIRE(page.Create({8, 8}, {300, 300}, 1));
    CHECK(ImgGetArea(page.Handle(), nullptr, nullptr, &info, &bits) == ZOV_PARAMETER);
}

TEST_CASE("an image goes line by line into another")
{
    FreshSettings settings;
    std::mt19937 random(33);
    const Bitmap bitmap = noise_of(random, 101, 30, 24);
    CImage page;
    fill_page(page, bitmap, 24);
    void *reader = nullptr, *writer = nullptr;
    uint16_t bytes = 0;
    REQUIRE(ImgStartRead(page.Handle(), nullptr, IMG_ROTATE_NO, &reader, &bytes) == ZOV_OK);
    CHECK(bytes == 303);
    const IMG_INFO info = {101, 30, 300, 300, 0, 24};
    REQUIRE(ImgStartWrite(&info, &writer) == ZOV_OK);
    std::vector<uint8_t> line(bytes);
    while (ImgLineRead(reader, line.data()) == ZOV_OK)
        REQUIRE(ImgLineWrite(writer, line.data()) == ZOV_OK);
    CHECK(GetImgErrorCode() == ZOV_IMG_NOTHING_FOUND);
    CHECK(page.GetLockCounter() == 1);
    CHECK(ImgStopRead(reader) == ZOV_OK);
    CHECK(page.GetLockCounter() == 0);
    Freed copy;
    REQUIRE(ImgStopWrite(writer, &copy.handle) == ZOV_OK);
    CHECK(pixels_of(*copy) == bitmap.bits);

    page.SetFormat(IMG_FORMAT_BGR);
    REQUIRE(ImgStartRead(page.Handle(), nullptr, IMG_ROTATE_NO, &reader, &bytes) == ZOV_OK);
    CHECK(ImgLineRead(reader, line.data()) == ZOV_OK);
    CHECK(line[0] == bitmap.line(0)[2]);
    ImgStopRead(reader);

    CImage wide;
    REQUIRE(wide.Create({21846, 1}, {300, 300}, 24));
    CHECK(ImgStartRead(wide.Handle(), nullptr, IMG_ROTATE_NO, &reader, &bytes) == ZOV_PARAMETER);
    CHECK(wide.GetLockCounter() == 0);
}

TEST_CASE("colour planes and unknown heights")
{
    std::mt19937 random(35);
    const Bitmap bitmap = noise_of(random, 33, 11, 24);
    auto planeLine = [&](int plane, int y) {
        std::vector<uint8_t> line;
        for (int x = 0; x < 33; x++)
            line.push_back(bitmap.line(y)[3 * x + plane]);
        return line;
    };
    for (int layout : {int(CONV_PLANE_LINES), int(CONV_PLANES)})
        for (int grey : {0, 1}) {
            CAPTURE(layout);
            CImage page;
            LineWriter *writer = page.StartWrite({33, 11}, {300, 300}, grey ? 8 : 24, 0, layout, grey, 77, 150, 29);
            REQUIRE(writer);
            for (int i = 0; i < 33; i++)
                REQUIRE(page.LineWrite(
                    writer, (layout == CONV_PLANES ? planeLine(i / 11, i % 11) : planeLine(i % 3, i / 3)).data()));
            if (layout == CONV_PLANES)
                CHECK(!page.LineWrite(writer, planeLine(0, 0).data()));
            REQUIRE(page.StopWrite(writer));
            REQUIRE(page.Height() == 11);
            const uint8_t *rgb = bitmap.line(7) + 3 * 5;
            if (grey)
                CHECK(int(page.GetPixel(5, 7)) == (rgb[0] * 77 >> 8) + (rgb[1] * 150 >> 8) + (rgb[2] * 29 >> 8));
            else
                CHECK(pixels_of(page) == bitmap.bits);
        }
    CImage page;
    CHECK(!page.StartWrite({33, 0}, {300, 300}, 24, 0, CONV_PLANES, 0, 77, 150, 29));
    LineWriter *writer = page.StartWrite({8, 0}, {300, 300}, 8, 0, 0, 0, 0, 0, 0);
    std::vector<uint8_t> line(8);
    for (int y = 0; y < 5000; y++) {
        line[3] = uint8_t(y);
        REQUIRE(page.LineWrite(writer, line.data()));
    }
    REQUIRE(page.StopWrite(writer));
    CHECK(page.Height() == 5000);
    CHECK(page.GetPixel(3, 4999) == uint8_t(4999));
}

TEST_CASE("settings come back from their own text")
{
    FreshSettings settings;
    char *text = nullptr;
    REQUIRE(ImgGetAllSettings(&text) == ZOV_OK);
    CHECK(std::string(text) ==
          "Image Source = Scanner\r\nConversion = No\r\nBinarization = Auto\r\nBrightness = 50\r\nThreshold = 128\r\n"
          "Resolution Enhancement = Auto\r\nInvert = Auto\r\nDeskew = Auto\r\nSlope = 0\r\nReconst Angle = 35\r\n"
          "Rotate = Auto\r\nPadding = 2\r\nLineOrder = TopDown\r\nStretchMode = Delete\r\nRGB Order = RGB\r\n"
          "Interpolation = Yes\r\nDeskewPadding = Default\r\nDespeckle = Yes\r\n");

    struct {
        const char *line;
        ZOVERR code;
    } lines[] = {{"Threshold = 256", ZOV_OK},
                 {"Threshold = 257", ZOV_PARAMETER},
                 {"Brightness = -1", ZOV_PARAMETER},
                 {"Padding = 3", ZOV_PARAMETER},
                 {"Padding = 4", ZOV_OK},
                 {"Unknown = 1", ZOV_PARAMETER},
                 {"", ZOV_OK},
                 {"keep grayscale images = Yes", ZOV_OK},
                 {"Binarization = No", ZOV_PARAMETER},
                 {"rotate=left", ZOV_OK},
                 {"Slope = 12 x", ZOV_PARAMETER},
                 {"DeskewPadding = 255", ZOV_OK},
                 {"Slope = -7", ZOV_OK},
                 {"Deskew = Set", ZOV_OK}};
    for (auto &l : lines) {
        CAPTURE(l.line);
        std::string line = l.line;
        CHECK(ImgChangeSetting(line.data()) == l.code);
    }
    int32_t value = 0;
    CHECK(ZovGetImgRotation(&value) == ZOV_OK);
    CHECK(value == IMG_ROTATE_LEFT);
    CHECK(settings->slope == -7);
    CHECK(settings->binarization == IMG_CONV_AUTO);

    REQUIRE(ImgGetAllSettings(&text) == ZOV_OK);
    std::string changed = text;
    ImgSetDefault();
    REQUIRE(ImgChangeAllSettings(changed.data()) == ZOV_OK);
    REQUIRE(ImgGetAllSettings(&text) == ZOV_OK);
    char *others = nullptr;
    std::thread(ImgGetAllSettings, &others).join(); // with settings of its own
    CHECK(changed == text);
    CHECK(ImgFreeSettingsBuffer() == ZOV_OK);
}

TEST_CASE("progress is reported once at the end")
{
    FreshSettings settings;
    static std::vector<uint32_t> reports;
    reports.clear();
    ImgSetCallback([](PROGRESSMONITOR *record) {
        reports.push_back(record->percent);
        return record->percent == 30 ? ZOV_STOPPED : ZOV_OK;
    });
    for (int percent : {50, 100, 100, 30, 100})
        CHECK((ImgCallback(percent, 0) != ZOV_OK) == (percent == 30));
    CHECK(reports == std::vector<uint32_t>{50, 100, 30, 100});

    CImage page;
    REQUIRE(page.Create({100, 100}, {300, 300}, 8));
    ImgSetCallback([](PROGRESSMONITOR *) { return ZOV_STOPPED; });
    CHECK(ImgPreprocess(page.Handle()) == ZOV_STOPPED);
    CHECK(ZovGetImgTLS()->step == -1);
    CHECK(!page.GetInversion());
    void *converter = nullptr;
    CHECK(ImgStartConv({100, 100}, 8, {300, 300}, 0, &converter) == ZOV_STOPPED); // leaves nothing behind
    ImgSetCallback(nullptr);
}

TEST_CASE("a bitmap in memory becomes an image")
{
    FreshSettings settings;
    std::mt19937 random(37);
    Bitmap bitmap = noise_of(random, 80, 20, 24);
    IMG_INFO info = {80, 20, 300, 300, bitmap.stride, 24};
    REQUIRE(ZovSetImgSource(IMG_SOURCE_MEMORY) == ZOV_OK);
    REQUIRE(ZovSetImgMemory(bitmap.bits.data(), &info) == ZOV_OK);
    {
        Freed image;
        REQUIRE(ImgLoad(&image.handle) == ZOV_OK);
        CHECK(pixels_of(*image) == bitmap.bits);
    }
    REQUIRE(ZovSetImgFormat(IMG_LINEORDER_BOTTOMUP, 2, IMG_RGBORDER_BGR) == ZOV_OK);
    {
        Freed image;
        REQUIRE(ImgLoad(&image.handle) == ZOV_OK);
        BitmapLock lock(&*image);
        CHECK(image->GetLineAddress(0)[0] == bitmap.line(19)[2]);
    }
    info.xres = 72;
    REQUIRE(ZovSetImgMemory(bitmap.bits.data(), &info) == ZOV_OK);
    {
        Freed image;
        CHECK(ImgLoad(&image.handle) == ZOV_IMG_RESOLUTION);
        CHECK(image.handle != nullptr);
    }
    ZovSetImgSource(5);
    HIMG none = HIMG(1);
    CHECK(ImgLoad(&none) == ZOV_IMG_SOURCE);
    CHECK(none == nullptr);
}

TEST_CASE("transforms choose size, depth and colours")
{
    FreshSettings settings;
    std::mt19937 random(39);
    const SIZE half = {50, 40};
    struct {
        int from, to;
        const SIZE *size;
        int depth;
    } cases[] = {{1, 0, &half, 1}, {1, 8, nullptr, 8}, {1, 24, &half, 24},  {8, 1, nullptr, 1},
                 {8, 0, &half, 8}, {24, 8, &half, 8},  {24, 4, nullptr, 4}, {4, 24, nullptr, 24}};
    for (auto &c : cases) {
        CAPTURE(c.from);
        CAPTURE(c.to);
        CImage page;
        fill_page(page, noise_of(random, 100, 80, c.from), c.from);
        Freed out;
        REQUIRE(ImgTransform(page.Handle(), nullptr, c.size, uint16_t(c.to), &out.handle) == ZOV_OK);
        CHECK(out->BitsPerPixel() == c.depth);
        CHECK(out->Width() == (c.size ? 50 : 100));
        CHECK(out->XRes() == (c.size ? 150 : 300));
    }

    SUBCASE("few colours stay exactly, many are reduced")
    {
        for (int colours : {3, 256, 5000}) {
            CAPTURE(colours);
            Bitmap bitmap(100, 80, 24);
            for (int i = 0; i < 8000; i++) {
                const int colour = i % colours;
                uint8_t *rgb = bitmap.line(i / 100) + 3 * (i % 100);
                rgb[0] = uint8_t(colour), rgb[1] = uint8_t(colour >> 4), rgb[2] = uint8_t(colour >> 8 << 3);
            }
            CImage page;
            fill_page(page, bitmap, 24);
            Freed out;
            REQUIRE(ImgTransformPalette(page.Handle(), nullptr, nullptr, &out.handle) == ZOV_OK);
            REQUIRE(out->IsPalette());
            int worst = 0, highest = 0;
            for (int i = 0; i < 8000; i++)
                for (int channel = 0; channel < 3; channel++) {
                    const int index = int(out->GetPixel(i % 100, i / 100));
                    const uint8_t *entry = out->GetPaletteAddress() + 3 * index;
                    highest = std::max(highest, index);
                    worst = std::max(worst, std::abs(entry[channel] - bitmap.line(i / 100)[3 * (i % 100) + channel]));
                }
            CHECK(worst <= (colours <= 256 ? 0 : 64));
            CHECK(highest < colours);
        }
    }
    SUBCASE("a region has only what its rectangles hold")
    {
        CImage page;
        REQUIRE(page.Create({100, 100}, {300, 300}, 1));
        REQUIRE(page.SetRect(nullptr));
        const RECT rects[] = {{10, 10, 30, 20}, {50, 40, 60, 50}};
        const SIZE twice = {100, 80};
        Freed out;
        REQUIRE(ImgTransformRegion(page.Handle(), rects, 2, &twice, 0, &out.handle) == ZOV_OK);
        CHECK(out->XRes() == 600);
        CHECK(out->GetPixel(39, 19) == 1);
        CHECK(out->GetPixel(41, 19) == 0);
        CHECK(out->GetPixel(79, 61) == 0);
        CHECK(out->GetPixel(80, 60) == 1);
    }
}

TEST_CASE("larger copies keep every pixel of the source")
{
    std::mt19937 random(41);
    struct {
        ZOVERR (*enlarge)(CImage *, CImage *, const RECT *);
        bool twice;
    } forms[] = {{ImgDup, true}, {ImgDup_Old, true}, {Img3_2_Res, false}, {Img3_2_Res_Old, false}};
    for (auto &form : forms)
        for (auto [width, height] : {std::pair{1, 1}, {2, 5}, {7, 2}, {9, 8}, {10, 11}}) {
            CAPTURE(width);
            Bitmap bitmap = noise_of(random, width, height, 8);
            CImage page, out;
            fill_page(page, bitmap, 8);
            REQUIRE(form.enlarge(&out, &page, nullptr) == ZOV_OK);
            CHECK(out.Width() == (form.twice ? 2 * width : width + width / 2));
            CHECK(out.Height() == (form.twice ? 2 * height : height + height / 2));
            auto place = [&](int i) { return form.twice ? 2 * i : i + (i + 1) / 2; };
            for (int y = 0; y < height; y++)
                for (int x = 0; x < width; x++)
                    REQUIRE(out.GetPixel(place(x), place(y)) == bitmap.line(y)[x]);
        }
    // One dark line between light ones stays dark between its copies.
    CImage page, out;
    Bitmap stripe(8, 6, 8);
    std::fill(stripe.bits.begin(), stripe.bits.end(), 200);
    std::fill_n(stripe.line(2), 16, 0);
    fill_page(page, stripe, 8);
    REQUIRE(ImgDup(&out, &page, nullptr) == ZOV_OK);
    CHECK(out.GetPixel(4, 5) == 0);
    CHECK(out.GetPixel(4, 3) == (9 * 200 - 200) / 16);
}

TEST_CASE("a standard fax gets its missing lines")
{
    CImage fax;
    REQUIRE(fax.Create({200, 60}, {204, 98}, 1));
    const RECT upright = {20, 0, 21, 60}, speck = {100, 30, 101, 31};
    REQUIRE(fax.SetRect(&upright));
    REQUIRE(fax.SetRect(&speck));
    for (int y = 0; y < 60; y++) // a slanted stroke
        for (int x = 0; x < 3; x++)
            fax.SetPixel(130 + y + x, y, 1);
    tagZONE zone{};
    zone.rect = {10, 10, 50, 60};
    REQUIRE(fax.InsertZone(0, &zone));
    REQUIRE(ImgFaxCorrection(fax.Handle()) == ZOV_OK);
    CHECK(fax.GetFaxCorrection());
    CHECK(fax.Height() == 120);
    CHECK(fax.YRes() == 196);
    CHECK(fax.Zone(0).rect.bottom == 120);
    for (int y = 2; y < 119; y++) // the ends of a stroke draw in by a line
        CHECK(fax.GetPixel(20, y) == 1);
    for (int y = 59; y < 64; y++)
        CHECK(fax.GetPixel(100, y) == (y == 61));
    for (int y = 1; y < 119; y++) { // whole, and hardly wider than it was
        int black = 0;
        for (int x = 125; x < 200; x++)
            black += fax.GetPixel(x, y);
        CHECK(black >= 2);
        CHECK(black <= 4);
    }
    REQUIRE(ImgFaxCorrection(fax.Handle()) == ZOV_OK);
    CHECK(fax.Height() == 120);

    CImage fine;
    REQUIRE(fine.Create({200, 60}, {200, 200}, 1));
    HIMG out = nullptr;
    CHECK(ImgStdFax(&fine, &out, 1) == ZOV_IMG_RESOLUTION);
}

TEST_CASE("a fax is known by its paper when the resolution is wrong")
{
    const struct {
        const char *what;
        SIZE size, claimed;
        bool corrected;
    } cases[] = {
        {"standard fax, converted", {1728, 1143}, {200, 200}, true},
        {"fine fax, converted", {1728, 2286}, {200, 200}, false},
        {"a scan with a fax's figures", {2480, 3508}, {200, 100}, false},
    };
    for (auto &c : cases) {
        CAPTURE(c.what);
        CImage page;
        REQUIRE(page.Create(c.size, c.claimed, 1));
        REQUIRE(ImgFaxCorrection(page.Handle()) == ZOV_OK);
        CHECK(page.Height() == (c.corrected ? 2 : 1) * c.size.cy);
        CHECK(page.XRes() == (c.corrected ? 204 : c.claimed.cx));
    }
}

TEST_CASE("functions that cannot do without a pointer refuse null")
{
    CImage page;
    fill_page(page, Bitmap(100, 50));
    tagZONE zone{};
    zone.rect = {0, 0, 100, 50};
    REQUIRE(page.InsertZone(0, &zone));
    HIMG image = page.Handle();
    void *reader = nullptr, *converter = nullptr;
    REQUIRE(ImgStartRead(image, nullptr, IMG_ROTATE_NO, &reader, nullptr) == ZOV_OK);
    REQUIRE(ImgStartConv({100, 50}, 1, {300, 300}, 0, &converter) == ZOV_OK);
    const ZOVERR codes[] = {
        ImgLineRead(reader, nullptr),
        ImgLineConv(converter, nullptr),
        ImgStartConv({100, 50}, 1, {300, 300}, 0, nullptr),
        ImgTransformPoints(nullptr, 1, image, 0),
        ImgLockBitmap(image, nullptr),
        ImgGetText(image, nullptr, nullptr),
        ImgGetPathName(image, nullptr, 0, nullptr),
        ImgAskSlope(image, nullptr),
        ImgDoPreproc(image, nullptr),
        ImgStartRead(image, nullptr, IMG_ROTATE_NO, nullptr, nullptr),
        ImgGetBinImg(image, nullptr),
        ImgConvert2Gray(image, nullptr),
        ImgStdFax(&page, nullptr, 1),
        TableGetCellInfo(image, 0, 0, nullptr),
        ImgPutArea(nullptr, nullptr, image, 0, 0, nullptr),
        ImgLoad(nullptr),
        ImgStopWrite(nullptr, nullptr),
        ImgBinarizeRect(image, nullptr, IMG_CONV_AUTO, 0, 0, 0, nullptr),
        ImgGetReconstAngle(nullptr),
        ImgCustomFilt9(image, nullptr),
    };
    for (const ZOVERR code : codes)
        CHECK(code == ZOV_NULL_POINTER);
    ImgStopRead(reader);
    StopConv(converter, nullptr);
    CHECK(!GetBinImg(nullptr, BIN_PLAIN));
}
