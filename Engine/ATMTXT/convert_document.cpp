// Makes a document of a result file through the converter of the selected format.
//
// The converter writes a new file beside the document, which takes the document's place when it is complete: a
// failed conversion leaves the older document as it was.

#include <cstring>
#include <filesystem>

#include "ATMTXT/converter_library.h"
#include "ATMTXT/text_output.h"
#include "ATMTXT/traced.h"
#include "Ground/replace_file.h"
#include "convmodule.h"

namespace {

constexpr uint32_t WRITING_DOCUMENT = 8; // process code of progress reports

int32_t report_progress(int32_t percent)
{
    const LPCALLBACKFN callback = TextOutputLock()->callback;
    if (!callback)
        return 0;
    PROGRESSMONITOR record{WRITING_DOCUMENT, uint32_t(percent), 0, 0, 0, nullptr};
    return callback(&record) != ZOV_OK;
}

bool same_file(const char *a, const char *b)
{
    std::error_code missing;
    return std::strcmp(a, b) == 0 || (std::filesystem::equivalent(a, b, missing) && !missing);
}

ZOVERR no_intermediate_files()
{
    return ZovSetError(ZOV_TXT_UNAVAILABLE, 0, "Converters of the intermediate file are not supported");
}

ZOVERR check_request(const TextOutput &output, const TXTCONVERT *request)
{
    if (!output.started)
        return ZovSetError(ZOV_TXT_NOT_STARTED, 0, "");
    if (request) {
        ZovTrace(TRACE_LINE, "ATMName  = \"%s\"\n", TraceStr(request->ATMName));
        ZovTrace(TRACE_LINE, "DocName  = \"%s\"\n", TraceStr(request->DocName));
        ZovTrace(TRACE_LINE, "SusChar = %04X\n", unsigned(request->SusChar));
    }
    if (!request || !request->ATMName || !request->DocName || output.selected < 0)
        return ZovSetError(ZOV_TXT_UNAVAILABLE, 0, "");
    if (same_file(request->ATMName, request->DocName))
        return ZovSetError(ZOV_TXT_UNAVAILABLE, 0, "The document would replace its own result file");
    return ZOV_OK;
}

ZOVERR convert(TXTCONVERT *request)
{
    const TextOutputLock output; // one conversion at a time
    if (const ZOVERR code = check_request(*output, request); code != ZOV_OK)
        return code;
    const Format format = output->formats[size_t(output->selected)]; // a host callback may restart the module
    if (format.route != Direct)
        return no_intermediate_files();
    if (output->mark.any())
        return ZovSetError(ZOV_TXT_UNAVAILABLE, 0, "Marks around suspicious characters are not supported");

    ConverterEntry entry;
    if (const ZOVERR code = find_converter(output->home + format.library, "J3JT", entry); code != ZOV_OK)
        return code;
    const auto write = reinterpret_cast<CONV_DIRECT>(entry.get());
    FileReplacement document(request->DocName);
    if (const ZOVERR code = document.open(); code != ZOV_OK) {
        std::error_code ignored;
        const bool older = std::filesystem::exists(request->DocName, ignored);
        return older ? ZovSetError(ZOV_TXT_REPLACE, 0, request->DocName) : code;
    }
    const int32_t result = write(request->ATMName, document.work_name().c_str(), format.code.c_str(), report_progress,
                                 request, &output->document, &output->paragraph, &output->character, &output->mark);
    if (result != 0 && result != ZOV_TXT_PICTURE) // a document without some of its pictures is one
        return ZOVERR(result);
    if (document.commit() != ZOV_OK)
        return ZovSetError(ZOV_TXT_REPLACE, 0, request->DocName);
    return ZOVERR(result);
}

} // namespace

ZOVERR TxtConvert(TXTCONVERT *request)
{
    return traced([=] { return convert(request); }, "TxtConvert(%Fp) = ????\n", "TxtConvert(%Fp) = %04X\n", request);
}

ZOVERR ICFConvert(TXTCONVERT *request)
{
    return traced(
        [=] {
            const TextOutputLock output;
            if (const ZOVERR code = check_request(*output, request); code != ZOV_OK)
                return code;
            if (output->formats[size_t(output->selected)].route == Direct)
                return ZovSetError(ZOV_TXT_UNAVAILABLE, 0, "Direct call does not support!");
            return no_intermediate_files();
        },
        "ICFConvert(%Fp) = ????\n", "ICFConvert(%Fp) = %04X\n", request);
}
