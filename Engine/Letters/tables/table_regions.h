// The parts of a page that no obstacle crosses, the most promising first.
#pragma once

#include "Letters/tables/text_page.h"

namespace letters {

class TableRegions {
public:
    // The page around all its obstacles.
    explicit TableRegions(const TextPage &);

    bool empty() const { return regions_.empty(); }
    RECT take_best();
    // A table was found in a region that had been taken. What lies around it comes back.
    void leave_around(const RECT &region, const RECT &table);

private:
    void cut_out(const RECT &);
    void cut(const RECT &region, const RECT &hole, int depth);
    void add(const RECT &part, int depth);
    void sort();
    int64_t score(const RECT &region) const;

    const TextPage &page_;
    std::vector<RECT> regions_; // the best last
    int cuts_ = 0;
};

} // namespace letters
