#include "ATMTXT/export_set.h"

#include <cstring>

#include "chr.h"
#include "zovcore.h"

namespace {

constexpr size_t NAME_SIZE = 64;
constexpr char DEFAULT_SET[] = "Windows ANSI";

bool is_wide()
{
    constexpr uint16_t LETTER_A = 0x2041;
    uint8_t byte = 0;
    return ChrConv2bit8(LETTER_A, &byte) != ZOV_OK;
}

// The set that nobody has to choose, in languages with letters that it lacks.
bool is_unfit_default(const char *name)
{
    uint16_t lacking[2];
    return std::strcmp(name, DEFAULT_SET) == 0 &&
           ChrCheckSetFiltered(CHR_UPPER | CHR_LOWER, sizeof lacking, lacking) != ZOV_OK;
}

// Holds the most letters of the languages, and is of the format's kind where that makes no difference.
std::string best_8_bit_set(int charsetKind)
{
    char name[NAME_SIZE] = {};
    uint32_t none = 1;
    if (charsetKind == CODEPAGE_DOS)
        ChrRecommend8bitCodePage(CODEPAGE_DOS, sizeof(name), name, &none);
    if (none)
        ChrRecommend8bitCodePage(CODEPAGE_WINDOWS, sizeof(name), name, &none);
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
    } else if (format.route == ViaIcf && (is_wide() || is_unfit_default(name))) {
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
