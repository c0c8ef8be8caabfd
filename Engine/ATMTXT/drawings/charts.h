// Which drawings are charts, and how far each reaches: up to the next text, with its names, its numbers and its legend.
#pragma once

#include "ATMTXT/drawings/drawn_pictures.h"
#include "ATMTXT/drawings/ink_cells.h"
#include "ATMTXT/drawings/names.h"

namespace atm {

class Surroundings;

// What is on a page besides text.
struct Findings {
    std::vector<RECT> drawings{};
    std::vector<RECT> pictures{}, panels{}; // with a drawing: a chart may be no more than them
    std::vector<RECT> photographs{}, tables{};
    std::vector<Stroke> strokes{}; // of all drawings, however small
};

// Parts of one drawing that were found apart are joined.
void add_joined(std::vector<RECT> &drawings, RECT drawing);

bool is_as_large_as_chart(const RECT &rect, int resolution);

class Charts {
public:
    // `ink` is all that is printed, pale areas included.
    Charts(const Page &page, const Cells &ink, const DrawnPictures &pictures, const Names &names, const Findings &found)
        : page_(page), ink_(ink), pictures_(pictures), names_(names), found_(found)
    {
    }

    // Charts with all that stands around them, and the other drawings with what they cut.
    std::vector<RECT> with_surroundings() const;

private:
    struct Drawn;

    RECT block_around(const RECT &drawing, const Surroundings &surroundings) const;
    bool is_chart(const RECT &block, const std::vector<RECT> &drawings, bool isDrawing) const;
    Drawn drawn_in(const RECT &block, const RECT &core) const;
    RECT with_cut_parts(const RECT &drawing) const;
    RECT with_panels(RECT drawing) const;
    bool is_in_list(const RECT &drawing) const;

    const Page &page_;
    const Cells &ink_;
    const DrawnPictures &pictures_;
    const Names &names_;
    const Findings &found_;
};

} // namespace atm
