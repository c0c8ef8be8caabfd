// Recognition of a page, its letters, and the document made of them.
#include <atomic>
#include <memory>

#include "API/answers.h"
#include "API/open_things.h"
#include "API/state.h"
#include "Ground/guard.h"
#include "Ground/latest_of_threads.h"
#include "Ground/page_statistics.h"
#include "Ground/temporary_file.h"
#include "ocr.h"

namespace {

constexpr int32_t FAULT_PLACE = 17;

// Tells what came first.
uint64_t next_moment()
{
    static std::atomic<uint64_t> moments{0};
    return ++moments;
}

// The document of a conversion into memory.
struct DocumentText {
    void *text = nullptr;
    uint32_t length = 0;
    const uint64_t begun = next_moment();
    std::atomic<uint64_t> taken{0}; // by the host

    DocumentText() = default;
    ~DocumentText() { ZovMemFree(text); }
    DocumentText(const DocumentText &) = delete;
    DocumentText &operator=(const DocumentText &) = delete;
};
using DocumentTexts = LatestOfThreads<DocumentText>;

// One recognition at a time; taken() is false while another runs.
class BusyFlag {
public:
    BusyFlag() : taken_(!api_state().busy->exchange(true)) {}
    ~BusyFlag()
    {
        if (taken_)
            *api_state().busy = false;
    }
    bool taken() const { return taken_; }

private:
    bool taken_;
};

uint32_t less(uint32_t time, uint32_t part) { return time > part ? time - part : 0; }

// Recognition counts on a copy of the record; the host's callbacks are no part of its times.
ZOVERR recognize(HIMG image, const char *resultFile)
{
    STATISTIC counted;
    ZovGetStatistics(&counted);
    uint32_t hostBefore = host_times().recognition;
    ZOVERR code = guarded([&] { return OcrRecognize(image, resultFile, &counted, 0); });
    uint32_t host = host_times().recognition - hostBefore;
    counted.recognitionTime = less(counted.recognitionTime, host);
    counted.conversionTime = less(counted.conversionTime, host);
    PageStatistics &page = page_statistics();
    std::lock_guard lock(page.mutex);
    counted.loadTime = page.record.loadTime;
    counted.preprocessTime = page.record.preprocessTime;
    counted.zoneTime = page.record.zoneTime;
    page.record = counted;
    return code;
}

// Reads a whole file into a block of the program allocator.
ZOVERR read_document(const char *file, void **text, uint32_t *length)
{
    uint32_t handle, size = 0;
    ZOVERR code = ZovOpen(file, ZOV_READ, &handle);
    if (code != ZOV_OK)
        return code;
    code = ZovGetFileSize(handle, &size);
    if (code == ZOV_OK && size) {
        *text = ZovMemAlloc(ZOV_MEM_PLAIN, size);
        code =
            *text ? ZovRead(handle, *text, size, length) : ZovSetError(ZOV_NO_MEMORY, static_cast<int32_t>(size), "");
    }
    ZovClose(handle);
    return code;
}

ZOVERR convert(const char *resultFile, const char *document)
{
    PhaseClock clock(host_times().recognition);
    ZOVERR code = OcrConvert2Doc(resultFile, document);
    std::lock_guard lock(page_statistics().mutex);
    page_statistics().record.conversionTime += clock.elapsed();
    return code;
}

// In a folder of its own: some formats write further files beside the document.
ZOVERR convert_into_memory(const char *resultFile)
{
    DocumentTexts::instance().keep(nullptr);
    const TemporaryFolder folder("ftk");
    if (folder.name().empty())
        return ZovSetError(ZOV_FILE_NO_TEMP_NAME, 0, "");
    const std::string target = folder.name() + "/text.doc";
    const auto kept = std::make_shared<DocumentText>();
    const ZOVERR code = convert(resultFile, target.c_str());
    if (code != ZOV_OK && code != ZOV_TXT_PICTURE) // a missing picture costs no text
        return code;
    int32_t detail = 0;
    char about[512] = "";
    const ZOVERR told = ZovGetLastError(&detail, about, sizeof about); // letters that the document lacks
    // The text of an electronic book lies beside the list of what it holds.
    const std::string book = target + ".html";
    int32_t missing = 0;
    ZovAccess(book.c_str(), &missing);
    const ZOVERR read = read_document((missing ? target : book).c_str(), &kept->text, &kept->length);
    DocumentTexts::instance().keep(kept);
    if (read != ZOV_OK)
        return read;
    ZovSetError(told, detail, about);
    return code;
}

} // namespace

void free_document_texts()
{
    for (const std::shared_ptr<DocumentText> &text : DocumentTexts::instance().all())
        DocumentTexts::instance().forget(text);
}

ZOVERR ZovRecognize(HIMG image, const char *resultFile)
{
    ZovTrace(TRACE_LINE, "ZovRecognize(HIMG = %p, LPCSTR = %s)\n", image, TraceStr(resultFile));
    const LongCall call;
    if (call.refusal())
        return TraceReturn(call.refusal());
    if (!api_state().initialised)
        return ZOV_ALREADY_INIT;
    BusyFlag busy;
    if (!busy.taken()) {
        ZovTrace(TRACE_LINE, "ZovBusy\n");
        return ZOV_BUSY;
    }
    ZovSetError(ZOV_OK, 0, "");
    ZOVERR code = recognize(image, resultFile);
    if (code == ZOV_FAULT) {
        int32_t detail = 0;
        ZovGetLastError(&detail, nullptr, 0);
        Zov2SetGPFFlag(FAULT_PLACE);
        OcrReset();
        ZovSetError(ZOV_FAULT, detail, nullptr);
    }
    return TraceReturn(code);
}

