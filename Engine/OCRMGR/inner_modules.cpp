// Page decomposition, output and voting as modules; spelling has more to do and a file of its own.
#include "OCRMGR/inner_modules.h"

#include "decomp.h"
#include "output.h"

ODecomp::ODecomp() : OModule({nullptr, MODULE_DECOMP, RM_NONE, {FM_NONE}, true}) {}

ZOVERR ODecomp::Use()
{
    if (loaded_)
        return ZOV_OK;
    ZOVERR code = Load();
    int32_t version = -1;
    if (code == ZOV_OK && (code = DecompInit()) == ZOV_OK)
        DecompGetVer(&version);
    else
        Unload();
    SetVersion(version);
    return SetError(code);
}

ZOVERR ODecomp::Release()
{
    if (resident || !loaded_)
        return ZOV_OK;
    DecompQuit();
    Unload();
    return ZOV_OK;
}

ZOVERR ODecomp::DefaultSettings()
{
    singleColumn = 0;
    return ZOV_OK;
}

OAtmTxt::OAtmTxt() : OModule({nullptr, MODULE_COUNT, RM_NONE, {FM_NONE}, true}) {}

// The manager's start starts both halves of the output by themselves.
ZOVERR OAtmTxt::Use() { return loaded_ ? ZOV_OK : Load(); }

ZOVERR OAtmTxt::Release()
{
    if (resident || !loaded_)
        return ZOV_OK;
    ZOVERR code = AtmQuit();
    Unload();
    return code;
}

OVoter::OVoter() : OModule({nullptr, MODULE_VOTE2, RM_PLUS2W, {FM_OMNIFONT}, true}) {}

ZOVERR OVoter::Use()
{
    SetVersion(-1);
    return SetError(ZOV_ALREADY_INIT);
}

ZOVERR OVoter::Release() { return ZOV_OK; }
