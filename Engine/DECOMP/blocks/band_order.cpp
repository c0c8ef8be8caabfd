// Blocks sorted along their bands into reading order.
//
// Bands are compared in pairs, first by what is certain (side by side from left to right, one over the other
// downwards), then by the free space that they reach into. Rules and boxes take part: what stands above one is read
// before what stands below. The order then becomes a tree, in which a band hangs under the nearest one above that
// shares its free span, so that a column is read to its end before the next one starts.
#include "DECOMP/blocks/column_bands.h"
#include "DECOMP/blocks/pipeline.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

// What comes before what. Relations that follow from others are always in it.
class Precedence {
public:
    explicit Precedence(int count) : words_(size_t(count + 63) / 64), bits_(size_t(count) * words_), count_(count) {}

    bool operator()(int a, int b) const { return bits_[at(a) + size_t(b) / 64] >> (b % 64) & 1; }
    bool related(int a, int b) const { return (*this)(a, b) || (*this)(b, a); }

    void add(int a, int b)
    {
        if ((*this)(a, b))
            return;
        for (int i = 0; i < count_; ++i)
            if (i == a || (*this)(i, a)) {
                for (size_t w = 0; w < words_; ++w)
                    bits_[at(i) + w] |= bits_[at(b) + w];
                bits_[at(i) + size_t(b) / 64] |= uint64_t(1) << (b % 64);
            }
    }

private:
    size_t at(int row) const { return size_t(row) * words_; }

    size_t words_;
    std::vector<uint64_t> bits_;
    int count_;
};

struct Record {
    Block band;
    bool separator = false, spanning = false;
    std::vector<int> members;

    const RECT &rect() const { return band.rect; }
    const RECT &span() const { return band.inner; }
};

std::vector<Record> collect_records(const Context &c)
{
    std::vector<Record> records;
    for (int i = c.firstWorking - 1; i >= 0; --i) {
        const Block &b = c.blocks[i];
        if (!IsLiveHorizontalRule(b) &&
            !(IsLive(b) && b.type == BOX && (b.subKind == BOX_TOP || b.subKind == BOX_BOTTOM)))
            continue;
        Record r{b, true, false, {}};
        r.band.inner = {FreeSpanLeft(c, i), b.rect.top, FreeSpanRight(c, i), b.rect.bottom};
        records.push_back(std::move(r));
    }
    for (int i = c.upperStart; i < Context::RECORD_COUNT; ++i) {
        Record r{c.blocks[i], false, false, BandMembers(c, c.blocks[i])};
        for (int m : r.members)
            r.spanning |= c.blocks[m].type == SPANNING;
        records.push_back(std::move(r));
    }
    return records;
}

// Blocks that lie across columns are read last.
bool comes_first(const Record &a, const Record &b)
{
    if (a.spanning != b.spanning)
        return b.spanning;
    const RECT &r = a.rect(), &s = b.rect();
    if (OverlapDown(r, s))
        return r.left < s.left;
    if (OverlapAcross(r, s))
        return r.top < s.top;
    return r.right <= s.left && r.bottom <= s.top;
}

// The one further right comes first when nothing keeps it from the left one's side.
bool reaches_over(const Record &a, const Record &b)
{
    return a.rect().left >= b.rect().left && (a.span().left <= b.rect().left || b.span().right >= a.rect().right);
}

Precedence compare(const std::vector<Record> &records)
{
    const int n = int(records.size());
    Precedence before(n);
    const auto relate = [&](auto first) {
        for (int a = 0; a < n; ++a) {
            stop_point();
            for (int b = a + 1; b < n; ++b)
                first(a, b);
        }
    };
    relate([&](int a, int b) {
        if (comes_first(records[size_t(a)], records[size_t(b)]))
            before.add(a, b);
        else if (comes_first(records[size_t(b)], records[size_t(a)]))
            before.add(b, a);
    });
    relate([&](int a, int b) {
        if (before.related(a, b))
            return;
        if (reaches_over(records[size_t(a)], records[size_t(b)]))
            before.add(a, b);
        else if (reaches_over(records[size_t(b)], records[size_t(a)]))
            before.add(b, a);
    });
    return before;
}

