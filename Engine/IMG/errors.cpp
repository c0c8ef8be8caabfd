// The image error word and progress reports of the calling thread.

#include "Ground/stop_point.h"
#include "Ground/thread_settings.h"
#include "imgapi.h"

ZOVERR GetImgErrorCode(void) { return ZovGetImgTLS()->error; }

int32_t SetImgErrorCode(ZOVERR code)
{
    ZovGetImgTLS()->error = code;
    if (code != ZOV_OK && code != ZOV_IMG_NOTHING_FOUND) {
        ZovSetError(code, 0, nullptr);
        ZovTrace(TRACE_LINE, "IMG error code = 0x%x\n", unsigned(code));
    }
    return code == ZOV_OK;
}

int32_t SetImgErrorCode(ZOVERR code, const char *file)
{
    ZovGetImgTLS()->error = code;
    if (code != ZOV_OK) {
        ZovSetError(code, 0, file);
        ZovTrace(TRACE_LINE, "IMG error code = 0x%x, file: %s\n", unsigned(code), TraceStr(file));
    }
    return code == ZOV_OK;
}

int32_t SetImgErrorCode()
{
    ZOVERR code = ZovGetLastError(nullptr, nullptr, 0);
    ZovGetImgTLS()->error = code;
    return code == ZOV_OK;
}

ZOVERR RetImgErrorCode(ZOVERR code)
{
    SetImgErrorCode(code);
    return code;
}

// ---- progress ----

ZOVERR ImgSetCallback(LPCALLBACKFN callback)
{
    ZovGetImgTLS()->callback = callback;
    return ZOV_OK;
}

namespace {

ZOVERR report(uint32_t stage, uint32_t percent)
{
    if (stop_requested()) // nobody waits for this work any more
        return ZOV_STOPPED;
    LPCALLBACKFN callback = ZovGetImgTLS()->callback;
    if (!callback)
        return ZOV_OK;
    PROGRESSMONITOR record = {stage, percent, 0, 0, 0, nullptr};
    return callback(&record);
}

} // namespace

ZOVERR ImgCallback(int32_t percent, int32_t stage)
{
    IMG_TLS &tls = *ZovGetImgTLS();
    if (percent == 100 && tls.lastPercent == 100)
        return ZOV_OK;
    tls.lastPercent = percent;
    return report(stage, percent);
}

ZOVERR PreprocCallback(void)
{
    IMG_TLS &tls = *ZovGetImgTLS();
    if (tls.step < 0)
        return ZOV_OK;
    tls.step = tls.step < tls.steps ? tls.step + 1 : tls.steps;
    return report(2, tls.steps > 0 ? tls.step * 100 / tls.steps : 100);
}
