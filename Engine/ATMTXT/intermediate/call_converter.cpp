// Calls converters of the intermediate file.

#include <filesystem>

#include "ATMTXT/converter_library.h"
#include "ATMTXT/intermediate/intermediate_file.h"
#include "ATMTXT/output_progress.h"
#include "Base/registry.h"
#include "Platform/ascii.h"
#include "convmodule.h"
#include "zovcore.h"

namespace {

thread_local bool hostStopped; // the conversion that this thread is in

int32_t progress(int32_t percent)
{
    const int32_t stop = ConverterProgress(percent);
    hostStopped |= stop != 0;
    return stop;
}

// "/SUBDISP=" and where the converter reports its pictures: the address, byte by byte as it lies in memory.
std::string image_progress_option()
{
    const auto address = reinterpret_cast<uintptr_t>(&ConverterImageProgress);
    std::string option = "/SUBDISP=";
    for (size_t byte = 0; byte < sizeof(address); ++byte) {
        for (const size_t shift : {8 * byte + 4, 8 * byte})
            option += "0123456789abcdef"[address >> shift & 15];
    }
    return option;
}

// Warnings of converters that have written their document.
bool is_warning(int32_t result, const Format &format, bool outside)
{
    constexpr int32_t OUTSIDE_WARNING = 12, HTML_WARNING = 5;
    return (outside && result == OUTSIDE_WARNING) ||
           (result == HTML_WARNING && ascii::same(format.name.substr(0, 4), "HTML"));
}

} // namespace

ZOVERR ICF2DOC(const std::string &home, const Format &format, const std::string &icfFile, const std::string &document)
{
    const bool outside = ascii::same(format.library.substr(0, 1), "W"); // not of the library's own family
    ConverterEntry entry;
    if (const ZOVERR code = find_converter(home + format.library, outside ? "WFWto" : "J3JT", entry); code != ZOV_OK)
        return code;
    const std::string option = image_progress_option();
    const char *options[] = {option.c_str(), nullptr};
    hostStopped = false;
    const int32_t result = reinterpret_cast<CONV_ICF>(entry.get())(icfFile.c_str(), document.c_str(),
                                                                   format.code.c_str(), options, progress);
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "lpfnConverter (\"%s\", \"%s\", \"%s\") = %04X\n", icfFile.c_str(),
             document.c_str(), format.code.c_str(), unsigned(result));
    if (result != 0 && hostStopped)
        return ZOV_STOPPED; // whatever the converter calls it, the document is not complete
    if (result == 0 || is_warning(result, format, outside))
        return ZOV_OK;
    constexpr int32_t OWN_RESULTS = 64; // above are the library's
    return ZOVERR(result < OWN_RESULTS ? ZOV_TXT_CONVERTER + result : result);
}

void keep_copy(const std::string &icfFile)
{
    const std::string wanted = registry::text(registry::MACHINE, "Software\\Morvandel", "ICF file").value_or("");
    const std::filesystem::path name = std::filesystem::path(wanted).filename(), file = icfFile;
    if (name.empty())
        return;
    // Others may write into the folder too: a link of theirs is replaced, not followed.
    const std::filesystem::path copy = file.parent_path() / name, fresh = icfFile + ".copy";
    std::error_code ignored;
    if (std::filesystem::copy_file(file, fresh, ignored))
        std::filesystem::rename(fresh, copy, ignored);
}