std::vector<Record> sort_by_precedence(const std::vector<Record> &records)
{
    const Precedence before = compare(records);
    std::vector<int> order;
    for (int r = 0; r < int(records.size()); ++r) {
        const auto isBefore = [&](int k) {
            return before.related(k, r) ? before(k, r)
                                        : records[size_t(k)].rect().left < records[size_t(r)].rect().left;
        };
        order.insert(std::find_if_not(order.begin(), order.end(), isBefore), r);
    }
    std::vector<Record> sorted;
    for (int k : order)
        sorted.push_back(records[size_t(k)]);
    return sorted;
}

// Records under those that they continue.
class Tree {
public:
    // The records must be in order; they take the place of the bands, so that they can be searched.
    Tree(Context &context, const std::vector<Record> &records)
        : c_(context), records_(records), parent_(records.size(), -1), children_(records.size() + 1)
    {
        c_.upperStart = Context::RECORD_COUNT - count();
        for (int k = 0; k < count(); ++k) {
            c_.blocks[c_.upperStart + k] = record(k).band;
            int &p = parent_[size_t(k)];
            for (p = k - 1; p >= 0 && !continues(record(p), record(k));)
                --p;
            children(p).push_back(k);
        }
        // Every move takes a band out of the way of another; a page that needs more than this goes in circles.
        for (int round = 0; round < count() && refine(); ++round)
            stop_point();
    }

    std::vector<int> order() const
    {
        std::vector<int> all;
        visit(-1, all);
        return all;
    }

private:
    int count() const { return int(records_.size()); }
    const Record &record(int k) const { return records_[size_t(k)]; }
    std::vector<int> &children(int k) { return children_[size_t(k + 1)]; } // of -1: the top level

    static bool continues(const Record &upper, const Record &lower)
    {
        const auto meet = [](const RECT &a, const RECT &b) { return a.right > b.left && a.left < b.right; };
        return upper.rect().bottom <= lower.rect().top &&
               (meet(upper.span(), lower.rect()) || meet(lower.span(), upper.rect()));
    }

    bool hangs_under(int k, int ancestor) const
    {
        while (k >= 0 && k != ancestor)
            k = parent_[size_t(k)];
        return k == ancestor;
    }

    // A band whose first child starts left of it is read too early when other bands stand left of that child: they go
    // in front of it.
    bool refine()
    {
        bool changed = false;
        for (int k = 0; k < count() && !record(k).spanning; ++k) {
            const int p = parent_[size_t(k)];
            if (record(k).separator || p < 0 || children(p)[0] != k || record(p).rect().left <= record(k).rect().left)
                continue;
            const RECT &r = record(k).rect();
            const int above = UpperAboveRect(c_, {r.left, r.top, record(p).rect().left, r.top + 1}) - c_.upperStart;
            const int left = UpperLeftOfBlock(c_, c_.upperStart + k) - c_.upperStart;
            if (above < 0 || left < 0 || parent_[size_t(left)] != above || hangs_under(p, above))
                continue;
            std::vector<int> &from = children(above), &to = children(p);
            const auto first = std::find(from.begin(), from.end(), left);
            for (auto moved = first; moved != from.end(); ++moved)
                parent_[size_t(*moved)] = p;
            to.insert(to.begin(), first, from.end());
            from.erase(first, from.end());
            changed = true;
        }
        return changed;
    }

    void visit(int k, std::vector<int> &all) const
    {
        for (int child : children_[size_t(k + 1)]) {
            all.push_back(child);
            visit(child, all);
        }
    }

    Context &c_;
    const std::vector<Record> &records_;
    std::vector<int> parent_;
    std::vector<std::vector<int>> children_;
};

} // namespace

void SortByBands(Context &c)
{
    CompactPipelineBlocks(c);
    BuildColumnBands(c);
    const std::vector<Record> records = sort_by_precedence(collect_records(c));
    std::vector<Block> sorted;
    for (int k : Tree(c, records).order())
        for (int m : records[size_t(k)].members)
            sorted.push_back(c.blocks[m]);
    std::copy(sorted.begin(), sorted.end(), c.blocks.begin() + c.firstWorking);
    c.upperStart = Context::RECORD_COUNT; // the bands speak of blocks that have moved
}

} // namespace decomp
