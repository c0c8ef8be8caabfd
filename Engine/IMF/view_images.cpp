// Pages with their views: from files, from the scanner, from the host.
#include <algorithm>
#include <atomic>
#include <cstring>
#include <fstream>
#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "Ground/guard.h"
#include "IMF/download.h"
#include "IMF/image_reader.h"
#include "IMF/scanner_source.h"
#include "IMG/answers.h"
#include "imf.h"
#include "imgproc.h"
#include "zovcore.h"
#include "zovfile.h"

struct tagDOWNLOAD : Download {
    using Download::Download;
};

namespace {

std::atomic<IMG_LOAD_CALLBACK> loadCallback{nullptr};

// What a host asks for, and gets.
struct Request {
    int32_t flags;
    void *data;
    IMG_VIEW_PROGRESS progress;
    HIMG *images;
    int32_t *count, *book;
    int32_t reported = 0;

    void stop_point_at(int32_t percent)
    {
        if (progress && progress(data, percent))
            throw tagZOVERR(ZovSetError(ZOV_STOPPED, 0, ""));
    }
    void report(int32_t percent)
    {
        if (percent >= reported + 5)
            stop_point_at(reported = percent);
    }
    void deliver(DownloadedPages pages)
    {
        *book = pages.isBook;
        *count = pages.recognition[1] ? 4 : 2;
        for (const int i : {0, 1}) {
            images[2 * i] = pages.recognition[i] ? pages.recognition[i].release()->Handle() : nullptr;
            images[2 * i + 1] = pages.view[i] ? pages.view[i].release()->Handle() : nullptr;
        }
    }
};

void refuse(ZOVERR code, int32_t detail) { throw tagZOVERR(ZovSetError(code, detail, "")); }

void check_page(SIZE size, SIZE resolution)
{
    for (const int32_t dots : {resolution.cx, resolution.cy})
        if (dots < 75 || dots > 600)
            refuse(ZOV_IMG_RESOLUTION, dots);
    for (const int32_t pixels : {size.cx, size.cy})
        if (pixels < 50 || pixels > 8400)
            refuse(ZOV_IMG_DIMENSIONS, pixels);
}

// The image gets a name, which forgets what was done to it; that is put back.
void set_origin(HIMG handle, const char *file, int32_t page)
{
    CImage *const image = handle ? CImage::CheckHandle(handle) : nullptr;
    if (!image)
        return;
    const int32_t slope = image->GetSlope(), inversion = image->GetInversion();
    const uint8_t turns = image->GetRotation(), side = image->GetBookSide();
    image->SetPathName(file, page);
    image->SetSlope(slope - image->GetSlope());
    image->SetRotation(uint8_t((turns - image->GetRotation()) & 3));
    image->SetInversion(inversion);
    image->SetBookSide(side);
}

// ---- from a file ----

struct FreeInfo {
    void operator()(PDFINFO *info) const { ImfFreePdfInfo(info); }
};
using Text = std::unique_ptr<PDFINFO, FreeInfo>;

bool has_letters(const PDFINFO *info)
{
    LETTER *letters = nullptr;
    uint32_t count = 0;
    return info && ImfGetTextFromPdfInfo(const_cast<PDFINFO *>(info), &letters, &count) == ZOV_OK && count > 0;
}

ZOVERR load_file(const char *file, int32_t number, Request &request)
{
    constexpr int32_t MOST_LOST = 50; // lines at the beginning: after them the page is handed out as far as it goes
    const std::unique_ptr<ImageReader> reader = open_reader(file, FT_DETECT);
    request.stop_point_at(10);
    const Page &page = reader->start_page(number);
    if (reader->type() == FT_GIF)
        request.flags |= VIEW_WHOLE;
    request.stop_point_at(20);
    request.reported = 20;
    const SIZE size{page.width, page.height}, resolution{page.xres, page.yres};
    check_page(size, resolution);

    const uint8_t *const palette = page.palette ? page.palette->data() : nullptr;
    Download download({size, resolution, page.bitsPerPixel, palette, int32_t(page.layout)},
                      choose_reduction(resolution, palette != nullptr, request.flags));
    std::vector<uint8_t> line(size_t(page.bytesPerLine) + 8);
    ZOVERR failure = ZOV_OK;
    for (int32_t i = 0; i < page.lines && !failure; ++i) {
        failure = reader->line(line.data());
        if (failure && i < MOST_LOST)
            return failure;
        if (!failure)
            download.line(line.data());
        request.report(20 + int32_t(int64_t(70) * i / page.lines));
    }

    Text text;
    bool isPrepared = false;
    if (reader->type() == FT_PDF) {
        PDFINFO *info = nullptr;
        ImfGetPdfInfo(file, number, &info);
        text.reset(info);
        isPrepared = has_letters(info);
        request.flags &= ~VIEW_BOOK;
    }
    request.deliver(download.finish(request.flags, {isPrepared, reader->type() == FT_VEDN}));
    set_origin(request.images[0], file, number);
    if (text)
        CImage::CheckHandle(request.images[0])->SetPdfInfo(text.release());
    request.stop_point_at(100);
    return failure;
}

// ---- from the host ----

ZOVERR load_from_host(Request &request)
{
    enum { OPEN = 0, NEXT = 1, GIVE_UP = 2 };
    const IMG_LOAD_CALLBACK callback = loadCallback;
    SIZE size{}, resolution{};
    int32_t depth = 0, layout = 0, lineBytes = 0, count = 0;
    uint8_t *lines = nullptr;
    const auto call = [&](int32_t what) {
        return callback(what, request.data, &size, &resolution, &depth, &layout, &lines, &lineBytes, &count);
    };
    if (const ZOVERR code = call(OPEN))
        return code;
    try {
        check_page(size, resolution);
        Download download({size, resolution, uint16_t(depth), nullptr, layout},
                          choose_reduction(resolution, false, request.flags));
        for (;;) {
            lines = nullptr;
            check_code(call(NEXT));
            if (!lines)
                break;
            const int64_t all = int64_t(count) * (layout & CONV_PLANE_LINES ? 3 : 1);
            for (int64_t i = 0; i < all; ++i)
                download.line(lines + i * lineBytes);
        }
        request.deliver(download.finish(request.flags, {}));
        return ZOV_OK;
    } catch (...) {
        call(GIVE_UP);
        throw;
    }
}

// ---- from the scanner ----

class ViewedPage : public ScannedPage {
public:
    explicit ViewedPage(Request &request) : request_(request) {}

