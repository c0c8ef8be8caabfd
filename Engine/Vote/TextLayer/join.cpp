// The text layer of a PDF page joined with the recognised text.
//
// The layer is put in order first; without recognised text that is all. Otherwise both are linked and compared. Stretches
// that differ come from the layer, whose characters were typed and not read; only where the layer is mostly wrong, as it
// is with fonts that hide their encoding, the recognised text stays.
#include "Vote/TextLayer/join.h"

#include <map>

#include "Ground/later_rooms.h"
#include "Vote/TextLayer/steps.h"
#include "imf.h"
#include "params.h"
#include "vote.h"
#include "zovcore.h"

INT_THRESHOLD CVoteSync::PD_Checker_CP("PD_Checker_CP", 3,
                                       "text layers of PDF pages: 1 judge them, 2 join them with the "
                                       "recognised text");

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

// Puts the result together from left to right.
class Joiner {
public:
    Joiner(CVoteRes &out, CVoteSync &sync)
        : out_(out), a_(*sync.GetResultA()), b_(*sync.GetResultB()), linksA_(sync.GetArray(&a_)),
          linksB_(sync.GetArray(&b_))
    {
        out.Free();
        out.SetImage(b_.GetImage());
        out.SetCheck(b_.GetCheck());
        const CGetVSync &view = sync;
        for (uint32_t part = 0; part < view.GetDiffPartNum(); ++part) {
            uint32_t countA = 0, countB = 0;
            const uint32_t firstA = view.GetDiff(part, a_, countA), firstB = view.GetDiff(part, b_, countB);
            keep_to(firstB);
            if (view.GetDiffType(part) & DIFF_ANY_ORDER &&
                (ends_inside(b_, firstB, countB) || ends_inside(a_, firstA, countA)))
                take_one_by_one(firstB + countB);
            else
                take_stretch(firstA, countA, firstB, countB);
        }
        keep_to(b_.GetObjNum());
    }

private:
    // A word or line that ends before the last object.
    static bool ends_inside(const CVoteRes &result, uint32_t first, uint32_t count)
    {
        for (uint32_t i = first; i + 1 < first + count; ++i)
            if (result[i].flags & (VOTE_WORD_END | VOTE_LINE_END))
                return true;
        return false;
    }

    void keep_to(uint32_t end)
    {
        if (end > done_)
            out_.AddObjs(b_, done_, end - done_);
        done_ = std::max(done_, end);
    }

    const uint32_t *partners(const CVSyncArray &links, uint32_t object, uint32_t &count) const
    {
        count = links.GetSyncNum(object);
        return links.GetFirstItem(object);
    }
    static bool follow(const uint32_t *items, uint32_t count, uint32_t first)
    {
        for (uint32_t i = 0; i < count; ++i)
            if (items[i] != first + i)
                return false;
        return true;
    }
    // Lines that are linked by their characters may lie beside others that know nothing of them, so a partner need not
    // point back.
    static bool have_only(const CVSyncArray &links, const uint32_t *items, uint32_t count, uint32_t partner)
    {
        return std::all_of(items, items + count, [&](uint32_t item) {
            return links.GetSyncNum(item) == 1 && *links.GetFirstItem(item) == partner;
        });
    }

    // Text in another order: the order is that of the recognised text, the letters are the layer's where they are clear and
    // were not rejected.
    void take_one_by_one(uint32_t end)
    {
        while (done_ < end) {
            uint32_t count, back = 0;
            const uint32_t *items = partners(linksB_, done_, count);
            const uint32_t *backItems = count ? partners(linksA_, items[0], back) : nullptr;
            if (std::any_of(items, items + count, [&](uint32_t item) { return is_rejected(item); }))
                keep_to(done_ + 1);
            else if (count == 1 && back && follow(backItems, back, done_) &&
                     have_only(linksB_, backItems, back, items[0]) && done_ + back <= end)
                replace(items[0], 1, back);
            else if (count > 1 && follow(items, count, items[0]) && have_only(linksA_, items, count, done_))
                replace(items[0], count, 1);
            else
                keep_to(done_ + 1);
        }
    }

