// Settings of documents: their format, and what is kept of the page's look.
#include "API/output_settings.h"

#include <mutex>

#include "API/answers.h"
#include "Platform/locks.h"
#include "ocr.h"
#include "zovapi.h"

namespace {

struct OutputSettings {
    platform::Mutex mutex;
    bool known = false;
    uint32_t level = 0;
    OUTDOCUMENT document{};
    OUTPARAGRAPH paragraph{};
    OUTCHARACTER character{};
    OUTMARK mark{};
};

OutputSettings &at_start()
{
    static OutputSettings &settings = *new OutputSettings;
    return settings;
}

} // namespace

void remember_output_settings()
{
    OutputSettings &settings = at_start();
    std::lock_guard lock(settings.mutex);
    settings.known =
        ZovGetOutputLevel(&settings.level) == ZOV_OK &&
        ZovGetOutputParameters(&settings.document, &settings.paragraph, &settings.character, &settings.mark) == ZOV_OK;
}

void restore_output_settings()
{
    OutputSettings &settings = at_start();
    std::lock_guard lock(settings.mutex);
    if (!settings.known)
        return;
    ZovSetOutputLevel(settings.level);
    ZovSetOutputParameters(&settings.document, &settings.paragraph, &settings.character, &settings.mark);
}

ZOVERR ZovGetFirstTextFormat(char *buffer, uint32_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetFirstTextFormat(LPSTR = %p,size_t = %d);\n", buffer, size);
    return TraceReturn(OcrGetFirstTextFormat(buffer, size));
}

ZOVERR ZovGetNextTextFormat(char *buffer, uint32_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetNextTextFormat(LPSTR = %p,size_t = %d);\n", buffer, size);
    return TraceReturn(OcrGetNextTextFormat(buffer, size));
}

ZOVERR ZovSetTextFormat(const char *name)
{
    ZovTrace(TRACE_LINE, "ZovSetTextFormat(LPCSTR = %s);\n", TraceStr(name));
    return TraceReturn(OcrSetTextFormat(name));
}

ZOVERR ZovGetTextFormat(char *buffer, uint32_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetTextFormat(LPSTR = %p,size_t = %d);\n", buffer, size);
    return TraceReturn(OcrGetTextFormat(buffer, size));
}

ZOVERR ZovGetTextFormatInfo(const char *name, OUTPUTCONVERTERINFO *info)
{
    ZovTrace(TRACE_LINE, "ZovGetTextFormatInfo(LPCSTR = %s,OUTPUTCONVERTERINFO * = %p);\n", TraceStr(name), info);
    return TraceReturn(OcrGetTextFormatInfo(name, info));
}

ZOVERR ZovSetOutputLevel(uint32_t level)
{
    ZovTrace(TRACE_LINE, "ZovSetOutputLevel(OUTPUTLEVEL = %d);\n", level);
    return TraceReturn(OcrSetOutputLevel(level));
}

ZOVERR ZovGetOutputLevel(uint32_t *level)
{
    ZovTrace(TRACE_LINE, "ZovGetOutputLevel(OUTPUTLEVEL * = %p);\n", level);
    return TraceReturn(OcrGetOutputLevel(level));
}

ZOVERR ZovSetOutputParameters(const OUTDOCUMENT *document, const OUTPARAGRAPH *paragraph, const OUTCHARACTER *character,
                              const OUTMARK *mark)
{
    ZovTrace(TRACE_LINE,
             "ZOVAPI ZovSetOutputParameters(OUTDOCUMENT * = %p,OUTPARAGRAPH * = %p,OUTCHARACTER * = %p,OUTMARK * = "
             "%p);\n",
             document, paragraph, character, mark);
    return TraceReturn(OcrSetOutputParameters(document, paragraph, character, mark));
}

ZOVERR ZovGetOutputParameters(OUTDOCUMENT *document, OUTPARAGRAPH *paragraph, OUTCHARACTER *character, OUTMARK *mark)
{
    ZovTrace(TRACE_LINE,
             "ZovGetOutputParameters(OUTDOCUMENT * = %p,OUTPARAGRAPH * = %p,OUTCHARACTER * = %p,OUTMARK * = %p);\n",
             document, paragraph, character, mark);
    return TraceReturn(OcrGetOutputParameters(document, paragraph, character, mark));
}
