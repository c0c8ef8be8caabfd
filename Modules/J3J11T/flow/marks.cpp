#include <algorithm>
#include <utility>

#include "flow.h"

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
