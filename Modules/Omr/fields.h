// The answer fields of a form: boxes, cells of a table, circles, ovals, brackets.
#pragma once

#include <optional>

#include "outlines.h"

namespace zones {

class FieldFinder {
public:
    explicit FieldFinder(HIMG page) : page_(page) {}

    // In lines; none where no outline is printed. `pale` is the same zone with its pale ink, or has none.
    std::vector<std::vector<Field>> find(const Zone &zone, const Zone &pale);
    // Whether fields of this page have one.
    bool has_outline() { return usual().has_value(); }

private:
    const std::optional<Outline> &usual();
    std::vector<Field> find_all(const Zone &zone);

    const HIMG page_;
    bool isKnown_ = false;
    std::optional<Outline> usual_;
};

} // namespace zones
