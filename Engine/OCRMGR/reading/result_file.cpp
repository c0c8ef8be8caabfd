// From an image's letters to the result file and on to a document.
#include "OCRMGR/reading/result_file.h"

#include <memory>

#include "Ground/guard.h"
#include "Ground/temporary_file.h"
#include "IMG/registry.h"
#include "OCRMGR/manager_state.h"
#include "Platform/locks.h"
#include "chk.h"
#include "img.h"
#include "output.h"
#include "spell.h"
#include "zovfile.h"

namespace {

struct LastResult {
    platform::Mutex mutex;
    std::unique_ptr<TemporaryFile> file;
};

LastResult &last_result()
{
    static LastResult &last = *new LastResult;
    return last;
}

// A new one for each page; the former page's is gone then.
std::string new_temporary_result()
{
    LastResult &last = last_result();
    std::lock_guard lock(last.mutex);
    last.file = std::make_unique<TemporaryFile>("FT", ".atm");
    return last.file->name();
}

std::string temporary_result()
{
    LastResult &last = last_result();
    std::lock_guard lock(last.mutex);
    return last.file ? last.file->name() : std::string();
}

// "7Q" formats are forms.
bool writes_form()
{
    char name[512] = "";
    return OcrGetTextFormat(name, sizeof name) == ZOV_OK && name[0] == '7' && (name[1] == 'Q' || name[1] == 'q');
}

} // namespace

void forget_temporary_result()
{
    LastResult &last = last_result();
    std::lock_guard lock(last.mutex);
    last.file.reset();
}

ZOVERR OcrAtmSort(HIMG handle)
{
    int32_t count = 0;
    const ImageTurn turn(handle, PageUse::CHANGES);
    const CImage *image = turn.image();
    if (!image || !manager().atmSort || !image->GetText(&count) || count == 0)
        return ZOV_OK;
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "AtmSort...\n");
    return guarded([&] { return AtmSort(handle); });
}

ZOVERR OcrSpellAll(HIMG image, STATISTIC *statistics, HCHK check)
{
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "SpellAll...");
    if (!is_loaded(MODULE_SPELL)) {
        ZovTrace(TRACE_LINE | TRACE_DETAIL, "No Spell module!!!\n");
        return ZOV_NOT_LOADED;
    }
    return guarded([&] {
        ZOVERR code = ChkText(image, check);
        ZovTrace(TRACE_LINE | TRACE_DETAIL, "%x\n", code);
        uint32_t rejected = 0;
        SpellGetRejectWordNum(image, &rejected);
        manager().rejectedWords = rejected;
        if (statistics)
            statistics->corrections = 0; // words are only checked here; SpellAll changes them, and counts
        return code;
    });
}

ZOVERR OcrWriteAtm(HIMG image, const char *path)
{
    return guarded([&] {
        const std::string file = path ? path : new_temporary_result();
        if (file.empty())
            return ZOV_FILE_NO_TEMP_NAME;
        ZovTrace(TRACE_LINE | TRACE_DETAIL, "AtmConvert... ");
        return AtmConvert(image, file.c_str(), writes_form());
    });
}

ZOVERR OcrReadAtm(HIMG image, const char *path)
{
    return guarded([&] { return AtmReadAtm(path, 0, image); });
}

ZOVERR OcrConvert2Doc(const char *resultFile, const char *document)
{
    record(ZOV_OK);
    manager().abort = false;
    if (!is_loaded(MODULE_TXT))
        return ZOV_NO_OUTPUT;
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "OcrConvert2Doc...\n");
    ZOVERR code = guarded([&] {
        const std::string source = resultFile ? resultFile : temporary_result();
        TXTCONVERT request{source.c_str(), document, manager().suspectCharacter};
        return TxtConvert(&request);
    });
    const ZOVERR told = ZovGetLastError(nullptr, nullptr, 0); // with a file's name, or the number of lost letters
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "%x\n", code);
    const bool hasWritten = code == ZOV_OK || code == ZOV_TXT_PICTURE;
    if (!resultFile && hasWritten) // the host may try another place
        forget_temporary_result();
    return told == code || (code == ZOV_OK && told == ZOV_CHR_NO_EQUIVALENT) ? code : record(code);
}
