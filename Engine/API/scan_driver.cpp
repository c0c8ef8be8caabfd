#include "API/scan_driver.h"

#include <cstring>

ScanDriver &ScanDriver::instance()
{
    static ScanDriver &driver = *new ScanDriver;
    return driver;
}

ZOVERR ScanDriver::load()
{
    if (library_.module)
        return ZOV_OK;
    if (const ZOVERR code = ZovLoadInternalModule(ZOV_MODULE_SCAN, &library_.module)) {
        library_.module = nullptr;
        return code;
    }
    const ZOVERR code = library_.entries.bind(library_.module);
    if (code)
        unload();
    return code;
}

void ScanDriver::unload()
{
    if (library_.module)
        ZovFreeModule(library_.module);
    library_ = {};
    scanner = spec = 0;
}

void ScanDriver::set(uint32_t parameter, int32_t value, VSCSTATUS &status) const
{
    entries().VscSetScanParam(VSC_CURRENT, parameter, uint16_t(value), &status);
}

int32_t ScanDriver::get(uint32_t parameter, VSCSTATUS &status) const
{
    return int32_t(entries().VscGetScanParam(VSC_CURRENT, parameter, &status));
}

int32_t ScanDriver::capability(uint32_t id, VSCSTATUS &status) const
{
    return int32_t(entries().VscGetScanCapability(VSC_CURRENT, id, &status));
}

std::string ScanDriver::text_of(VSCSTATUS status) const
{
    char text[255] = "";
    VSCSTATUS asked{};
    entries().VscGetStatusText(VSC_CURRENT, status.r, status.detail, text, sizeof text, &asked);
    return text;
}

// The driver's first line says the same as ours; what follows it is joined with a slash.
ZOVERR ScanDriver::answer(VSCSTATUS status) const
{
    if (succeeded(status))
        return ZOV_OK;
    char text[512];
    ZovGetErrorText(ZOVERR(status.r), text, sizeof text);
    std::string whole = text;
    const std::string own = text_of(status);
    if (const size_t line = own.find(" \n "); line != std::string::npos)
        whole += " /" + own.substr(line + 2);
    ZovSetError(ZOV_SCANNER, int32_t(status.r), whole.c_str());
    return ZOVERR(status.r);
}