ZOVERR ZovAbortProcess(void)
{
    ZovTrace(TRACE_LINE, "ZovAbortProcess(void)\n");
    return TraceReturn(OcrAbort());
}

ZOVERR ZovClearBusy(void)
{
    ZovTrace(TRACE_LINE, "ZovClearBusy(void)\n");
    *api_state().busy = false;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovSetTimeOut(int32_t milliseconds)
{
    ZovTrace(TRACE_LINE, "ZovSetTimeOut(TimeOut=%d);\n", milliseconds);
    api_state().preprocessTimeOut = milliseconds;
    return OcrSetRMTimeOut(milliseconds);
}

ZOVERR ZovGetTimeOut(int32_t *milliseconds)
{
    ZovTrace(TRACE_LINE, "ZovGetTimeOut(pTimeOut=%p);\n", milliseconds);
    ZOVERR code = OcrGetRMTimeOut(milliseconds);
    if (milliseconds)
        ZovTrace(TRACE_LINE, "*pTimeOut=%d", *milliseconds);
    return code;
}

ZOVERR ZovGetLetters(HIMG image, LETTER **letters, int32_t *count)
{
    ZovTrace(TRACE_LINE, "ZovGetLetters(HIMG = %p,LPLETTER * = %p,long * = %p)\n", image, letters, count);
    return TraceReturn(OcrGetLettersU(image, letters, count));
}

ZOVERR ZovGetLettersI(HIMG image, LETTER **letters, int32_t *count)
{
    ZovTrace(TRACE_LINE, "ZovGetLettersI(HIMG = %p,LPLETTER * = %p,long * = %p)\n", image, letters, count);
    return TraceReturn(OcrGetLetters(image, letters, count));
}

ZOVERR ZovPutLetters(HIMG image, const LETTER *letters, int32_t count)
{
    ZovTrace(TRACE_LINE, "ZovPutLetters(HIMG = %p,LPLETTER = %p,long = %d)\n", image, letters, count);
    return TraceReturn(OcrPutLettersU(image, letters, count));
}

ZOVERR ZovFreeLetters(HIMG image, LETTER *letters)
{
    ZovTrace(TRACE_LINE, "ZovFreeLetters(HIMG = %p,LPLETTER = %p)\n", image, letters);
    return TraceReturn(OcrFreeLettersU(image, letters));
}

ZOVERR ZovFreeRecognitionData(HIMG image)
{
    ZovTrace(TRACE_LINE, "ZovFreeRecognitionData(HIMG = %p)\n", image);
    return TraceReturn(OcrReleaseLetters(image));
}

ZOVERR ZovGetLetters2(HIMG, void **, int32_t *) { return ZOV_OK; }

ZOVERR ZovReleaseLetters2(HIMG) { return ZOV_OK; }

ZOVERR ZovWriteRDFile(HIMG image, const char *file)
{
    if (!image)
        return ZovSetError(ZOV_PARAMETER, 0, "ZovWriteRDFile");
    ZovTrace(TRACE_LINE, "ZovWriteRDFile(HIMG = %p,LPCSTR = %s)\n", image, TraceStr(file));
    return TraceReturn(OcrWriteAtm(image, file));
}

ZOVERR ZovConvert2Doc(const char *resultFile, const char *document)
{
    ZovTrace(TRACE_LINE, "ZovConvert2Doc(LPCSTR = %s, LPCSTR = %s);\n", TraceStr(resultFile), TraceStr(document));
    ZovSetError(ZOV_OK, 0, "");
    if (!document)
        return TraceReturn(ZovSetError(ZOV_PARAMETER, 0, "ZovConvert2Doc"));
    const LongCall call;
    if (call.refusal())
        return TraceReturn(call.refusal());
    bool intoMemory = document[0] == '.' && !document[1];
    return TraceReturn(
        guarded([&] { return intoMemory ? convert_into_memory(resultFile) : convert(resultFile, document); }));
}

ZOVERR ZovGetText(void **text, uint32_t *length)
{
    ZovTrace(TRACE_LINE, "ZovGetText(LPVOID * = %p,DWORD * = %p);\n", text, length);
    if (!text || !length)
        return TraceReturn(ZOV_NULL_POINTER);
    // A host that has its own text already may ask for it again, or for one that another thread has made since.
    const std::shared_ptr<DocumentText> own = DocumentTexts::instance().own(), last = DocumentTexts::instance().last();
    const bool isOld = !own || (own->taken && last && last->begun > own->taken);
    const std::shared_ptr<DocumentText> &held = isOld ? last : own;
    if (held && !held->taken)
        held->taken = next_moment();
    *text = held ? held->text : nullptr;
    *length = held ? held->length : 0;
    ZovTrace(TRACE_LINE, "*ppTxt=%p, *pLength=%u;\n", *text, *length);
    return TraceReturn(ZovSetError(ZOV_OK, 0, ""));
}

ZOVERR ZovFreeText(void)
{
    ZovTrace(TRACE_LINE, "ZovFreeText();\n");
    DocumentTexts::instance().keep(nullptr);
    return TraceReturn(ZovSetError(ZOV_OK, 0, ""));
}

ZOVERR ZovGetStatistics(STATISTIC *statistic)
{
    ZovTrace(TRACE_LINE, "ZovGetStatistics(LPSTATISTIC = %p)\n", statistic);
    if (!statistic)
        return TraceReturn(ZOV_NULL_POINTER);
    std::lock_guard lock(page_statistics().mutex);
    *statistic = page_statistics().record;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovPutStatistics(const STATISTIC *statistic)
{
    if (!statistic)
        return ZOV_NULL_POINTER;
    std::lock_guard lock(page_statistics().mutex);
    page_statistics().record = *statistic;
    return ZOV_OK;
}