    // Layer objects in the place of recognised ones, whose line ends stay.
    void replace(uint32_t first, uint32_t count, uint32_t replaced)
    {
        const CVoteObj &old = b_[done_ + replaced - 1];
        const uint32_t at = out_.GetObjNum();
        out_.AddObjs(a_, first, count);
        for (uint32_t i = at; i + 1 < out_.GetObjNum(); ++i)
            out_[i].flags &= uint8_t(~(VOTE_WORD_END | VOTE_LINE_END));
        CVoteObj &last = out_[out_.GetObjNum() - 1];
        const uint8_t wordEnd = (last.Has(VOTE_LINE_END) ? old.flags : last.flags) & VOTE_WORD_END;
        last.flags = uint8_t((last.flags & ~(VOTE_WORD_END | VOTE_LINE_END)) | (old.flags & VOTE_LINE_END) | wordEnd);
        done_ += replaced;
    }

    bool same_text(uint32_t firstA, uint32_t countA, uint32_t firstB, uint32_t countB) const
    {
        const CVStrI a = a_.GetStringIndex(firstA, countA), b = b_.GetStringIndex(firstB, countB);
        return a.length == b.length && std::equal(a_.GetString(a), a_.GetString(a) + a.length, b_.GetString(b));
    }

    bool alone(uint32_t objectB) const { return linksB_.GetDiff(objectB) & DIFF_ALONE; }

    void take_stretch(uint32_t firstA, uint32_t countA, uint32_t firstB, uint32_t countB)
    {
        uint32_t end = firstB + countB, from = firstB, to = end;
        if (!countA)
            return keep_to(end);
        if (countB && !same_text(firstA, countA, firstB, countB)) {
            while (from < to && alone(from))
                ++from;
            while (to > from && alone(to - 1))
                --to;
        }
        keep_to(from);
        const uint32_t endA = firstA + countA;
        for (uint32_t i = firstA, next; i < endA; i = next) {
            for (next = i; next < endA && linksA_.GetSyncNum(next) && is_rejected(next);)
                ++next;
            if (next > i)
                take_recognised(i, next, i > firstA ? i - 1 : VOTE_NONE, next < endA ? next : VOTE_NONE, to);
            else {
                if (i > firstA && out_.GetObjNum() && is_rejected(i) &&
                    !(a_[i - 1].flags & (VOTE_WORD_END | VOTE_LINE_END)))
                    out_[out_.GetObjNum() - 1].flags &= uint8_t(~(VOTE_WORD_END | VOTE_LINE_END)); // the word goes on
                out_.AddObjs(a_, next++, 1);
            }
        }
        done_ = to;
        keep_to(end);
    }

    bool is_rejected(uint32_t objectA) const
    {
        const CVStrI text = a_[objectA];
        const uint16_t *codes = a_.GetString(text);
        return std::find(codes, codes + text.length, CHR_REJECTED) != codes + text.length;
    }

    // All that was read in the place of rejected layer objects, without what belongs to the ones before and behind them.
    void take_recognised(uint32_t firstA, uint32_t endA, uint32_t before, uint32_t behind, uint32_t endB)
    {
        const auto [lowest, highest] = std::minmax_element(linksA_.GetFirstItem(firstA), linksA_.GetFirstItem(endA));
        uint32_t from = std::max(*lowest, done_), to = std::min(*highest + 1, endB);
        const auto belongs = [&](uint32_t objectB, uint32_t objectA) {
            return objectA != VOTE_NONE && linksA_.IsItemInArr(objectA, objectB) != VOTE_NONE;
        };
        while (from < to && belongs(from, before))
            ++from;
        while (from < to && belongs(to - 1, behind))
            --to;
        const uint32_t start = out_.GetObjNum();
        for (uint32_t i = from; i < to; ++i)
            if (!alone(i))
                out_.AddObjs(b_, i, 1);
            else if (out_.GetObjNum() > start) // a speck: a wrong layer still knows where characters are
                out_[out_.GetObjNum() - 1].flags |= b_[i].flags & (VOTE_WORD_END | VOTE_LINE_END);
        done_ = std::max(done_, to);
    }

    CVoteRes &out_;
    const CVoteRes &a_, &b_;
    const CVSyncArray &linksA_, &linksB_;
    uint32_t done_ = 0; // objects of the recognised text
};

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
        Joiner(out, sync);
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
