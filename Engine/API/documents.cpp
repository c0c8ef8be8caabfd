// Result files, the documents made of them, and the text of a document in memory.
#include <atomic>
#include <memory>
#include <mutex>
#include <string>

#include "API/open_things.h"
#include "Ground/guard.h"
#include "Ground/latest_of_threads.h"
#include "Ground/page_statistics.h"
#include "Ground/page_turns.h"
#include "Ground/temporary_file.h"
#include "ocr.h"
#include "zovapi.h"

namespace {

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
