#include "usual_looks.h"

#include <algorithm>
#include <cstdlib>

namespace {

// The value that most of the text stands around; 0 without text.
int middle(const std::map<int, size_t> &values)
{
    size_t all = 0, below = 0;
    for (const auto &[value, letters] : values)
        all += letters;
    for (const auto &[value, letters] : values) {
        below += letters;
        if (2 * below >= all)
            return value;
    }
    return 0;
}

} // namespace

UsualLooks::Look UsualLooks::look_of(const TextParagraph &paragraph)
{
    const TextStyle &style = paragraph.runs.front().style;
    return {style.font, paragraph.size(), style.bold};
}

UsualLooks::UsualLooks(const TextPage &page)
{
    std::map<Look, std::map<int, size_t>> widths, steps;
    for (const TextBlock &block : page.blocks) {
        for (const TextParagraph &paragraph : block.paragraphs) {
            if (paragraph.runs.empty() || !paragraph.place.lines)
                continue;
            widths[look_of(paragraph)][paragraph.place.letterWidth] += paragraph.text().size();
            if (paragraph.place.step)
                steps[look_of(paragraph)][paragraph.place.step] += paragraph.text().size();
        }
    }
    for (const auto &[look, values] : widths)
        looks_[look] = {middle(values), middle(steps[look])};
}

UsualLooks::Usual UsualLooks::usual(const TextParagraph &paragraph) const
{
    const auto found = paragraph.runs.empty() ? looks_.end() : looks_.find(look_of(paragraph));
    return found == looks_.end() ? Usual() : found->second;
}

// As all text of that look has it, but for a paragraph that was set in clearly smaller or larger letters.
int UsualLooks::letter_width(const TextParagraph &paragraph) const
{
    constexpr int NARROWEST = 50, WIDEST = 140, USUAL = 100, UNSEEN = 1, SAME_SHARE = 20, FEWEST_LINES = 3;
    const int common = usual(paragraph).letterWidth, own = paragraph.place.letterWidth;
    const bool differs = paragraph.place.lines >= FEWEST_LINES && std::abs(own - common) * SAME_SHARE > common;
    const int width = differs ? own : common;
    return std::abs(width - USUAL) <= UNSEEN ? USUAL : std::clamp(width, NARROWEST, WIDEST);
}

// As all text of that look has it, where that is nearly what was measured; a single line takes what room there is.
int UsualLooks::line_step(const TextParagraph &paragraph, int single, int room) const
{
    constexpr int SAME_SHARE = 12;
    const int usualStep = usual(paragraph).step, step = paragraph.place.step;
    if (step)
        return std::abs(step - usualStep) * SAME_SHARE <= usualStep ? usualStep : step;
    const int least = single * 3 / 4;
    return std::clamp(room, least, std::max(usualStep ? usualStep : single, least));
}
