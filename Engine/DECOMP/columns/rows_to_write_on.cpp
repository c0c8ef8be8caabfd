// Lines to write on: "Name ______ Born ______" is one line, however much room the answer has.
//
// A line to write on stands at the foot of a row and fills the room behind a word, up to the next one or to the margin. Rows
// follow each other as long as each has one; where none stands between two words, they are read like any text.
#include "DECOMP/columns/searches.h"

namespace decomp {

namespace {

// Behind one of a row's fields, up to the next one where there is any.
bool is_behind(const RuleLine &rule, const Row &row, size_t field, int reach)
{
    const int left = row.fields[field].right, right = rule.x + rule.length;
    const bool atFoot = std::abs(rule.y - row.rect.bottom) < Height(row.rect) / 2;
    return atFoot && Near(rule.x, left, reach) &&
           (field + 1 == row.fields.size() || Near(right, row.fields[field + 1].left, reach));
}

} // namespace

std::vector<RECT> FindRowsToWriteOn(const Context &c, const PageRows &rows)
{
    constexpr int REACH = 10; // a tenth of an inch
    const int reach = c.xres / REACH;
    const auto has = [&](const Row &row, size_t field) {
        return std::any_of(c.horizontalRules.begin(), c.horizontalRules.end(),
                           [&](const RuleLine &rule) { return is_behind(rule, row, field, reach); });
    };
    const int mostWhite = c.yres / 2; // half an inch
    std::vector<RECT> found;
    for (size_t r = 0; r < rows.count();) {
        RECT all{};
        bool joins = false;
        const size_t start = r;
        for (; r < rows.count() && (r == start || rows.white_above(r) < mostWhite); ++r) {
            const size_t fields = rows[r].fields.size();
            size_t field = 0;
            while (field < fields && !has(rows[r], field))
                ++field;
            if (field == fields)
                break;
            joins |= fields > 1;
            all = Hull(all, rows[r].rect);
        }
        if (joins)
            found.push_back(all);
        r = std::max(r, start + 1);
    }
    return found;
}

} // namespace decomp
