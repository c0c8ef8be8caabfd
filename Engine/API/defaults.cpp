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
    const ThreadSettingsBlock before = settings;
    settings = default_thread_settings();
    settings.callback = before.callback; // the thread still wants to hear of its pages, and of no others
    settings.callback2 = before.callback2;
    settings.context2 = before.context2;
    settings.image.callback = before.image.callback;
    ImgSetDefault();
    ZovSetScanDefaults();
    OcrDefaultSettings();
    restore_output_settings();
    return TraceReturn(ZOV_OK);
}
