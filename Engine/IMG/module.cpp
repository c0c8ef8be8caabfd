// Start and stop of the image module.

#include "IMG/answers.h"
#include "imgproc.h"
#include "zovcore.h"

ZOVERR ImgInit(void)
{
    return flat([]() -> ZOVERR {
        ZovTraceSetModuleFile("ZOVIMG.!");
        ImgSetDefault();
        CImage::Init();
        ImgTestEngineFree();
        return ZOV_OK;
    });
}

ZOVERR ImgQuit(void)
{
    return flat([]() -> ZOVERR {
        CImage::Quit();
        ImgTestEngineFree();
        return ZOV_OK;
    });
}

ZOVERR ImgGetVer(int32_t *version)
{
    if (const ZOVERR code = need(version))
        return code;
    *version = 1200;
    return ZOV_OK;
}
