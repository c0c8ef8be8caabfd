// The module's entries.

#include <cstring>
#include <fontconfig/fontconfig.h>
#include <new>
#include <unistd.h>

#include "letters.h"
#include "zovcore.h"
#include "zovfile.h"

namespace {

template <class Call>
int32_t answered(const Call &call) noexcept
{
    try {
        return int32_t(call());
    } catch (tagZOVERR code) {
        return int32_t(code);
    } catch (const std::bad_alloc &) {
        return ZOV_NO_MEMORY;
    } catch (...) {
        return ZOV_FAULT;
    }
}

// Does something with an open document, alone.
template <class Call>
int32_t with_document(const void *handle, const Call &call) noexcept
{
    return answered([&]() -> ZOVERR {
        const std::shared_ptr<Document> document = find_document(handle);
        if (!document)
            throw ZOV_PARAMETER;
        const DocumentLock lock(document->mutex);
        call(*document);
        return ZOV_OK;
    });
}

// ---- drawing a page ----

struct Request {
    CALLBACK_BLOCK callbacks{};
    std::string path;
    int32_t resolution = 300, page = 0, top = 0, lines = 0; // 0: a scan's own; all
    bool inColour = true;
};

thread_local Request request;

int32_t draw(Request &wanted)
{
    PDFPAGESINK &sink = *wanted.callbacks.sink;
    const Document::Stop stop = [&wanted] { return wanted.callbacks.stop && wanted.callbacks.stop() != 0; };
    std::shared_ptr<Document> document; // outlives its lock, also where nobody else holds it any more
    DocumentLock lock;
    document = borrow_document(wanted.path.c_str(), lock);
    const auto page = uint32_t(wanted.page - 1);
    const SIZE size = document->start_page(page, wanted.resolution == 0, wanted.top > 0, stop);
    sink.width = size.cx;
    sink.height = size.cy;
    sink.resolution = document->resolution().cx;
    sink.resolutionDown = document->resolution().cy;
    sink.divisor = 1;
    sink.samples = wanted.inColour ? 3 : 1;
    sink.sampleBits = 8;
    if (!sink.calls->SinkStart(&sink, 0))
        return ZOV_OK;
    document->draw(wanted.top, wanted.lines ? wanted.lines : size.cy - wanted.top, sink.samples,
                   [&sink](const uint8_t *line) { return sink.calls->SinkLine(&sink, line) != 0; });
    return sink.calls->SinkStop(&sink) ? ZOV_OK : ZOV_IMF_LINE;
}

} // namespace

extern "C" {

ZOVAPI int32_t PdInit() { return access(program_path().c_str(), X_OK) == 0 ? ZOV_OK : ZOV_MODULE_LOAD; }

ZOVAPI int32_t PdQuit()
{
    close_all_documents();
    return ZOV_OK;
}

ZOVAPI int32_t PdIsPDF(const char *path)
{
    uint32_t file = 0, done = 0;
    if (ZovOpen(path, ZOV_READ, &file) != ZOV_OK)
        return ZOV_IMF_NO_FILE;
    char head[8] = "";
    const ZOVERR code = ZovRead(file, head, sizeof head, &done);
    ZovClose(file);
    return code == ZOV_OK && done == sizeof head && BeginsAsPdf(head) ? ZOV_OK : ZOV_IMF_FORMAT;
}

ZOVAPI int32_t PdGetPageCount(const char *path, uint32_t *count)
{
    return answered([&] {
        std::shared_ptr<Document> document;
        DocumentLock lock;
        document = borrow_document(path, lock);
        *count = document->page_count();
        return ZOV_OK;
    });
}

ZOVAPI int32_t PdOpen(const char *path, HPDF *handle)
{
    return answered([&] {
        *handle = nullptr;
        *handle = reinterpret_cast<HPDF>(open_document(path).get());
        return ZOV_OK;
    });
}

ZOVAPI int32_t PdClose(HPDF handle)
{
    return answered([&] { return close_document(handle) ? ZOV_OK : ZOV_PARAMETER; });
}

ZOVAPI int32_t PdGetLetters(HPDF handle, uint32_t page, LETTER **letters, uint32_t *count)
{
    return with_document(handle, [&](Document &document) {
        document.lastText = document.text(page);
        document.letters = letter_records(document.lastText);
        *letters = document.letters.data();
        *count = uint32_t(document.letters.size());
    });
}

ZOVAPI int32_t PdGetFonts(HPDF handle, void **fonts, uint32_t *count, uint32_t *flag)
{
    return with_document(handle, [&](Document &document) {
        const std::vector<PDFFONT> records = font_records(document.lastText);
        *fonts = nullptr;
        *count = uint32_t(records.size());
        *flag = 0;
        if (records.empty())
            return;
        *fonts = ZovMemAlloc(ZOV_MEM_PLAIN, records.size() * sizeof(PDFFONT));
        if (!*fonts)
            throw ZOV_NO_MEMORY;
        std::memcpy(*fonts, records.data(), records.size() * sizeof(PDFFONT));
        for (const PDFFONT &font : records)
            *flag |= !font.embedded;
    });
}

ZOVAPI int32_t PdGetMatchedFontFile(HPDF, const char *font, char *file, uint32_t size, uint32_t, uint32_t *flag)
{
    FcPattern *const wish = FcNameParse(reinterpret_cast<const FcChar8 *>(font));
    FcResult result = FcResultNoMatch;
    FcPattern *match = nullptr;
    FcChar8 *name = nullptr;
    if (wish) {
        FcConfigSubstitute(nullptr, wish, FcMatchPattern);
        FcDefaultSubstitute(wish);
        match = FcFontMatch(nullptr, wish, &result);
    }
    const bool found = match && FcPatternGetString(match, FC_FILE, 0, &name) == FcResultMatch &&
                       std::strlen(reinterpret_cast<char *>(name)) < size;
    if (size)
        std::strcpy(file, found ? reinterpret_cast<char *>(name) : "");
    *flag = !found;
    if (match)
        FcPatternDestroy(match);
    if (wish)
        FcPatternDestroy(wish);
    return ZOV_OK;
}

ZOVAPI void K7_DLL_Init(CALLBACK_BLOCK *callbacks)
{
    request = {};
    request.callbacks = *callbacks;
}

ZOVAPI void K7_DLL_Passarg(const char *argument)
{
    answered([&] {
        if (request.path.empty()) {
            request.path = argument;
            return ZOV_OK;
        }
        if (std::strcmp(argument, "/gray") == 0)
            request.inColour = false;
        const struct {
            const char *name;
            int32_t &value;
        } numbers[] = {
            {"/r=", request.resolution}, {"/from=", request.page}, {"/top=", request.top}, {"/lines=", request.lines}};
        for (const auto &number : numbers) {
            if (std::strncmp(argument, number.name, std::strlen(number.name)) == 0)
                number.value = std::atoi(argument + std::strlen(number.name));
        }
        return ZOV_OK;
    });
}

ZOVAPI int32_t K7_DLL_Do()
{
    return answered(
        [] { return request.path.empty() || !request.callbacks.sink ? int32_t(ZOV_PARAMETER) : draw(request); });
}

} // extern "C"
