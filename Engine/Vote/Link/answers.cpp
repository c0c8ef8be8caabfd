#include "Vote/Link/answers.h"

#include <algorithm>

#include "Vote/Link/ordering.h"

using voting::link::ENDS;
using voting::link::Side;

CLinkExp::CLinkExp(const CGetVSync &view, uint32_t part)
    : view_(&view), sides_{Side(view, part, *view.GetSync().GetResultA()),
                           Side(view, part, *view.GetSync().GetResultB())}
{
    // Where thousands of fragments are out of order nothing is misplaced, the engines read the page in different ways. Each
    // pass looks at all of them.
    constexpr size_t MOST = 3000;
    const size_t a = sides_[0].fragments.size(), b = sides_[1].fragments.size();
    if (a && b && a + b <= 2 * MOST)
        voting::link::Ordering(sides_[0], sides_[1]).run();
}

void CLinkExp::Free()
{
    for (Side &side : sides_)
        side.fragments.clear();
    records_.clear();
    counted_ = true;
}

namespace {

bool in_order(const std::vector<CFragment> &fragments)
{
    if (fragments.size() < 2)
        return !fragments.empty();
    return std::none_of(fragments.begin(), fragments.end(),
                        [](const CFragment &one) { return one.status >= CFragment::DOUBTFUL; }) &&
           std::is_sorted(fragments.begin(), fragments.end(),
                          [](const CFragment &a, const CFragment &b) { return a.first < b.first; });
}

} // namespace

int32_t CLinkExp::WhichIndexOrderGood() const
{
    const bool a = in_order(sides_[0].fragments), b = in_order(sides_[1].fragments);
    return a ? (b ? 0 : 1) : b ? 2 : -1;
}

const std::vector<CLinkExp::WordRecord> &CLinkExp::records()
{
    if (counted_)
        return records_;
    counted_ = true;
    const CVoteRes *results[2] = {&sides_[0].result(), &sides_[1].result()};
    for (uint32_t part = 0; view_->GetDiffOr(DIFF_ORDER | DIFF_ORDER_INSIDE, part); ++part) {
        WordRecord record;
        record.first[0] = view_->GetDiff(part, *results[0], record.count[0]);
        record.first[1] = view_->GetDiff(part, *results[1], record.count[1]);
        if (record.first[0] + record.count[0] <= sides_[0].first())
            continue;
        if (record.first[0] >= sides_[0].end())
            break;
        for (int s : {0, 1})
            record.words[s].DoChrStat(*results[s], record.first[s], record.count[s]);
        records_.push_back(record);
    }
    return records_;
}

// ---- the agents' way to it ----

CVLinkExpert::CVLinkExpert(const CGetVSync &view, uint32_t part)
{
    std::unique_ptr<CLinkExp> &link = GetExperts()->links[{view.GetSerial(), part}];
    if (!link)
        link = std::make_unique<CLinkExp>(view, part);
    link_ = link.get();
}

void CVLinkExpert::Free() { link_->Free(); }

int32_t CVLinkExpert::WhichIndexOrderGood(std::vector<uint32_t> &order, std::vector<uint32_t> &ends) const
{
    const int32_t good = link_->WhichIndexOrderGood();
    order.clear();
    ends.clear();
    if (good > 0) {
        GetIndex(3 - good, order);
        GetPrevFlag(3 - good, ends);
    }
    return good;
}

void CVLinkExpert::GetIndex(int32_t side, std::vector<uint32_t> &order) const
{
    order.clear();
    for (const CFragment &fragment : link_->side(side).fragments)
        if (fragment.present())
            for (uint32_t i = fragment.first; i < fragment.end(); ++i)
                order.push_back(i);
}

// Inside a fragment objects keep their ends. Between two fragments both of them have a say.
void CVLinkExpert::GetPrevFlag(int32_t side, std::vector<uint32_t> &ends) const
{
    const Side &asked = link_->side(side);
    const CVoteRes &objects = asked.result();
    ends = {0};
    const CFragment *last = nullptr;
    for (const CFragment &fragment : asked.fragments) {
        if (fragment.status == CFragment::DELETED)
            continue;
        if (last && last->present())
            ends.back() |= fragment.before;
        else if (!last && fragment.present() && asked.first())
            ends[0] = (objects[asked.first() - 1].flags ^ fragment.before) & ENDS;
        last = &fragment;
        if (!fragment.present())
            continue;
        for (uint32_t i = fragment.first; i + 1 < fragment.end(); ++i)
            ends.push_back(objects[i].flags & ENDS);
        ends.push_back(fragment.after);
    }
}

