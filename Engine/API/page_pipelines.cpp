// Whole pages in one call, from the thread's image source to a document.
#include <optional>
#include <string>

#include "API/prepared_pages.h"
#include "Ground/guard.h"
#include "Ground/job_worker.h"
#include "Ground/temporary_file.h"
#include "Ground/whole_file.h"
#include "Platform/files.h"
#include "file_state.h"
#include "ocr.h"
#include "scandrv.h"
#include "zovapi.h"

namespace {

constexpr uint32_t FORMS_LEVEL = 3; // output levels from here on belong to the form-template module

// The page was read, though nothing or not everything on it could be.
bool is_read(ZOVERR code)
{
    return code == ZOV_OK || code == ZOV_OCR_NO_TEXT || code == ZOV_OCR_STOPPED || code == ZOV_OCR_NO_ZONES;
}

// A file that was cut short is a failure also when the document has all that could be read.
ZOVERR process_page(const char *document, const char *zones)
{
    const ReadyPage page = PageSource(zones).next();
    if (page.code != ZOV_OK)
        return page.code;
    const ZOVERR code = ZovRecognize(page.image, nullptr); // starts a new result
    if (code != ZOV_OK && code != ZOV_OCR_STOPPED)
        return page.damage ? page.damage : code;
    const ZOVERR converted = ZovConvert2Doc(nullptr, document); // the thread's own as long as the page is there
    return converted ? converted : page.damage;
}

ZOVERR ask_feeder(bool &more)
{
    int32_t feeder = VSC_FEEDER_EMPTY;
    const ZOVERR code = ZovGetScanADF(&feeder);
    more = feeder == VSC_FEEDER_MORE;
    return code;
}

// Tells another sheet in a file of the same name; empty when there is none.
std::string sheet_in(const std::string &file)
{
    std::string sheet;
    if (file[0] == '*') // in memory
        read_whole_file(file, sheet);
    else if (sheet = file_state(file); !sheet.empty())
        sheet += ' ' + std::to_string(platform::file_id(file).number);
    return sheet;
}

// The page that the thread loads next.
struct NextPage {
    std::string file, sheet;
    int32_t page = 0;
    NextPage()
    {
        char name[1024] = "";
        ZovGetImgFileName(name, sizeof name);
        ZovGetImgFilePage(&page);
        file = name;
        sheet = sheet_in(file);
    }
    // A host may have put the file away.
    bool is_another(const NextPage &before) const
    {
        return file != before.file || page != before.page || (!sheet.empty() && sheet != before.sheet);
    }
};

// Every page of the source goes into the result file. A page that cannot be read ends the work; `done` tells how many
// were read before, and `damage` why something may be missing on them.
ZOVERR read_pages(const char *resultFile, PROC_CALLBACKFN callback, const char *zones, int &done, ZOVERR &damage)
{
    const size_t ahead = callback ? 1 : 3; // more would have to be ready before the host is called
    int32_t source = IMG_SOURCE_FILE;
    ZovGetImgSource(&source);
    PageSource pages(zones);
    for (;;) {
        ZOVERR code;
        bool read = false;
        {
            const ReadyPage page = pages.next();
            code = page.code;
            damage = damage ? damage : page.damage;
            if (code == ZOV_OK) {
                pages.work_ahead(ahead);
                code = ZovRecognize(page.image, resultFile);
                read = is_read(code);
            }
        }
        done += read && code != ZOV_OCR_NO_ZONES;                             // blank ones alone make no document
        const bool ended = source == IMG_SOURCE_FILE && code == ZOV_IMF_PAGE; // the last page was the one before
        if (!read && !ended)
            return code;
        bool more = source == IMG_SOURCE_FILE && read;
        if (source == IMG_SOURCE_SCANNER)
            if (code = ask_feeder(more); code)
                return code;
        if (callback)
            pages.wait();
        std::optional<NextPage> last;
        if (ended)
            last.emplace();
        if (callback)
            in_host_thread([&] { more = callback(more); });
        if (!more)
            return ZOV_OK;
        if (ended && !NextPage().is_another(*last)) // a host that wants more after the last page has chosen another one
            return ZOV_OK;
    }
}

ZOVERR process_pages(const char *document, PROC_CALLBACKFN callback, const char *zones)
{
    const TemporaryFile result("UT");
    if (result.name().empty())
        return ZovSetError(ZOV_FILE_NO_TEMP_NAME, 0, "");
    int done = 0;
    ZOVERR damage = ZOV_OK;
    char file[1024] = "";
    ZovGetImgFileName(file, sizeof file);
    const ZOVERR code = read_pages(result.name().c_str(), callback, zones, done, damage);
    if (!done && !damage)
        return code == ZOV_OK ? ZovSetError(ZOV_OCR_NO_TEXT, 0, "") : code;
    const ZOVERR converted = done ? ZovConvert2Doc(result.name().c_str(), document) : ZOV_OK;
    return code ? ZovSetError(code, 0, zones) : converted ? converted : damage ? ZovSetError(damage, 0, file) : ZOV_OK;
}

// ---- forms ----

struct FormRequest {
    const char *image, *document;
};
using FormEntry = ZOVERR(int32_t, FormRequest *, PROC_CALLBACKFN, HCHK, const char *);

ZOVERR process_forms(const char *document, PROC_CALLBACKFN callback, const char *zones)
{
    char home[4096] = "";
    ZovGetHomePath(home, sizeof home);
    if (!platform::can_access(std::string(home) + "QV" ZOV_MODULE_FORMS, platform::EXISTS))
        return ZOV_NOT_LOADED;
    HDYNMODULE module = nullptr;
    if (const ZOVERR code = ZovLoadInternalModule(ZOV_MODULE_FORMS, &module))
        return code;
    FormEntry *entry = nullptr;
    ZOVERR code = ZovBindEntry(module, "mbt_main", entry);
    if (code == ZOV_OK) {
        int32_t source = 0;
        char name[1024] = "";
        ZovGetImgSource(&source);
        ZovGetImgFileName(name, sizeof name);
        OcrSpellSetupHCHK(0);
        HCHK check = nullptr;
        OcrGetActualHCHK(&check);
        FormRequest request{source == IMG_SOURCE_FILE ? name : nullptr, document};
        code = guarded([&] { return entry(FORMS_LEVEL, &request, callback, check, zones); });
    }
    ZovFreeModule(module);
    return code;
}

} // namespace

ZOVERR ZovProcessPage(const char *document, const char *zones)
{
    ZovTrace(TRACE_LINE, "ZovProcessPage(LPCSTR = %s, LPCSTR = %s)\n", TraceStr(document), TraceStr(zones));
    if (!document)
        return TraceReturn(ZOV_PARAMETER);
    return TraceReturn(ZovSetError(guarded([&] { return process_page(document, zones); }), 0, ""));
}

ZOVERR ZovProcessPages(const char *document, PROC_CALLBACKFN callback, const char *zones)
{
    ZovTrace(TRACE_LINE, "ZovProcessPages(LPCSTR = %s,PROC_CALLBACKFN * = %p, LPCSTR pTemplate= %p)\n",
             TraceStr(document), reinterpret_cast<void *>(callback), zones);
    if (!document)
        return TraceReturn(ZOV_PARAMETER);
    uint32_t level = 0;
    OcrGetOutputLevel(&level);
    return TraceReturn(guarded([&] {
        return level >= FORMS_LEVEL ? process_forms(document, callback, zones)
                                    : process_pages(document, callback, zones);
    }));
}
