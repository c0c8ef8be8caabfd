// Makes a document of a result file through the converter of the selected format: some converters read the result file
// itself, others an intermediate file that is made of it.
//
// The converter writes a new file beside the document, which takes the document's place when it is complete: a
// failed conversion leaves the older document as it was.
//
// Each conversion has its own copy of the output parameters, and its own code set: others may run beside it, and the host
// may ask and change everything meanwhile.

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <string>

#include "ATMTXT/converter_library.h"
#include "ATMTXT/export_set.h"
#include "ATMTXT/insert_marks.h"
#include "ATMTXT/intermediate/intermediate_file.h"
#include "ATMTXT/output_progress.h"
#include "ATMTXT/text_output.h"
#include "ATMTXT/traced.h"
#include "CHR/own_characters.h"
#include "Ground/replace_file.h"
#include "Ground/temporary_file.h"
#include "atm.h"
#include "chr.h"
#include "convmodule.h"
#include "zovfile.h"

namespace {

bool same_file(const char *a, const char *b)
{
    std::error_code missing;
    return std::strcmp(a, b) == 0 || (std::filesystem::equivalent(a, b, missing) && !missing);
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

// A document without some of its pictures is one.
bool has_written(ZOVERR code) { return code == ZOV_OK || code == ZOV_TXT_PICTURE; }

// Lets `write` make a new file, which takes the document's place when it is complete.
template <class Write>
ZOVERR replace_document(const char *name, const Write &write)
{
    FileReplacement document(name);
    if (const ZOVERR code = document.open(); code != ZOV_OK) {
        std::error_code ignored;
        return std::filesystem::exists(name, ignored) ? ZovSetError(ZOV_TXT_REPLACE, 0, name) : code;
    }
    const ZOVERR result = write(document.work_name());
    if (has_written(result) && document.commit() != ZOV_OK)
        return ZovSetError(ZOV_TXT_REPLACE, 0, name);
    return result;
}

// The converter reads the result file itself.
ZOVERR DirectConvert(TextOutput &output, const Format &format, TXTCONVERT *request, const std::string &resultFile)
{
    ConverterEntry entry;
    if (const ZOVERR code = find_converter(output.home + format.library, "J3JT", entry); code != ZOV_OK)
        return code;
    const auto write = reinterpret_cast<CONV_DIRECT>(entry.get());
    return replace_document(request->DocName, [&](const std::string &document) {
        return ZOVERR(write(resultFile.c_str(), document.c_str(), format.code.c_str(), ConverterProgress, request,
                            &output.document, &output.paragraph, &output.character, &output.mark));
    });
}

ZOVERR convert_icf(const TextOutput &output, const Format &format, const TXTCONVERT *request,
                   const std::string &icfFile)
{
    return replace_document(
        request->DocName, [&](const std::string &document) { return ICF2DOC(output.home, format, icfFile, document); });
}

ZOVERR convert_through_icf(const TextOutput &output, const Format &format, const TXTCONVERT *request,
                           const std::string &resultFile)
{
    const TemporaryFile icf("RT", ".TMP");
    if (icf.name().empty())
        return ZovSetError(ZOV_FILE_NO_TEMP_NAME, 0, "");
    const ZOVERR code = ATM2ICF(output, resultFile, request->ATMName, icf.name());
    if (!has_written(code))
        return code;
    keep_copy(icf.name());
    const ZOVERR result = convert_icf(output, format, request, icf.name());
    return result == ZOV_OK ? code : result;
}

// The host may have chosen others since the pages were read, and their letters need a place in the code set. Of several
// languages a page tells one, and the words that were found in dictionaries the others.
void add_languages_of(const std::string &resultFile)
{
    LANG_ENA languages{};
    ChrGetLanguages(languages);
    const auto add = [&](int language) {
        if (language >= 0 && language < ZOV_LANGUAGES)
            languages[language] = 1;
    };
    try {
        AtmReader reader(resultFile.c_str());
        for (std::string tag = reader.GetTag(); !tag.empty(); tag = reader.GetTag()) {
            if (tag == "PDT")
                add(reader.GetPage().language);
            else if (tag == "ZOV")
                add(reader.GetLetter().language);
            else if (tag == "SHL")
                reader.GetHyphen();
            else
                reader.SkipRecord();
        }
    } catch (const AtmError &) { // the conversion will tell
    }
    ChrSetLanguages(languages);
}

// A host that clears the record and sets a few of its fields asks for letters of no size, which nobody could see.
int32_t visible_size(int32_t size)
{
    constexpr int32_t USUAL = 10, LARGEST = 1638; // points; word processors know none larger
    return size > 0 ? std::min(size, LARGEST) : USUAL;
}

ZOVERR convert(TXTCONVERT *request)
{
    TextOutput output(*TextOutputLock());
    if (const ZOVERR code = check_request(output, request); code != ZOV_OK)
        return code;
    output.character.nCharacterSize = visible_size(output.character.nCharacterSize);
    const Format &format = output.formats[size_t(output.selected)];
    const OwnCharacters characters;
    if (format.route == ViaIcf && format.codeSet.empty())
        add_languages_of(request->ATMName);
    const ExportSet codeSet(format);
    if (codeSet.status() != ZOV_OK)
        return codeSet.status();
    const MarkedResult result(request->ATMName, output.mark);
    if (result.status() != ZOV_OK)
        return result.status();
    return format.route == Direct ? DirectConvert(output, format, request, result.name())
                                  : convert_through_icf(output, format, request, result.name());
}

ZOVERR convert_existing_icf(const TXTCONVERT *request)
{
    const TextOutput output(*TextOutputLock());
    if (const ZOVERR code = check_request(output, request); code != ZOV_OK)
        return code;
    const Format &format = output.formats[size_t(output.selected)];
    if (format.route == Direct)
        return ZovSetError(ZOV_TXT_UNAVAILABLE, 0, "Direct call does not support!");
    const OwnCharacters characters;
    const ExportSet codeSet(format);
    const ZOVERR code =
        codeSet.status() == ZOV_OK ? convert_icf(output, format, request, request->ATMName) : codeSet.status();
    ZovRemove(request->ATMName);
    return code;
}

} // namespace

ZOVERR TxtConvert(TXTCONVERT *request)
{
    return traced([=] { return convert(request); }, "TxtConvert(%Fp) = ????\n", "TxtConvert(%Fp) = %04X\n", request);
}

ZOVERR ICFConvert(TXTCONVERT *request)
{
    return traced([=] { return convert_existing_icf(request); }, "ICFConvert(%Fp) = ????\n", "ICFConvert(%Fp) = %04X\n",
                  request);
}