namespace {

uint32_t count_of(const std::vector<CFragment> &fragments, CFragment::Status status)
{
    return uint32_t(std::count_if(fragments.begin(), fragments.end(),
                                  [&](const CFragment &fragment) { return fragment.status == status; }));
}

} // namespace

uint32_t CVLinkExpert::GetInsertNum(int32_t side) const
{
    return count_of(link_->side(side).fragments, CFragment::INSERTED);
}

uint32_t CVLinkExpert::GetDeleteNum(int32_t side) const
{
    return count_of(link_->side(side).fragments, CFragment::DELETED);
}

bool CVLinkExpert::GetDelete(int32_t side, uint32_t number, Deletion &deletion) const
{
    for (const CFragment &fragment : link_->side(side).fragments)
        if (fragment.status == CFragment::DELETED && !number--) {
            deletion = {fragment.first, fragment.count};
            return true;
        }
    return false;
}

// Objects in the new order take the places of the old ones, but for the deleted ones' places. So the insertion stands
// where the objects before it have filled these.
bool CVLinkExpert::GetInsert(int32_t side, uint32_t number, Insertion &insertion) const
{
    const Side &asked = link_->side(side);
    const std::vector<CFragment> &all = asked.fragments;
    uint32_t before = 0;
    const CFragment *found = nullptr;
    for (const CFragment &fragment : all) {
        if (fragment.status == CFragment::INSERTED && !number--) {
            found = &fragment;
            break;
        }
        before += fragment.present() ? fragment.count : 0;
    }
    if (!found)
        return false;
    std::vector<bool> deleted(asked.end() - asked.first());
    for (const CFragment &fragment : all)
        if (fragment.status == CFragment::DELETED)
            std::fill_n(deleted.begin() + (fragment.first - asked.first()), fragment.count, true);
    uint32_t position = 0;
    for (; before && position < deleted.size(); ++position)
        before -= !deleted[position];
    const uint8_t last = link_->side(3 - side).result()[found->sourceFirst + found->sourceCount - 1].flags;
    insertion = {asked.first() + position, found->sourceFirst, found->sourceCount,
                 uint32_t((last ^ found->after) & ENDS)};
    return true;
}

uint32_t CVLinkExpert::CheckWordOn() const { return uint32_t(link_->records().size()); }

// The one with the larger share of long words, if the shares are clearly different.
bool CVLinkExpert::BetterWords(uint32_t number, Words &words) const
{
    constexpr int64_t CLEARLY = 31, LEAST_SHARE = 20; // per cent
    const std::vector<CLinkExp::WordRecord> &records = link_->records();
    if (records.empty())
        throw VOTE_EMPTY_ARRAY;
    const CLinkExp::WordRecord &record = records.at(number);
    const CVSpellExpert::CVChrStat &a = record.words[0], &b = record.words[1];
    const int64_t all[2] = {int64_t(a.letterWords) + a.digitWords, int64_t(b.letterWords) + b.digitWords};
    const int64_t good[2] = {int64_t(a.longLetterWords) + a.digitWords, int64_t(b.longLetterWords) + b.digitWords};
    const int64_t difference = all[1] * good[0] - all[0] * good[1];
    const auto answer = [&](int s, bool better) {
        words = {&link_->side(s + 1).result(), record.first[s], record.count[s], record.first[1 - s],
                 record.count[1 - s]};
        return better;
    };
    if (std::abs(difference) * 100 > CLEARLY * all[0] * all[1]) {
        const int s = difference > 0 ? 0 : 1;
        if (good[s] * 100 > all[s] * LEAST_SHARE)
            return answer(s, true);
    }
    if (a.words != 1 || b.words != 1 || a.longLetterWords == b.longLetterWords)
        return answer(0, false);
    return answer(a.longLetterWords > b.longLetterWords ? 0 : 1, true);
}
