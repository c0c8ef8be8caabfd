// All settings back to their defaults: those of the calling thread, of recognition, and of documents.
#include "API/answers.h"
#include "API/output_settings.h"
#include "Ground/thread_settings.h"
#include "imgapi.h"
#include "ocr.h"
#include "zovapi.h"

ZOVERR ZovSetDefaults(void)
{
    ZovTrace(TRACE_LINE, "ZovDefaultSettings(void);\n");
    ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    LPCALLBACKFN progress = settings.image.callback; // the host still wants to hear of its images
    settings = default_thread_settings();
    settings.image.callback = progress;
    ImgSetDefault();
    ZovSetScanDefaults();
    OcrDefaultSettings();
    restore_output_settings();
    return TraceReturn(ZOV_OK);
}
