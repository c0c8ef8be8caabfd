// The text layer of a PDF page joined with the recognised text.
//
// The layer is put in order first; without recognised text that is all. Otherwise both are linked, the layer's fonts are
// judged by what is on the page, since some hide their encoding, and the words are joined.
#include "Vote/TextLayer/join.h"

#include <map>

#include "Ground/later_rooms.h"
#include "Vote/TextLayer/steps.h"
#include "Vote/TextLayer/word_join.h"
#include "imf.h"
#include "qvkit/params.h"
#include "qvkit/vote.h"
#include "qvkit/voteexperts.h"
#include "zovcore.h"

namespace {

// Each copy of the library in a process registers its own.
INT_THRESHOLD checker("PD_Checker_CP", 3,
                      "text layers of PDF pages: 1 judge them, 2 join them with the recognised text");

} // namespace

INT_THRESHOLD &CVoteSync::PD_Checker_CP = checker;

namespace voting {
namespace {

enum { JUDGE = 1, JOIN = 2 };
constexpr int32_t DUMP_LAYER = 5;

// Letters of one run were drawn with one font. A run that mostly differs from what is on the page is rejected. Answers how
// many letters differ there.
uint32_t judge_runs(CVoteRes &layer, const CVoteSync &sync, bool reject)
{
    constexpr uint32_t FEWEST = 6, PERCENT = 40;
    struct Run {
        uint32_t objects = 0, same = 0;
        bool wrong() const { return objects >= FEWEST && same * 100 < objects * PERCENT; }
    };
    std::map<uint32_t, Run> runs;
    const CVSyncArray &links = sync.GetArray(&layer);
    for (uint32_t i = 0; i < layer.GetObjNum(); ++i) {
        const uint16_t code = layer.GetVoteString()[layer[i].start];
        if (code != CHR_REJECTED && !CVChrExpert::IsAlphaNumeric(code))
            continue; // bullets are often read as letters
        Run &run = runs[layer[i].origin];
        ++run.objects;
        run.same += !(links.GetDiff(i) & DIFF_TEXT);
    }
    uint32_t wrong = 0;
    for (const auto &[number, run] : runs)
        wrong += run.wrong() ? run.objects - run.same : 0;
    for (uint32_t i = 0; i < layer.GetObjNum() && wrong && reject; ++i)
        if (runs[layer[i].origin].wrong())
            for (uint32_t k = layer[i].start; k < layer[i + 1].start; ++k)
                layer.GetVoteString()[k] = CHR_REJECTED;
    return wrong;
}

void tell_wrong_layer(PDFINFO *info)
{
    uint32_t attributes = 0;
    if (ImfGetAttribsFromPdfInfo(info, &attributes) != ZOV_OK)
        attributes = 0;
    ImfSetAttribsToPdfInfo(info, attributes | PDFINFO_MERGED);
}

// The reader's notes for this room are not for the host.
void clear_notes(Letters &letters)
{
    for (LETTER &letter : letters)
        letter.alt2 = 0;
}

Letters join(HIMG image, HCHK check, PDFINFO *info, const Letters &cleaned, const Letters &recognised)
{
    const int mode = CVoteSync::PD_Checker_CP;
    GetGlobal()->Free();
    const CVoteRes read = reading(recognised, image, check);
    CVoteRes layer = reading(cleaned, image, check), out;
    CVoteSync sync;
    sync.SynchronizePDF(&layer, &read);
    sync.Differ();
    if (judge_runs(layer, sync, mode & JUDGE))
        tell_wrong_layer(info);
    for (uint32_t i = 0; i < layer.GetObjNum(); ++i)
        layer[i].origin = 0;
    if (mode & JOIN)
        join_words(out, sync);
    else
        out = layer;
    ZovTrace(TRACE_PLAIN, mode & JOIN ? "merge: pdf_merge\n" : "merge: copied\n");
    Letters letters(out.GetLength());
    if (out.write2Letters(letters.data(), out.GetLength()) != letters.size())
        throw ZOV_FILE_WRITE;
    return letters;
}

} // namespace

void join_text_layer(HIMG handle, HCHK check, PDFINFO *info, const Letters &layer, const Letters &recognised,
                     const RECT *underlines, int32_t underlineCount, Letters &merged)
{
    if (layer.empty()) {
        merged = recognised;
        return;
    }
    CImage *image = CImage::CheckHandle(handle);
    if (!image)
        throw ZOV_IMG_HANDLE;
    Letters cleaned = order_words(layer, image->YRes());
    assign_letter_zones(cleaned, *image);
    if (underlines && underlineCount > 0)
        drop_underlines(cleaned, underlines, underlineCount);
    cleaned = build_lines(cleaned, *image);
    remove_duplicates(cleaned);
    if (const auto dump = later_room<ZOVERR(int32_t, HIMG, const LETTER *, int32_t)>("DumpCucc"))
        dump(DUMP_LAYER, handle, cleaned.data(), int32_t(cleaned.size()));
    clear_notes(cleaned);
    if (recognised.empty()) {
        merged = std::move(cleaned);
        for (LETTER &letter : merged)
            letter.origin = 0;
    } else
        merged = join(handle, check, info, cleaned, recognised);
    grow_zones(*image, merged);
    assign_line_zones(merged, *image);
}

} // namespace voting
