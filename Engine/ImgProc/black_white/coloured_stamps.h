// Rubber stamps in a colour, over black print. As greys the two have nearly one shade; their colours tell them apart.
//
// Coloured letters and rules stand on paper of their own. The ink of a stamp runs into the letters below it, again and again.
#pragma once

#include <vector>

#include "img.h"

struct PaperColour {
    int light = 255, grey = 255, tinge = 0; // its lightest colour, its grey level, and how far its colours differ

    bool differs_from(int otherTinge) const { return 5 * (otherTinge - tinge) > light; }
};

class ColouredStamps {
public:
    explicit ColouredStamps(CImage *page); // finds none on a grey one

    bool any() const { return !stamps_.empty(); }
    // Takes their ink out of the page's greys where black print is near. What stands on free paper stays to be read.
    void clear_from(CImage &greys) const;

private:
    struct Stamp {
        std::vector<POINT> cells; // with black print near
        int ink;                  // level of its lightest colour
    };

    CImage *const page_;
    const int cellSize_;
    PaperColour paper_;
    std::vector<Stamp> stamps_;
};
