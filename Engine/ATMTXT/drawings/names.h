// The words around a chart: the numbers of its axes, the names of its parts, its legend. They are small, and set neither in lines below
// each other as text is nor in the rows of a table.
#pragma once

#include "ATMTXT/drawings/drawn_pictures.h"
#include "ATMTXT/page.h"

namespace atm {

class Names {
public:
    explicit Names(const Page &page);

    // Whether several stand on a picture or close to it, as on no photograph.
    bool are_around(const RECT &picture) const;

    // The chart with its names, or alone where only a caption or an address stands beside it.
    RECT with_names(const RECT &chart, const DrawnPictures &pictures) const;

private:
    struct Name {
        RECT rect{}, word{}; // without a mark that was read as a letter
        bool isNumber = false, isOfText = false, isAxis = false;
    };

    bool have_legend(const RECT &chart, const DrawnPictures &pictures) const;
    bool stands_apart(const Name &name) const;
    bool is_near(const RECT &chart, const Name &name, bool hasMark) const;

    const int inch_;
    std::vector<Name> names_{};
    std::vector<RECT> texts_{};
    const std::vector<RECT> &rules_;
};

} // namespace atm
