// The lines that an order of fragments makes, and the word and line ends that follow from it.
#include <algorithm>

#include "Vote/Link/side.h"

namespace voting::link {

// ---- lines of the page ----

uint32_t Side::pageLine(uint32_t object) const
{
    const auto behind = std::upper_bound(lineStarts_->begin(), lineStarts_->end(), object);
    return behind == lineStarts_->begin() ? 0 : uint32_t(behind - lineStarts_->begin()) - 1;
}

// ---- lines of the present order ----

void Side::addObjects(std::vector<uint32_t> &objects, uint32_t first, uint32_t end) const
{
    for (uint32_t i = first; i < end; ++i)
        objects.push_back(i);
}

// Dots and commas would pull the edges; in a long line the highest and the lowest letter do not count.
Side::Band Side::bandOf(const std::vector<uint32_t> &objects) const
{
    constexpr int32_t DOT = 8;
    constexpr int64_t MANY = 15;
    struct Sum {
        int64_t sum = 0, count = 0;
        int32_t lowest = INT32_MAX, highest = 0;
        void add(int32_t value)
        {
            sum += value;
            ++count;
            lowest = std::min(lowest, value);
            highest = std::max(highest, value);
        }
        int32_t mean() const
        {
            if (count >= MANY)
                return int32_t((sum - lowest - highest) / (count - 2));
            return count ? int32_t(sum / count) : 0;
        }
    };
    Sum tops, bottoms, allTops, allBottoms;
    for (uint32_t i : objects) {
        const Box box((*result_)[i]);
        allTops.add(box.top);
        allBottoms.add(box.bottom);
        if (box.height() > DOT) {
            tops.add(box.top);
            bottoms.add(box.bottom);
        }
    }
    return tops.count ? Band{tops.mean(), bottoms.mean()} : Band{allTops.mean(), allBottoms.mean()};
}

namespace {

// Whether a line ends between two fragments that follow each other.
bool line_ends(const CFragment &fragment, const CFragment *next)
{
    return fragment.after & VOTE_LINE_END || (next && next->before & VOTE_LINE_END);
}

const CFragment *next_one(const std::vector<CFragment> &fragments, size_t after)
{
    for (size_t i = after + 1; i < fragments.size(); ++i)
        if (!fragments[i].gone())
            return &fragments[i];
    return nullptr;
}

} // namespace

void Side::findLines()
{
    lines_.clear();
    bands_.clear();
    std::vector<uint32_t> objects;
    const auto close = [&] {
        Box box;
        for (uint32_t i : objects)
            box = box.united((*result_)[i]);
        lines_.push_back(box);
        bands_.push_back(bandOf(objects));
        objects.clear();
    };
    const auto page_line = [&](uint32_t line) {
        objects.clear();
        addObjects(objects, pageLineStart(line),
                   line + 1 < pageLines() ? pageLineStart(line + 1) : result_->GetObjNum());
        bands_.push_back(bandOf(objects));
        objects.clear();
    };
    if (firstLine_)
        page_line(firstLine_ - 1);
    addObjects(objects, linesStart_, first_);
    for (size_t i = 0; i < fragments.size(); ++i) {
        if (fragments[i].gone())
            continue;
        addObjects(objects, fragments[i].first, fragments[i].end());
        const CFragment *next = next_one(fragments, i);
        if (next && line_ends(fragments[i], next))
            close();
    }
    addObjects(objects, end_, linesEnd_);
    if (!objects.empty() || lines_.empty())
        close();
    if (lastLine_ + 1 < pageLines())
        page_line(lastLine_ + 1);
}

uint32_t Side::lineIndex(uint32_t fragment) const
{
    uint32_t line = firstLine_;
    for (size_t i = 0; i < fragment; ++i)
        if (!fragments[i].gone())
            line += line_ends(fragments[i], next_one(fragments, i));
    return line;
}

bool Side::lineBox(int64_t line, Box &box) const
{
    if (line < 0)
        return false;
    const int64_t current = line - firstLine_;
    if (current >= 0 && current < int64_t(lines_.size())) {
        box = lines_[size_t(current)];
        return true;
    }
    if (current > 0)
        line += int64_t(lastLine_) - firstLine_ + 1 - int64_t(lines_.size());
    if (line >= int64_t(pageLines()))
        return false;
    box = pageLineBox(uint32_t(line));
    return true;
}

bool Side::isSureOfLine(uint32_t fragment) const
{
    const Box &box = fragments[fragment].box;
    const auto shared = [&](const Band &band) {
        return std::min(box.bottom, band.bottom) - std::max(box.top, band.top);
    };
    size_t best = 0;
    for (size_t i = bands_.size(); i-- > 1;)
        if (shared(bands_[i]) > shared(bands_[best]))
            best = i;
    const size_t leading = firstLine_ ? 1 : 0; // the line before
    const auto apart = [&](size_t upper) {
        return bands_[upper].bottom + (bands_[upper].height() + bands_[upper + 1].height()) / 4 <=
               bands_[upper + 1].top;
    };
    return shared(bands_[best]) > box.height() / 4 && best == lineIndex(fragment) - firstLine_ + leading &&
           (best <= leading || apart(best - 1)) && (best + 1 >= leading + lines_.size() || apart(best));
}

bool Side::straddles(uint32_t fragment) const
{
    const Box &box = fragments[fragment].box;
    const int64_t line = lineIndex(fragment);
    Box own, neighbour;
    if (!lineBox(line, own))
        return false;
    const auto meets = [&] {
        Box both = own.shared(neighbour);
        if (both.empty())
            return false;
        both.left = std::max(both.left, box.left);
        both.right = std::min(both.right, box.right);
        return !both.shared(box).empty();
    };
    return (lineBox(line - 1, neighbour) && neighbour.bottom > box.top + box.height() / 4 && meets()) ||
           (lineBox(line + 1, neighbour) && neighbour.top < box.bottom - box.height() / 4 && meets());
}

// ---- word and line ends ----

int64_t Side::lineOfObject(uint32_t object) const
{
    if (const uint32_t fragment = holder(object); fragment != VOTE_NONE)
        return lineIndex(fragment);
    const uint32_t line = pageLine(object);
    return line <= lastLine_ ? line : int64_t(line) + int64_t(lines_.size()) - (lastLine_ - firstLine_ + 1);
}

bool Side::lines_cover(uint32_t a, uint32_t b) const
{
    const int64_t lineA = lineOfObject(a), lineB = lineOfObject(b);
    Box boxA, boxB;
    if (lineA == lineB)
        return true;
    if (!lineBox(lineA, boxA) || !lineBox(lineB, boxB))
        return false;
    const int32_t shared = boxA.overlap(boxB);
    return shared > 0 && (boxA.height() + boxB.height()) / 8 <= shared;
}

namespace {

std::vector<CFragment *> remaining(std::vector<CFragment> &fragments)
{
    std::vector<CFragment *> left;
    for (CFragment &fragment : fragments)
        if (fragment.status != CFragment::DELETED)
            left.push_back(&fragment);
    return left;
}

bool was_moved(const CFragment &fragment)
{
    return fragment.difference & DIFF_ORDER && fragment.status == CFragment::LINKED;
}

} // namespace

void Side::correctLineEnds()
{
    const std::vector<CFragment *> left = remaining(fragments);
    if (left.empty())
        return;
    const CVoteRes &objects = *result_;
    CFragment &first = *left.front(), &last = *left.back();
    if (first_) {
        if (!first.setBefore)
            first.before = objects[first_ - 1].flags & ENDS;
        if (was_moved(first) && int32_t(objects[first_ - 1].left) > first.box.right &&
            !lines_cover(first_ - 1, first.first))
            first.before |= VOTE_LINE_END;
    }
    for (size_t i = 0; i + 1 < left.size(); ++i) {
        CFragment &a = *left[i], &b = *left[i + 1];
        if ((was_moved(a) || was_moved(b)) && a.box.left > b.box.right && !lines_cover(a.first, b.first)) {
            a.after |= VOTE_LINE_END;
            b.before |= VOTE_LINE_END;
        }
    }
    if (!last.setAfter) // what stood behind it may have been moved away
        last.after |= objects[end_ - 1].flags & ENDS;
    if (end_ < objects.GetObjNum() && was_moved(last) && last.box.left > Box(objects[end_]).right &&
        !lines_cover(last.first, end_))
        last.after |= VOTE_LINE_END;
}

void Side::correctWordEnds()
{
    constexpr int32_t WIDE_GAP = 5; // widths of a letter
    const std::vector<CFragment *> left = remaining(fragments);
    if (left.empty())
        return;
    const CVoteRes &objects = *result_;
    CFragment &first = *left.front(), &last = *left.back();
    const auto is_wide = [&](int32_t gap, uint32_t a, uint32_t b) {
        return b < objects.GetObjNum() && gap > WIDE_GAP * std::max(objects[a].width, objects[b].width);
    };
    if (first_ && !objects[first_ - 1].Has(VOTE_LINE_END) && !(first.before & VOTE_LINE_END) &&
        is_wide(first.box.left - Box(objects[first_ - 1]).right, first_ - 1, first.first))
        first.before |= VOTE_WORD_END;
    if (end_ < objects.GetObjNum() && last.count && !objects[last.end() - 1].Has(VOTE_LINE_END) &&
        !(last.after & VOTE_LINE_END) && is_wide(int32_t(objects[end_].left) - last.box.right, last.end() - 1, end_))
        last.after |= VOTE_WORD_END;
}

} // namespace voting::link
