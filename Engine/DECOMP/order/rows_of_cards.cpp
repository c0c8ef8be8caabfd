// Cards of a catalogue stand side by side and below each other, and each row of them is read before the next one.
//
// A card is a frame, or a text close below a picture. Columns may have two of these level by chance, but hardly once more
// further down, with nothing that goes on past them.
#include "DECOMP/order/order.h"

namespace decomp {

namespace {

constexpr int FIFTH = 5; // of an inch
constexpr int LEVEL = 4; // a quarter of that

// The search for boxes leaves out those that are lower than an inch.
std::vector<RECT> low_frames(const Context &c, int near)
{
    const auto has_side = [&](int x, const RECT &frame) {
        return std::any_of(c.verticalRules.begin(), c.verticalRules.end(), [&](const RuleLine &side) {
            return Near(side.x, x, near) && side.y < frame.top + near && side.y + side.length > frame.bottom - near;
        });
    };
    std::vector<RECT> frames;
    for (const RuleLine &top : c.horizontalRules) {
        const RuleLine *bottom = nullptr;
        for (const RuleLine &rule : c.horizontalRules)
            if (rule.y > top.y + near && rule.y < top.y + c.yres && Near(rule.x, top.x, near) &&
                Near(rule.length, top.length, near) && (!bottom || rule.y < bottom->y))
                bottom = &rule;
        if (!bottom)
            continue;
        if (const RECT frame = {top.x, top.y, top.x + top.length, bottom->y};
            has_side(frame.left, frame) && has_side(frame.right, frame))
            frames.push_back(frame);
    }
    return frames;
}

class Cards {
public:
    Cards(const Context &c, const std::vector<Block> &blocks) : fifth_(c.unit / FIFTH), level_(fifth_ / LEVEL)
    {
        std::vector<RECT> pictures;
        for (const Block &b : blocks)
            if (IsPicture(b))
                pictures.push_back(b.rect);
            else if (IsTextLike(b))
                texts_.push_back(b.rect);
        for (const RECT &text : texts_)
            if (std::any_of(pictures.begin(), pictures.end(), [&](const RECT &p) { return is_below(text, p); }))
                captions_.push_back(text);
        std::vector<RECT> frames = low_frames(c, level_);
        for (const RuleBox &box : c.boxes)
            frames.push_back(box.rect);
        for (const RECT &frame : frames)
            if (std::any_of(texts_.begin(), texts_.end(),
                            [&](const RECT &r) { return Contains(Widened(frame, level_), r); }))
                frames_.push_back(frame);
    }

    std::vector<RECT> ends() const
    {
        std::vector<RECT> ends;
        add_ends(rows_of(captions_, false), false, ends);
        add_ends(rows_of(frames_, true), true, ends);
        return ends;
    }

private:
    using Row = std::vector<RECT>;

    bool is_below(const RECT &text, const RECT &picture) const
    {
        return OverlapAcross(text, picture) && text.top >= picture.bottom - level_ &&
               text.top < picture.bottom + fifth_;
    }

    // Cards side by side that begin level; frames end level, too.
    std::vector<Row> rows_of(const std::vector<RECT> &cards, bool framed) const
    {
        std::vector<Row> rows;
        for (const RECT &card : cards) {
            const auto row = std::find_if(rows.begin(), rows.end(), [&](const Row &r) {
                return Near(card.top, r[0].top, level_) && (!framed || Near(card.bottom, r[0].bottom, level_)) &&
                       std::none_of(r.begin(), r.end(), [&](const RECT &other) { return OverlapAcross(other, card); });
            });
            (row == rows.end() ? rows.emplace_back() : *row).push_back(card);
        }
        std::erase_if(rows, [](const Row &row) { return row.size() < 2; });
        return rows;
    }

    // Two cards at least have one of the upper row above them.
    bool follows(const Row &lower, const Row &upper) const
    {
        return std::count_if(lower.begin(), lower.end(), [&](const RECT &card) {
                   return std::any_of(upper.begin(), upper.end(), [&](const RECT &above) {
                       return above.bottom <= card.top + level_ && OverlapAcross(above, card);
                   });
               }) > 1;
    }

    // Unless a text goes on past it.
    void add_end(const RECT &row, int y, std::vector<RECT> &ends) const
    {
        const RECT line = {row.left, y - level_, row.right, y + level_};
        const auto goes_on = [&](const RECT &r) {
            return OverlapAcross(r, line) && r.top < line.top && r.bottom > line.bottom;
        };
        if (std::none_of(texts_.begin(), texts_.end(), goes_on))
            ends.push_back({row.left, y, row.right, y});
    }

    void add_ends(const std::vector<Row> &rows, bool framed, std::vector<RECT> &ends) const
    {
        for (const Row &row : rows) {
            if (std::none_of(rows.begin(), rows.end(), [&](const Row &above) { return follows(row, above); }))
                continue;
            RECT all{};
            for (const RECT &card : row)
                all = Hull(all, card);
            add_end(all, all.top, ends);
            if (framed)
                add_end(all, all.bottom, ends);
        }
    }

    const int fifth_, level_;
    std::vector<RECT> texts_, captions_, frames_;
};

} // namespace

std::vector<RECT> EndsOfCards(const Context &c, const std::vector<Block> &blocks) { return Cards(c, blocks).ends(); }

} // namespace decomp
