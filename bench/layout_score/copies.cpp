/*
 * Turns a one-bit page into slightly altered copies and measures how far the reading order of its
 * words changes on them. grey_of gives the page as grey levels and softened blurs these; copy_of
 * needs both results, samples one of them and cuts it back to one bit. reading then puts words in
 * the order of a set of zones, and same_text weighs two such orders. Both name words by their
 * index in the vector passed in, so the same vector must serve for all readings that are compared.
 */
#include "layout_score/copies.h"

#include <algorithm>

Grey grey_of(PIX *page)
{
    Grey g{pixGetWidth(page), pixGetHeight(page), {}};
    g.ink.reserve(size_t(g.width) * size_t(g.height));
    for (int y = 0; y < g.height; ++y)
        for (int x = 0; x < g.width; ++x)
            g.ink.push_back(GET_DATA_BIT(pixGetData(page) + ptrdiff_t(y) * pixGetWpl(page), x) ? 255 : 0);
    return g;
}

Grey softened(const Grey &g)
{
    // The three weights 0.21, 0.58 and 0.21 add up to 1, so even areas keep their level. A lone
    // black pixel falls to 0.58 * 0.58 * 255, about 86, and is lost at a limit of 127.5.
    constexpr float SIDE = 0.21f;
    Grey rows = g, soft = g;
    for (int y = 0; y < g.height; ++y)
        for (int x = 0; x < g.width; ++x)
            rows.ink[size_t(y) * size_t(g.width) + size_t(x)] =
                SIDE * (g.at(x - 1, y) + g.at(x + 1, y)) + (1 - 2 * SIDE) * g.at(x, y);
    for (int y = 0; y < g.height; ++y)
        for (int x = 0; x < g.width; ++x)
            soft.ink[size_t(y) * size_t(g.width) + size_t(x)] =
                SIDE * (rows.at(x, y - 1) + rows.at(x, y + 1)) + (1 - 2 * SIDE) * rows.at(x, y);
    return soft;
}

PIX *copy_of(PIX *page, const Grey &sharp, const Grey &soft, size_t kind)
{
    // The slope is an angle in radians about the middle of the page: on 3300 rows the top one is
    // sampled 2.9 pixels aside.
    const float slope = kind == 1 ? 0.00175f : 0, shift = kind == 0 ? 0.4f : 0;
    // The end of a stroke one pixel wide has 0.79 * 0.58 * 255, about 117, after softening: black
    // at the limit 112, white at the other two.
    const float limit = kind == 4 ? 144 : kind == 5 ? 112 : 127.5f;
    const Grey &from = kind < 2 ? sharp : soft;
    uint32_t random = 1;
    PIX *copy = pixCreateTemplate(page);
    for (int y = 0; y < from.height; ++y)
        for (int x = 0; x < from.width; ++x) {
            float ink = kind < 2 ? from.between(float(x) + shift + slope * float(y - from.height / 2),
                                                float(y) + shift - slope * float(x - from.width / 2))
                                 : from.at(x, y);
            if (kind == 3) {
                // The seed is the same for each copy, so the noise repeats from run to run. The
                // top byte gives -32 to 31.75 grey levels, which flips just those pixels that
                // softening left near the limit.
                random = random * 1664525 + 1013904223;
                ink += float(int(random >> 24) - 128) / 4;
            }
            if (ink > limit)
                SET_DATA_BIT(pixGetData(copy) + ptrdiff_t(y) * pixGetWpl(copy), x);
        }
    return copy;
}

std::vector<int> reading(const std::vector<const Word *> &words, const Zones &zones)
{
    struct Placed {
        size_t zone, cell;
        double top, middle, left;
        int word;
    };
    std::vector<Placed> placed;
    for (size_t w = 0; w < words.size(); ++w) {
        const Edges &b = words[w]->box;
        const Point p = {(b.left + b.right) / 2, (b.top + b.bottom) / 2};
        const auto zone =
            std::find_if(zones.begin(), zones.end(), [&](const Zone &z) { return z.type != 'g' && z.holds(p); });
        // A word in no text zone is left out, so the answer can be shorter than the words.
        if (zone == zones.end())
            continue;
        // Stays at the number of cells when none holds the middle, which puts such words behind
        // the cells of their zone.
        size_t cell = 0;
        while (cell < zone->cells.size() && !(zone->cells[cell].left <= p.x && p.x < zone->cells[cell].right &&
                                              zone->cells[cell].top <= p.y && p.y < zone->cells[cell].bottom))
            ++cell;
        placed.push_back({size_t(zone - zones.begin()), cell, b.top, p.y, b.left, int(w)});
    }
    std::stable_sort(placed.begin(), placed.end(), [](const Placed &a, const Placed &b) {
        return a.zone != b.zone ? a.zone < b.zone : a.cell != b.cell ? a.cell < b.cell : a.middle < b.middle;
    });
    for (size_t i = 0; i < placed.size();) {
        size_t end = i + 1;
        // A quarter of the first word's height below its middle: with top 100 and middle 120 the
        // line takes middles below 130. The limit stays that of the first word, so a slanting row
        // cannot drift into the next line.
        const double limit = placed[i].middle + (placed[i].middle - placed[i].top) / 2;
        while (end < placed.size() && placed[end].zone == placed[i].zone && placed[end].cell == placed[i].cell &&
               placed[end].middle < limit)
            ++end;
        std::stable_sort(placed.begin() + ptrdiff_t(i), placed.begin() + ptrdiff_t(end),
                         [](const Placed &a, const Placed &b) { return a.left < b.left; });
        i = end;
    }
    std::vector<int> order;
    for (const Placed &p : placed)
        order.push_back(p.word);
    return order;
}

double same_text(const std::vector<const Word *> &words, const std::vector<int> &a, const std::vector<int> &b)
{
    // Where each word stands in a, or -1. This needs a to name no word twice.
    std::vector<int> place(words.size(), -1);
    for (size_t i = 0; i < a.size(); ++i)
        place[size_t(a[i])] = int(i);
    std::vector<double> best(a.size()); // of what ends at each word of a
    double most = 0, all = 0;
    for (const Word *word : words)
        all += double(word->text.size());
    for (const int word : b) {
        const int at = place[size_t(word)];
        if (at < 0)
            continue;
        // The heaviest common sequence that ends before this word in a. With texts of 2, 1 and 3
        // characters, a = 0 1 2 and b = 2 0 1, word 2 alone gives 3 and words 0 and 1 together
        // give 3, so the answer is 3 / 6.
        double before = 0;
        for (int i = 0; i < at; ++i)
            before = std::max(before, best[size_t(i)]);
        best[size_t(at)] = before + double(words[size_t(word)]->text.size());
        most = std::max(most, best[size_t(at)]);
    }
    // Words that neither reading has still count in the whole, so a reading with gaps stays below
    // 1 even against itself.
    return all ? most / all : 1;
}
