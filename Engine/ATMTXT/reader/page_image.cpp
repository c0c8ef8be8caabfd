// The picture of a recognised page, made again: its file is loaded as it lies, and what was done to the page before it
// was recognised is done again, so that places in the result file hold without any mapping. Uses only exported
// functions, since converter modules are built with it too.

#include <cstdlib>
#include <filesystem>

#include "atm.h"
#include "imf.h"
#include "img.h"
#include "imgapi.h"
#include "zovapi.h"
#include "zovcore.h"
#include "zovfile.h"

namespace {

constexpr size_t LONGEST_NAME = 4096;

struct Source {
    std::string file;
    int page;
};

// While it lives, files are loaded in the given way.
class Loading {
public:
    explicit Loading(int32_t mode)
    {
        ZovGetImgConvMode(&before_);
        ZovSetImgConvMode(mode);
    }
    ~Loading() { ZovSetImgConvMode(before_); }
    Loading(const Loading &) = delete;
    Loading &operator=(const Loading &) = delete;

private:
    int32_t before_ = IMG_CONV_NO;
};

// A file manager of the host's may know the image under another name.
std::string host_name(const std::string &file, const char *resultFile)
{
    uint32_t handle = 0;
    if (ZovOpen(resultFile, ZOV_READ, &handle) != ZOV_OK)
        return file;
    std::string name(LONGEST_NAME, '\0');
    const ZOVERR code = ZovUpdateImageFilename(handle, file.c_str(), name.data(), name.size());
    ZovClose(handle);
    return code == ZOV_OK ? name.c_str() : file;
}

// "*4096,100000" is a place in memory and "?94021847" an object: whoever wrote the file could put anything of this
// process into a document. A host may have called a file in memory so; what lies where the name says is memory that
// somebody is just reading.
bool is_address(const std::string &file)
{
    if ((file[0] != '*' && file[0] != '?') || file.find_first_not_of("0123456789,", 1) != std::string::npos)
        return false;
    void *data = nullptr;
    uint32_t size = 0;
    return ZovGetMemFilePtr(file.c_str(), &data, &size) != ZOV_OK ||
           reinterpret_cast<uintptr_t>(data) == std::strtoull(file.c_str() + 1, nullptr, 10);
}

// The name as it is, and in the result file's folder: hosts give names without folders, and files move together.
std::vector<std::string> possible_names(const std::string &file, const char *resultFile)
{
    const std::filesystem::path folder = std::filesystem::path(resultFile).parent_path();
    const std::string bare = file.substr(file.find_last_of("/\\") + 1);
    return {host_name(file, resultFile), folder / file, folder / bare};
}

// Coarse pages are recognised in one and a half times or twice their size.
bool is_enlarged(const IMG_INFO &file, const AtmPage &page)
{
    constexpr int INACCURACY = 2; // pixels, of halves and of turned pages
    for (const int halves : {3, 4}) {
        if (std::abs(file.width * halves / 2 - page.width) <= INACCURACY &&
            std::abs(file.height * halves / 2 - page.height) <= INACCURACY)
            return true;
    }
    return false;
}

// Scans in PDF files are recognised at another resolution than their own.
bool is_as_large_on_paper(const IMG_INFO &file, const AtmPage &page)
{
    const auto same = [&](int pixels, int resolution, int onPage) {
        return std::abs(int64_t(pixels) * page.resolution - int64_t(onPage) * resolution) <= 2 * resolution;
    };
    return same(file.width, file.xres, page.width) && same(file.height, file.yres, page.height);
}

ZOVERR change(HIMG &image, const SIZE *size, int bitsPerPixel)
{
    HIMG changed = nullptr;
    const ZOVERR code = ImgTransform(image, nullptr, size, uint16_t(bitsPerPixel), &changed);
    if (code == ZOV_OK) {
        ImgFree(image);
        image = changed;
    }
    return code;
}

ZOVERR clear(HIMG &image, const IMG_CLEARED &area)
{
    int32_t hasPalette = 0;
    ImgIsPalette(image, &hasPalette);
    if (hasPalette) // it may be without white or black
        if (const ZOVERR code = change(image, nullptr, 24))
            return code;
    CImage &page = *CImage::CheckHandle(image);
    if (area.page.cx < 1 || area.page.cy < 1)
        return ZOV_TXT_RESULT_FILE;
    const auto scaled = [](int place, int size, int before, int up) {
        return int((int64_t(place) * size + up * (before - 1)) / before);
    };
    const RECT rect = {scaled(area.rect.left, page.Width(), area.page.cx, 0),
                       scaled(area.rect.top, page.Height(), area.page.cy, 0),
                       scaled(area.rect.right, page.Width(), area.page.cx, 1),
                       scaled(area.rect.bottom, page.Height(), area.page.cy, 1)};
    const bool isZero = area.white == (page.BitsPerPixel() == 1);
    if (!(isZero ? page.ClearRect(&rect) : page.SetRect(&rect)))
        return GetImgErrorCode();
    return ImgSetPathName(image, nullptr, 0); // the file shows more
}

// What was cleared on the page is cleared again, at the same point of its way.
ZOVERR repeat_steps(HIMG &image, const AtmPage &page)
{
    IMG_PREPROC done{IMG_ROTATE_NO, 0, 0, 0};
    const auto more = [](int now, int before) { return int(int64_t(now) - before); }; // a damaged file may hold any
    const auto go_on_to = [&](const IMG_PREPROC &steps) {
        const IMG_PREPROC rest{IMG_ROTATE_NO + (more(steps.rotation, done.rotation) & 3), more(steps.slope, done.slope),
                               steps.faxCorrected && !done.faxCorrected, steps.inverted != done.inverted};
        done = steps;
        return ImgDoPreproc(image, &rest);
    };
    for (const IMG_CLEARED &area : page.cleared) {
        ZOVERR code = go_on_to(area.done);
        if (code == ZOV_OK)
            code = clear(image, area);
        if (code != ZOV_OK)
            return code;
    }
    return go_on_to({page.rotation, page.slope, page.fax, page.inversion});
}

// As it was recognised; an image of another size is not that page.
ZOVERR prepare(HIMG &image, const AtmPage &page, int bitsPerPixel, bool ownPixels)
{
    IMG_INFO info{};
    ZOVERR code = repeat_steps(image, page);
    if (code == ZOV_OK)
        code = ImgGetInfo(image, &info);
    if (code != ZOV_OK)
        return code;
    const bool sameSize = info.width == page.width && info.height == page.height;
    if (!sameSize && !is_enlarged(info, page) && !(ownPixels && is_as_large_on_paper(info, page)))
        return ZOV_TXT_PICTURE;
    if ((sameSize || ownPixels) && (!bitsPerPixel || info.bitsPerPixel == bitsPerPixel))
        return ZOV_OK;
    const SIZE size{page.width, page.height};
    return change(image, &size, bitsPerPixel);
}

ZOVERR load(const std::string &file, int number, const AtmPage &page, int bitsPerPixel, bool ownPixels, HIMG *image)
{
    HIMG loaded = nullptr;
    ZOVERR code = (ownPixels ? ImfLoadScan : ImfLoadPage)(file.c_str(), number, &loaded);
    if (!loaded)
        return code;
    code = prepare(loaded, page, bitsPerPixel,
                   ownPixels); // a damaged page comes as far as it could be read, as it did for recognition
    if (code == ZOV_OK)
        *image = loaded;
    else
        ImgFree(loaded);
    return code;
}

} // namespace

ZOVERR AtmLoadImage(const AtmPage &page, const char *resultFile, int bitsPerPixel, HIMG *image, bool ownPixels)
{
    *image = nullptr;
    Source sources[] = {{page.original, page.originalPage}, {page.file, page.page}};
    if (bitsPerPixel == 1)
        std::swap(sources[0], sources[1]);
    const Loading loading(bitsPerPixel == 8 ? IMG_CONV_GRAY : IMG_CONV_NO);
    ZOVERR first = ZOV_OK;
    for (const Source &source : sources) {
        if (source.file.empty() || is_address(source.file))
            continue;
        for (const std::string &name : possible_names(source.file, resultFile)) {
            ZOVERR code = load(name, source.page, page, bitsPerPixel, ownPixels, image);
            if (code != ZOV_OK && ownPixels) // a picture that covers a part of its page
                code = load(name, source.page, page, bitsPerPixel, false, image);
            if (code == ZOV_OK)
                return ZOV_OK;
            first = first ? first : code;
        }
    }
    return first ? first : ZOV_TXT_PICTURE;
}
