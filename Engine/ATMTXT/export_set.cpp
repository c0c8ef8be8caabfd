#include "ATMTXT/export_set.h"

#include "chr.h"
#include "zovcore.h"

namespace {

constexpr size_t NAME_SIZE = 64;

bool is_wide()
{
    constexpr uint16_t LETTER_A = 0x2041;
    uint8_t byte = 0;
    return ChrConv2bit8(LETTER_A, &byte) != ZOV_OK;
}

std::string best_8_bit_set(int charsetKind)
{
    const bool dos = charsetKind == CODEPAGE_DOS;
    char name[NAME_SIZE] = {};
    uint32_t none = 0;
    ChrRecommend8bitCodePage(dos ? CODEPAGE_DOS : CODEPAGE_WINDOWS, sizeof(name), name, &none);
    return none ? "" : name;
}

} // namespace

ExportSet::ExportSet(const Format &format)
{
    char name[NAME_SIZE] = {};
    if (ChrGetInfo(sizeof(name), name, 0, nullptr, nullptr) != ZOV_OK)
        return;
    if (!format.codeSet.empty()) {
        before_ = name;
        select(format.codeSet);
    } else if (format.route == ViaIcf && is_wide()) {
        before_ = name;
        const std::string best = best_8_bit_set(format.charsetKind);
        if (best.empty()) // the first of its kind is as good as any
            status_ = ChrSetExportI(format.charsetKind == CODEPAGE_DOS ? CODESET_DOS : CODESET_ANSI);
        else
            select(best);
    }
}

ExportSet::~ExportSet()
{
    if (!before_.empty())
        ChrSetExport(before_.c_str());
}

void ExportSet::select(const std::string &name)
{
    status_ = ChrSetExport(name.c_str());
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "%s ChrSetExport (\"%s\") = %04X\n",
             status_ == ZOV_OK ? "Info :" : "Error:", name.c_str(), unsigned(status_));
    if (status_ != ZOV_OK)
        ZovSetError(status_, 0, name.c_str());
}