    ZOVERR begin(const ScanImageDescriptor &image, int32_t layout) override
    {
        return guarded([&] {
            const auto dots = int32_t(image.resolution);
            const SIZE size{int32_t(image.pixelsPerLine), int32_t(image.lines)};
            check_page(size, {dots, dots});
            const auto depth = uint16_t(image.bitsPerSample * image.samplesPerPixel);
            download_ = std::make_unique<Download>(IncomingPage{size, {dots, dots}, depth, nullptr, layout},
                                                   choose_reduction({dots, dots}, false, request_.flags));
            return ZOV_OK;
        });
    }
    ZOVERR line(const uint8_t *pixels) override
    {
        return guarded([&] {
            download_->line(pixels);
            return ZOV_OK;
        });
    }
    ZOVERR end() override
    {
        return guarded([&] {
            request_.deliver(download_->finish(request_.flags, {}));
            request_.stop_point_at(100);
            return ZOV_OK;
        });
    }
    ZOVERR take_file(const char *name) override
    {
        return ImgLoadImage2(name, 0, uint32_t(request_.flags), request_.book, request_.images, request_.count,
                             request_.data, request_.progress);
    }
    ZOVERR report(int32_t percent, bool) override
    {
        return guarded([&] {
            if (percent == 0)
                request_.stop_point_at(0);
            else
                request_.report(percent);
            return ZOV_OK;
        });
    }

private:
    Request &request_;
    std::unique_ptr<Download> download_;
};

// The name with its last four characters counted up: "scan0199" becomes "scan0200".
std::string next_name(std::string name)
{
    for (size_t i = name.size(); i-- > 0 && i + 4 >= name.size();) {
        if (name[i] < '0' || name[i] > '9')
            continue;
        if (name[i] != '9') {
            ++name[i];
            break;
        }
        name[i] = '0';
    }
    return name;
}

// For whoever tests a scanner: where the folder has a counter file, every whole view is kept under the next name.
void keep_view(HIMG view)
{
    char folder[4096] = "";
    if (!view || ZovGetTmpPath(folder, sizeof folder) != ZOV_OK)
        return;
    const std::string place = folder + std::string("scannertest/"), counter = place + "scannertest.ini";
    std::fstream file(counter, std::ios::in | std::ios::out | std::ios::binary);
    if (!file)
        return;
    char text[33] = "";
    file.read(text, 32);
    std::string name = text;
    const auto isPlain = [](char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '-' || c == '_'; };
    name.resize(size_t(std::find_if(name.begin(), name.end(), [](char c) { return c > 0 && c < ' '; }) - name.begin()));
    if (name.empty() || !std::all_of(name.begin(), name.end(), isPlain))
        return;
    name = next_name(name);
    file.clear();
    file.seekp(0);
    file << name;
    ImfSave((place + name + ".tif").c_str(), FF_TIFNO, view, 0);
}

ZOVERR load_from_scanner(Request &request)
{
    ViewedPage page(request);
    const ScanResult result = scan_page(page, 256);
    if (result.error) // with its detail, where the page was refused
        return ZovGetLastError(nullptr, nullptr, 0) == result.error ? result.error
                                                                    : ZovSetError(result.error, 0, nullptr);
    if (result.status == VSC_STOPPED)
        return ZOV_STOPPED;
    if (result.status != VSC_OK)
        return ZovSetError(ZOV_SCANNER, int32_t(result.status), result.text.c_str());
    set_origin(request.images[0], nullptr, 0);
    if (request.flags & VIEW_WHOLE)
        keep_view(request.images[1]);
    return ZOV_OK;
}

} // namespace

