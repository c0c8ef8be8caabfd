// Where pictures stand in the order in which a page is read.

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "pictures_in_text.h"

namespace {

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

int alignment_between(const RECT &zone, int left, int right)
{
    constexpr int NEAR_SHARE = 10;
    const int before = zone.left - left, behind = right - zone.right;
    if (std::abs(before - behind) < (right - left) / NEAR_SHARE)
        return CENTRE;
    return before > behind + (zone.right - zone.left) ? RIGHT : LEFT;
}
