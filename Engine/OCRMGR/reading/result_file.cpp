// From an image's letters to the result file and on to a document.
#include "OCRMGR/reading/result_file.h"

#include <atomic>
#include <memory>
#include <string>

#include "Ground/guard.h"
#include "Ground/latest_of_threads.h"
#include "Ground/page_turns.h"
#include "Ground/temporary_file.h"
#include "IMG/registry.h"
#include "OCRMGR/manager_state.h"
#include "chk.h"
#include "img.h"
#include "output.h"
#include "spell.h"
#include "zovfile.h"

namespace {

// Of a page whose host named no result file.
struct TemporaryResult {
    const TemporaryFile file{"FT", ".atm"};
    std::atomic<HIMG> page{nullptr};
};
using TemporaryResults = LatestOfThreads<TemporaryResult>;

// A program may end without OcrQuit. This goes last of all, as it is made when the library is loaded: what the program does at its
// end may still need a page.
const struct LastResults {
    ~LastResults() { forget_temporary_results(); }
} lastResults;

// Those of pages that are gone, or are read anew.
void forget_former_results(HIMG page)
{
    for (const std::shared_ptr<TemporaryResult> &former : TemporaryResults::instance().all())
        if (former->page == page || !page_exists(former->page))
            TemporaryResults::instance().forget(former);
}

// A new one for each page. Other threads keep theirs while they are at work with the page.
std::string new_temporary_result(HIMG page)
{
    forget_former_results(page);
    const auto result = std::make_shared<TemporaryResult>();
    result->page = page;
    TemporaryResults::instance().keep(result);
    return result->file.name();
}

std::shared_ptr<TemporaryResult> temporary_result()
{
    const std::shared_ptr<TemporaryResult> own = TemporaryResults::instance().own();
    return own ? own : TemporaryResults::instance().last();
}

// "7Q" formats are forms.
bool writes_form()
{
    char name[512] = "";
    return OcrGetTextFormat(name, sizeof name) == ZOV_OK && name[0] == '7' && (name[1] == 'Q' || name[1] == 'q');
}

} // namespace

void give_temporary_result_to(HIMG page, HIMG copy)
{
    const std::shared_ptr<TemporaryResult> own = TemporaryResults::instance().own();
    if (!own || own->page != copy)
        return;
    forget_former_results(page);
    own->page = page;
}

void forget_temporary_results()
{
    for (const std::shared_ptr<TemporaryResult> &result : TemporaryResults::instance().all())
        TemporaryResults::instance().forget(result);
}

ZOVERR OcrAtmSort(HIMG handle)
{
    int32_t count = 0;
    const ImageTurn turn(handle, PageUse::CHANGES);
    const CImage *image = turn.image();
    if (!image || !manager().atmSort || !image->GetText(&count) || count == 0)
        return turn.refusal() == ZOV_IMG_LOCKED ? ZOV_IMG_LOCKED : ZOV_OK;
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
        const std::string file = path ? path : new_temporary_result(image);
        if (file.empty())
            return record(ZOV_FILE_NO_TEMP_NAME);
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
    const std::shared_ptr<TemporaryResult> temporary = resultFile ? nullptr : temporary_result();
    ZOVERR code = guarded([&] {
        const std::string source = resultFile ? resultFile : temporary ? temporary->file.name() : "";
        TXTCONVERT request{source.c_str(), document, manager().suspectCharacter};
        return TxtConvert(&request);
    });
    const ZOVERR told = ZovGetLastError(nullptr, nullptr, 0); // with a file's name, or the number of lost letters
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "%x\n", code);
    const bool hasWritten = code == ZOV_OK || code == ZOV_TXT_PICTURE;
    if (temporary && hasWritten) // the host may try another place
        TemporaryResults::instance().forget(temporary);
    return told == code || (code == ZOV_OK && told == ZOV_CHR_NO_EQUIVALENT) ? code : record(code);
}
