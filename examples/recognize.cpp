// recognize IMAGE DOCUMENT: reads every page of an image file and writes one document.
//
// This is all that a host program has to do: start the library, load a page, prepare it, find its zones, recognise
// it into a result file, and at the end make the document of that file.

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <unistd.h>

#include "imf.h"
#include "resolution.h"
#include "zovapi.h"

namespace {

const struct {
    const char *ending, *format;
} FORMATS[] = {{".txt", "Text - Standard"}, {".html", "HTML 4.0"}, {".htm", "HTML 4.0"}};

const char *format_for(const std::string &document)
{
    for (const auto &known : FORMATS) {
        const size_t length = std::strlen(known.ending);
        if (document.size() > length && document.compare(document.size() - length, length, known.ending) == 0)
            return known.format;
    }
    return nullptr;
}

std::string reason(ZOVERR code)
{
    char text[512] = "";
    ZovGetErrorText(code, text, sizeof(text));
    return text;
}

// What the user can do when a page cannot be read.
const char *advice(ZOVERR code)
{
    switch (code) {
    case ZOV_IMF_UNSUPPORTED:
    case ZOV_IMF_TYPE: return "Save it as PNG and try again.";
    case ZOV_FILE_READ:
    case ZOV_IMF_READ:
    case ZOV_IMF_LINE:
    case ZOV_IMF_TAG: return "The file is damaged or incomplete; get it anew.";
    case ZOV_IMF_FORMAT: return "TIFF, PNG, JPEG, BMP, GIF and PCX files are read.";
    default: return "";
    }
}

int pageNow = 0, pageCount = 1;

// Called while the library works; an answer other than 0 would stop it.
ZOVERR show_progress(PROGRESSMONITOR *progress)
{
    static const char *const steps[] = {"loading", "", "straightening", "finding text", "reading", "reading"};
    if (progress->process < 6 && steps[progress->process][0])
        std::fprintf(stderr, "\rPage %d of %d: %s %u%%   ", pageNow, pageCount, steps[progress->process],
                     progress->percent);
    return ZOV_OK;
}

// Starts the library; it runs without modules that this program does not need.
bool start_library()
{
    const ZOVERR code = ZovInit(0);
    if (code != ZOV_OK && code != ZOV_INIT_WARNING) {
        std::fprintf(stderr, "The library does not start: %s\n", reason(code).c_str());
        return false;
    }
    const struct {
        int module;
        const char *name;
    } needed[] = {{MODULE_CORE, "recognition engine"}, {MODULE_SPELL, "word check"}, {MODULE_TXT, "document output"}};
    ModuleInfoRecord *modules = nullptr;
    int32_t count = 0;
    ZovGetModulesInfo(&modules, &count);
    bool complete = true;
    for (const auto &part : needed) {
        if (part.module >= count || modules[part.module].version < 1) {
            std::fprintf(stderr, "The %s is missing or does not start.\n", part.name);
            complete = false;
        }
    }
    ImfEL(1); // GIF and LZW pages are read only when the host asks for it
    ZovSetImgSource(IMG_SOURCE_FILE);
    ZovSetImgConvMode(IMG_CONV_GRAY); // text needs no colours, and they take three times the memory
    return complete;
}

// Adds one page to the result file.
ZOVERR recognize_page(const char *file, int page, const char *resultFile)
{
    HIMG image = nullptr;
    ZOVERR code = ZovLoadImgFilePage(file, page, &image);
    if (code == ZOV_OK)
        code = correct_resolution(&image);
    if (code == ZOV_OK)
        code = ZovPreprocessImg(image);
    if (code == ZOV_OK)
        code = ZovLocateZones(image, nullptr);
    if (code == ZOV_OK)
        code = ZovRecognize(image, resultFile);
    if (image)
        ZovFreeImg(image);
    return code;
}

int make_document(const char *file, const char *document, const char *format, const char *resultFile)
{
    ZOVERR code = ZovGetImgFilePageCount(file, &pageCount);
    if (code != ZOV_OK) {
        std::fprintf(stderr, "%s cannot be read as an image: %s. %s\n", file, reason(code).c_str(), advice(code));
        return 1;
    }
    const bool terminal = isatty(STDERR_FILENO);
    if (terminal)
        ZovSetCBProgMon(show_progress);
    int pagesWithText = 0;
    for (pageNow = 1; pageNow <= pageCount; ++pageNow) {
        code = recognize_page(file, pageNow - 1, resultFile);
        if (terminal)
            std::fprintf(stderr, "\r%60s\r", "");
        if (code == ZOV_OK) {
            ++pagesWithText;
        } else if (code != ZOV_OCR_NO_TEXT && code != ZOV_OCR_NO_ZONES) {
            std::fprintf(stderr, "Page %d of %s: %s. %s\n", pageNow, file, reason(code).c_str(), advice(code));
            return 1;
        }
    }
    if (pagesWithText == 0) {
        std::fprintf(stderr, "There is no text in %s; no document was written.\n", file);
        return 1;
    }
    code = ZovSetTextFormat(format);
    if (code == ZOV_OK)
        code = ZovConvert2Doc(resultFile, document);
    if (code != ZOV_OK) {
        std::fprintf(stderr, "%s cannot be written: %s\n", document, reason(code).c_str());
        return 1;
    }
    return 0;
}

} // namespace

int main(int argc, char **argv)
{
    const char *format = argc == 3 ? format_for(argv[2]) : nullptr;
    if (!format) {
        std::fprintf(stderr,
                     "Usage: recognize IMAGE DOCUMENT\nThe document's ending tells its format: .txt or .html\n");
        return 2;
    }
    if (access(argv[1], R_OK) != 0) {
        std::perror(argv[1]);
        return 1;
    }
    if (!start_library())
        return 1;
    const char *folder = std::getenv("TMPDIR");
    std::string resultFile = std::string(folder ? folder : "/tmp") + "/recognizeXXXXXX";
    const int descriptor = mkstemp(resultFile.data());
    int status = 1;
    if (descriptor < 0) {
        std::perror(resultFile.c_str());
    } else {
        close(descriptor);
        status = make_document(argv[1], argv[2], format, resultFile.c_str());
        unlink(resultFile.c_str());
    }
    ZovQuit();
    return status;
}
