// What a host sets for any engine: whether it stays loaded between pages, and a text in the engine's own words.
#include <algorithm>

#include "OCRMGR/engines/engines.h"

namespace {

// Modules of a keep-library record. The omnifont engine is only told of: it always stays.
constexpr int32_t KEPT[] = {RM_MTX, RM_DOT, RM_BAR, RM_OMR, RM_HNR, RM_RER, RM_BRA, RM_MAT, RM_SEA};

} // namespace

ZOVERR OcrSetRMResident(int32_t module, int32_t resident)
{
    OModule *object = module_object(module);
    if (!object)
        return ZOV_PARAMETER;
    object->resident = resident != 0; // one that may go is unloaded after its next use
    if (module == RM_SEA && resident) // takes long to load: at once, not with the first page
        object->Use();
    return ZOV_OK;
}

ZOVERR OcrGetRMResident(int32_t module, int32_t *resident)
{
    OModule *object = module_object(module);
    if (!object || !resident)
        return ZOV_PARAMETER;
    *resident = object->resident;
    return ZOV_OK;
}

ZOVERR OcrSetEngineSpecParams(int32_t module, const char *text, int32_t length)
{
    OModule *object = module_object(module);
    return object ? object->SetSpecParams(text, length) : ZOV_PARAMETER;
}

ZOVERR OcrGetEngineSpecParams(int32_t module, char *buffer, int32_t size)
{
    OModule *object = module_object(module);
    if (!object)
        return ZOV_PARAMETER;
    object->GetSpecParams(buffer, size);
    return ZOV_OK;
}

ZOVERR OcrSetModmanKeepDll(const uint32_t *keep, uint32_t)
{
    if (!keep)
        return ZOV_PARAMETER;
    for (int32_t module : KEPT)
        engine_of(module)->resident = keep[engine_of(module)->identity().id] != 0;
    const bool keepDecomposition = keep[MODULE_DECOMP] != 0;
    if (decomp_module().resident != keepDecomposition)
        decomp_module().ForceRelease();
    decomp_module().resident = keepDecomposition;
    return ZOV_OK;
}

ZOVERR OcrGetModmanKeepDll(uint32_t *keep, uint32_t)
{
    if (!keep)
        return ZOV_PARAMETER;
    for (int32_t module : KEPT)
        keep[engine_of(module)->identity().id] = engine_of(module)->resident;
    keep[MODULE_CORE] = core_module().resident;
    keep[MODULE_DECOMP] = decomp_module().resident;
    return ZOV_OK;
}
