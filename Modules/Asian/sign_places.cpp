#include "sign_places.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "medians.h"

namespace asian {
namespace {

using reading::Character;
using reading::CharacterLine;

std::vector<Gap> gaps_of(Pix *line)
{
    constexpr int INK = 160;
    const int width = pixGetWidth(line), height = pixGetHeight(line);
    std::vector<uint8_t> darkest(size_t(width), 255);
    const l_uint32 *row = pixGetData(line);
    for (int y = 0; y < height; ++y, row += pixGetWpl(line))
        for (int x = 0; x < width; ++x)
            darkest[size_t(x)] = std::min(darkest[size_t(x)], uint8_t(GET_DATA_BYTE(row, x)));
    std::vector<Gap> gaps{{0, 0}};
    for (int x = 0; x < width; ++x)
        if (darkest[size_t(x)] >= INK) {
            if (gaps.back().to < x)
                gaps.push_back({x, x});
            gaps.back().to = x + 1;
        }
    if (gaps.back().to < width)
        gaps.push_back({width, width});
    return gaps;
}

// The network names them at steps of a few columns, and some too early.
float pitch_of(const CharacterLine &line, int height)
{
    constexpr size_t FEW = 3;
    constexpr float OF_HEIGHT = 1.08f, ALIKE = 0.15f;
    std::vector<int> pitches;
    for (size_t i = 1; i < line.size(); ++i)
        if (is_sure_syllable(line[i - 1]) && is_sure_syllable(line[i]) && !line[i].startsWord)
            pitches.push_back(line[i].seen - line[i - 1].seen);
    if (pitches.size() < FEW)
        return OF_HEIGHT * float(height);
    const float usual = float(median(std::vector<int>(pitches)));
    std::erase_if(pitches, [=](int pitch) { return std::abs(float(pitch) - usual) > ALIKE * usual; });
    return pitches.empty() ? usual : float(std::accumulate(pitches.begin(), pitches.end(), 0)) / float(pitches.size());
}

} // namespace

bool is_syllable(const Character &sign) { return sign.code >= U'가' && sign.code <= U'힣'; }

bool is_sure_syllable(const Character &sign)
{
    constexpr float SURE = 95; // per cent
    return is_syllable(sign) && sign.confidence >= SURE;
}

SignPlaces::SignPlaces(const CharacterLine &line, Pix *picture, int height)
    : pitch_(pitch_of(line, height)), gaps_(gaps_of(picture))
{
}

// Beside letters a syllable may be seen before its end. Those behind it, and the space behind their word, tell better.
Gap SignPlaces::start_of(const CharacterLine &line, size_t syllable) const
{
    constexpr size_t FEW = 3;
    constexpr float PAPER = 0.12f; // beside the ink of a syllable
    float start = 0;
    for (size_t i = syllable; i < std::min(line.size(), syllable + FEW) && is_syllable(line[i]); ++i) {
        const float before = pitch_ * float(i - syllable + 1);
        start = std::max(start, float(line[i].seen) - before);
        if (i + 1 == line.size() || line[i + 1].startsWord) {
            start = std::max(start, float(end_of_word(line[i].seen)) + PAPER * pitch_ - before);
            break;
        }
    }
    return nearest(start);
}

Gap SignPlaces::end_of(const Character &sign) const { return nearest(float(sign.seen)); }

bool SignPlaces::is_space(Gap gap) const
{
    constexpr float SPACE = 0.2f;
    return float(gap.width()) > SPACE * pitch_;
}

bool SignPlaces::has_space_at(int column) const
{
    constexpr float NEAR = 0.4f;
    return std::ranges::any_of(
        gaps_, [&](Gap gap) { return is_space(gap) && std::abs(float(gap.middle() - column)) < NEAR * pitch_; });
}

bool SignPlaces::has_ink_between(Gap left, Gap right) const
{
    constexpr float LEAST = 0.3f;
    int ink = right.from - left.to;
    for (const Gap &gap : gaps_)
        ink -= std::max(0, std::min(right.from, gap.to) - std::max(left.to, gap.from));
    return float(ink) > LEAST * pitch_;
}

void SignPlaces::put_right(CharacterLine &line) const
{
    for (size_t i = 0; i < line.size(); ++i)
        if (is_syllable(line[i])) {
            line[i].rough.left = start_of(line, i).middle();
            line[i].rough.right = nearest(float(line[i].rough.left) + pitch_).middle();
        }
}

Gap SignPlaces::nearest(float column) const
{
    constexpr float NEAR = 0.35f;
    Gap best{int(column), int(column)};
    float least = NEAR * pitch_;
    for (const Gap &gap : gaps_) {
        const float away = std::max({0.0f, float(gap.from) - column, column - float(gap.to)});
        if (away < least) {
            best = gap;
            least = away;
        }
    }
    return best;
}

// 0 where no space is near.
int SignPlaces::end_of_word(int seen) const
{
    constexpr float EARLY = 0.7f, LATE = 0.5f;
    const auto end = std::ranges::find_if(gaps_, [&](Gap gap) {
        const float behind = float(gap.from - seen) / pitch_;
        return (is_space(gap) || &gap == &gaps_.back()) && behind > -LATE && behind < EARLY;
    });
    return end == gaps_.end() ? 0 : end->from;
}

} // namespace asian