HDOWNLOAD StartDownLoadImg(SIZE size, SIZE resolution, uint16_t bitsPerPixel, const uint8_t *palette, int32_t reduction,
                           int32_t flags)
{
    HDOWNLOAD download = nullptr;
    flat([&] {
        download = new tagDOWNLOAD({size, resolution, bitsPerPixel, palette, flags}, reduction);
        return ZOV_OK;
    });
    return download;
}

int32_t DownLoadImgLine(HDOWNLOAD download, const uint8_t *line)
{
    return download && flat([&] {
                           download->line(line);
                           return ZOV_OK;
                       }) == ZOV_OK;
}

int32_t StopDownLoadImg(HDOWNLOAD handle, int32_t flags, HIMG *recognition, HIMG *view)
{
    const std::unique_ptr<tagDOWNLOAD> download(handle);
    if (!download || !recognition || !view)
        return 0;
    HIMG images[4] = {};
    int32_t count = 0, book = 0;
    Request request{flags, nullptr, nullptr, images, &count, &book};
    const ZOVERR code = flat([&] {
        request.deliver(download->finish(flags, {}));
        return ZOV_OK;
    });
    for (const int i : {0, 1}) {
        recognition[i] = images[2 * i];
        view[i] = images[2 * i + 1];
    }
    return code == ZOV_OK;
}

void ImgSetImgLoadCallback(IMG_LOAD_CALLBACK callback) { loadCallback = callback; }

ZOVERR ImgLoadImage2(const char *file, int32_t page, uint32_t flags, int32_t *book, HIMG images[4], int32_t *count,
                     void *data, IMG_VIEW_PROGRESS progress)
{
    if (!book || !images || !count)
        return ZOV_NULL_POINTER;
    *book = *count = 0;
    std::fill_n(images, 4, nullptr);
    if (flags & VIEW_BOOK)
        flags |= VIEW_FIND_ROTATION;
    Request request{int32_t(flags), data, progress, images, count, book};
    const ZOVERR code = guarded([&] { // the last error keeps its detail
        if (file)
            return load_file(file, page, request);
        return loadCallback.load() ? load_from_host(request) : load_from_scanner(request);
    });
    if (code == ZOV_STOPPED) // what is finished already is not wanted any more
        for (HIMG *image = images; image < images + 4; ++image)
            if (*image)
                ImgFree(std::exchange(*image, nullptr));
    const bool isTold = code == ZOV_OK || ZovGetLastError(nullptr, nullptr, 0) == code;
    return isTold ? code : ZovSetError(code, 0, nullptr);
}

ZOVERR ImgLoadImage(const char *file, int32_t page, uint32_t flags, HIMG *recognition, HIMG *view, void *data,
                    IMG_VIEW_PROGRESS progress)
{
    if (!recognition || !view)
        return ZOV_NULL_POINTER;
    HIMG images[4] = {};
    int32_t book = 0, count = 0;
    const ZOVERR code = ImgLoadImage2(file, page, flags & ~uint32_t(VIEW_BOOK), &book, images, &count, data, progress);
    *recognition = images[0];
    *view = images[1];
    return code;
}

ZOVERR CreateViewAndOCRHimg(HIMG source, HIMG &recognition, HIMG &view)
{
    recognition = view = nullptr;
    return with_image(source, PageUse::READS, [&](CImage &image) -> ZOVERR {
        const BitmapLock lock(&image);
        if (!lock)
            return failure();
        const uint8_t *const palette = image.IsPalette() ? image.GetPaletteAddress() : nullptr;
        const int32_t layout = image.GetFormat() & IMG_FORMAT_BGR ? CONV_BGR : 0;
        Download download({image.Size(), image.Resolution(), image.BitsPerPixel(), palette, layout},
                          choose_reduction(image.Resolution(), palette != nullptr, 0));
        for (int32_t y = 0; y < image.Height(); ++y)
            download.line(image.GetLineAddress(y));
        DownloadedPages pages = download.finish(0, {});
        recognition = pages.recognition[0] ? pages.recognition[0].release()->Handle() : nullptr;
        view = pages.view[0] ? pages.view[0].release()->Handle() : nullptr;
        return ZOV_OK;
    });
}
