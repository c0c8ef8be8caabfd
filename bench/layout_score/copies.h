// A page as other scans would give it, and how alike two readings of its words are.
#pragma once

#include <cmath>
#include <string>
#include <vector>

#include "layout_score/truth.h"
#include "layout_score/zones.h"

// A page as grey levels, 0 to 255 black.
struct Grey {
    int width, height;
    std::vector<float> ink;
    float at(int x, int y) const
    {
        return x >= 0 && y >= 0 && x < width && y < height ? ink[size_t(y) * size_t(width) + size_t(x)] : 0;
    }
    float between(float x, float y) const
    {
        const float left = std::floor(x), top = std::floor(y), dx = x - left, dy = y - top;
        const int i = int(left), j = int(top);
        return (at(i, j) * (1 - dx) + at(i + 1, j) * dx) * (1 - dy) +
               (at(i, j + 1) * (1 - dx) + at(i + 1, j + 1) * dx) * dy;
    }
};

Grey grey_of(PIX *page);
Grey softened(const Grey &page); // as a lens that is not quite sharp sees it

inline const std::vector<std::string> COPIES = {"moved", "turned", "soft", "noisy", "thin", "bold"};
PIX *copy_of(PIX *page, const Grey &sharp, const Grey &soft, size_t kind); // one of COPIES

// The words' numbers as the zones are read: table by cells, each part along its lines.
std::vector<int> reading(const std::vector<const Word *> &words, const Zones &zones);
// Share of the characters that both have in the same order.
double same_text(const std::vector<const Word *> &words, const std::vector<int> &a, const std::vector<int> &b);
