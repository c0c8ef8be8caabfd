#include "page_extras.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

namespace {

void put_marks(TextParagraph &paragraph)
{
    std::vector<TextRun> runs;
    TextStyle style;
    int color = 0;
    const auto add = [&](const std::string &text) {
        style.color = color;
        if (!text.empty())
            runs.push_back({style, text});
    };
    auto mark = paragraph.marks.begin();
    size_t before = 0; // bytes of text
    for (const TextRun &run : paragraph.runs) {
        style = run.style;
        size_t from = 0;
        for (; mark != paragraph.marks.end() && mark->at < before + run.text.size(); ++mark) {
            add(run.text.substr(from, mark->at - before - from));
            from = mark->at - before;
            color = mark->color;
            add(mark->text);
        }
        add(run.text.substr(from));
        before += run.text.size();
    }
    for (; mark != paragraph.marks.end(); ++mark) {
        color = mark->color;
        add(mark->text);
    }
    paragraph.runs = std::move(runs);
    paragraph.marks.clear();
}

// Above the text that a picture stands on, else below the text that it hangs under: the place in the reading order.
size_t place_in_order(const std::vector<TextBlock> &text, const RECT &picture)
{
    size_t below = text.size(), above = text.size();
    const int middle = (picture.top + picture.bottom) / 2;
    for (size_t i = 0; i < text.size(); ++i) {
        const RECT &rect = text[i].rect;
        if (rect.left >= picture.right || rect.right <= picture.left)
            continue;
        if (rect.top >= middle && (below == text.size() || rect.top < text[below].rect.top))
            below = i;
        if (rect.top < middle && (above == text.size() || rect.bottom > text[above].rect.bottom))
            above = i;
    }
    return below < text.size() ? below : above < text.size() ? above + 1 : text.size();
}

} // namespace

void put_marks(std::vector<TextBlock> &page)
{
    const auto put = [](TextParagraph &paragraph) { put_marks(paragraph); };
    for (TextBlock &block : page) {
        std::for_each(block.paragraphs.begin(), block.paragraphs.end(), put);
        for (TableRow &row : block.rows) {
            for (auto &cell : row.cells)
                std::for_each(cell.begin(), cell.end(), put);
        }
    }
}

void put_pictures_in_order(std::vector<TextBlock> &page)
{
    const auto isText = [](const TextBlock &block) { return !block.picture; };
    if (std::all_of(page.begin(), page.end(), isText))
        return;
    const auto end = std::stable_partition(page.begin(), page.end(), isText);
    std::vector<TextBlock> pictures(std::make_move_iterator(end), std::make_move_iterator(page.end()));
    page.erase(end, page.end());
    std::vector<size_t> places;
    for (const TextBlock &picture : pictures)
        places.push_back(place_in_order(page, picture.rect));
    for (size_t at = page.size() + 1; at-- > 0;) {
        for (size_t i = pictures.size(); i-- > 0;) {
            if (places[i] == at)
                page.insert(page.begin() + std::ptrdiff_t(at), std::move(pictures[i]));
        }
    }
}

int place_of(const RECT &picture, int left, int right)
{
    constexpr int NEAR_SHARE = 10;
    const int before = picture.left - left, behind = right - picture.right;
    if (std::abs(before - behind) < (right - left) / NEAR_SHARE)
        return CENTRE;
    return before > behind + (picture.right - picture.left) ? RIGHT : LEFT;
}
