// What the grey or colour page tells besides its black-and-white one: a more careful cut, and ruling lines too pale for it.
//
// Both take as long as the search for dark boxes, and need nothing of it: look_ahead() has them found meanwhile.
#pragma once

#include <memory>

#include "DECOMP/page/context.h"

namespace decomp {

class GreyPage {
public:
    explicit GreyPage(const Context &);
    ~GreyPage();

    void look_ahead();

    // Black and white, as large as the page. Once; null where there is none.
    std::unique_ptr<CImage> second_cut();
    std::unique_ptr<CImage> pale_rules();

private:
    class Made;
    std::unique_ptr<Made> second_, rules_; // null on patterned paper
};

} // namespace decomp
