// Page decomposition, output and voting as modules; spelling has more to do and a file of its own.
#include "OCRMGR/engines/inner_modules.h"

#include "decomp.h"
#include "output.h"
#include "qvkit/vote.h"

ODecomp::ODecomp() : OModule({nullptr, MODULE_DECOMP, RM_NONE, {FM_NONE}, true}) {}

ZOVERR ODecomp::start_up()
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

ZOVERR ODecomp::shut_down()
{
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
ZOVERR OAtmTxt::start_up() { return loaded_ ? ZOV_OK : Load(); }

ZOVERR OAtmTxt::shut_down()
{
    ZOVERR code = AtmQuit();
    Unload();
    return code;
}

OVoter::OVoter() : OModule({nullptr, MODULE_VOTE2, RM_PLUS2W, {FM_OMNIFONT}, true}) {}

// The record says whether two engines can vote, a second one whether three can.
ZOVERR OVoter::start_up()
{
    ManagerState &state = manager();
    if (!loaded_) {
        if (ZOVERR code = _VoteInit()) {
            SetVersion(-1);
            return SetError(code);
        }
        loaded_ = true;
    }
    const bool two = is_loaded(MODULE_CORE) && is_loaded(MODULE_PAGE_ENGINE);
    if (two && is_loaded(MODULE_THIRD_ENGINE))
        state.records[MODULE_VOTE3].version = MANAGER_VERSION;
    SetVersion(two ? MANAGER_VERSION : -1);
    return SetError(two ? ZOV_OK : ZOV_ALREADY_INIT);
}

ZOVERR OVoter::shut_down()
{
    loaded_ = false;
    return _VoteQuit();
}
