// A blob is copied with all that lies in its box, since what faded may lie anywhere in it. Its shades are spread
// between those of its ink and of the paper around it; so light or shaded paper and white letters come out alike.
#include "shades.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace core {
namespace {

constexpr int kSoft = 2; // pixels around the ink that belong to its edge
constexpr uint8_t kWhite = 255;

Box grown(const Box &box, int by, const Box &limit)
{
    return common({box.left - by, box.top - by, box.right + by, box.bottom + by}, limit);
}

// Ink and paper of a blob, and the way from one to the other.
struct Levels {
    int ink = 0, paper = kWhite;

    uint8_t stretched(uint8_t shade) const
    {
        return uint8_t(std::clamp(kWhite * (shade - ink) / (paper - ink), 0, int(kWhite)));
    }
};

class Drawing {
public:
    Drawing(const Shades &shades, const Ink &ink, const Box &area)
        : m_ink(ink), m_area(area), m_source(size_t(area.width()) * area.height()), m_drawn(m_source.size(), kWhite)
    {
        for (int y = area.top; y < area.bottom; ++y)
            shades.read(y, area.left, area.right, &m_source[place(area.left, y)]);
    }

    void copy(const Box &box, const Levels &levels)
    {
        for (int y = box.top; y < box.bottom; ++y)
            for (size_t i = place(box.left, y), end = i + size_t(box.width()); i < end; ++i)
                m_drawn[i] = std::min(m_drawn[i], levels.stretched(m_source[i]));
    }

    void erase(const Box &box)
    {
        for (int y = box.top; y < box.bottom; ++y)
            std::fill_n(&m_drawn[place(box.left, y)], box.width(), kWhite);
    }

    // The paper is what lies around the blob, without the ink of its neighbours.
    Levels measure(const Blob &blob) const
    {
        int64_t sum = 0;
        for (const Run &run : m_ink.runs_of(blob))
            for (int x = run.left; x < run.right; ++x)
                sum += m_source[place(x, run.y)];
        const int ink = int(sum / std::max(1, blob.area));
        std::vector<uint8_t> around;
        const Box ring = grown(blob.box, kSoft + 1, m_area);
        for (int x = ring.left; x < ring.right; ++x)
            for (int y : {ring.top, ring.bottom - 1})
                around.push_back(m_source[place(x, y)]);
        for (int y = ring.top; y < ring.bottom; ++y)
            for (int x : {ring.left, ring.right - 1})
                around.push_back(m_source[place(x, y)]);
        const auto quarter = around.begin() + long(around.size() / 4);
        std::nth_element(around.begin(), quarter, around.end(),
                         [&](uint8_t a, uint8_t b) { return std::abs(a - ink) > std::abs(b - ink); });
        return {ink, *quarter == ink ? ink + 1 : *quarter};
    }

    const Box &area() const { return m_area; }
    std::vector<uint8_t> take() { return std::move(m_drawn); }

private:
    size_t place(int x, int y) const { return size_t(y - m_area.top) * m_area.width() + size_t(x - m_area.left); }

    const Ink &m_ink;
    Box m_area;
    std::vector<uint8_t> m_source, m_drawn;
};

} // namespace

Shades::Shades(int width, int height, const uint8_t *lines, int64_t bytesPerLine, float enlarged)
    : m_width(width), m_height(height), m_enlarged(enlarged), m_pixels(size_t(width) * height)
{
    for (int y = 0; y < height; ++y)
        std::memcpy(&m_pixels[size_t(y) * width], lines + y * bytesPerLine, size_t(width));
}

Box Shades::around(const Box &box) const
{
    return grown(box, kSoft, {0, 0, int(m_enlarged * float(m_width)), int(m_enlarged * float(m_height))});
}

void Shades::read(int y, int left, int right, uint8_t *out) const
{
    const auto line = [&](int at) { return &m_pixels[size_t(std::clamp(at, 0, m_height - 1)) * m_width]; };
    if (m_enlarged == 1) {
        std::memcpy(out, line(y) + left, size_t(std::min(right, m_width) - left));
        return;
    }
    const float sourceY = float(y) / m_enlarged, part = sourceY - std::floor(sourceY);
    const uint8_t *above = line(int(sourceY)), *below = line(int(sourceY) + 1);
    for (int x = left; x < right; ++x) {
        const float sourceX = float(x) / m_enlarged;
        const int first = std::min(int(sourceX), m_width - 1), second = std::min(first + 1, m_width - 1);
        const float share = sourceX - float(int(sourceX));
        const float upper = above[first] + share * float(above[second] - above[first]);
        const float lower = below[first] + share * float(below[second] - below[first]);
        *out++ = uint8_t(upper + part * (lower - upper) + 0.5f);
    }
}

std::vector<uint8_t> draw_shaded(const Shades &shades, const Ink &ink, std::span<const uint32_t> blobs,
                                 const std::vector<Box> &rules, const Box &area)
{
    Drawing drawing(shades, ink, area);
    std::vector<bool> wanted(ink.blobs.size());
    std::vector<Levels> levels;
    for (uint32_t blob : blobs) {
        wanted[blob] = true;
        levels.push_back(drawing.measure(ink.blobs[blob]));
        drawing.copy(grown(ink.blobs[blob].box, kSoft, area), levels.back());
    }
    for (const Box &rule : rules)
        drawing.erase(grown(rule, kSoft, area));
    const auto each_run = [&](const Blob &blob, int by, auto &&work) {
        if (!grown(blob.box, by, area).empty())
            for (const Run &run : ink.runs_of(blob))
                if (const Box box = grown({run.left, run.y, run.right, run.y + 1}, by, area); !box.empty())
                    work(box);
    };
    for (size_t i = 0; i < ink.blobs.size(); ++i)
        if (!wanted[i])
            each_run(ink.blobs[i], kSoft, [&](const Box &box) { drawing.erase(box); });
    for (size_t i = 0; i < blobs.size(); ++i) // what neighbours and rules took along
        each_run(ink.blobs[blobs[i]], 1, [&](const Box &box) { drawing.copy(box, levels[i]); });
    return drawing.take();
}

} // namespace core
