// The order of one differing stretch, worked out once, and what can be asked about it.
#pragma once

#include "Vote/Link/side.h"

class CLinkExp {
public:
    CLinkExp(const CGetVSync &view, uint32_t part);

    void Free();
    const voting::link::Side &side(int32_t number) const { return sides_[number == 1 ? 0 : 1]; }
    int32_t WhichIndexOrderGood() const;

    // Counts of the words in a differing part, of both sides.
    struct WordRecord {
        uint32_t first[2], count[2];
        CVSpellExpert::CVChrStat words[2];
    };
    const std::vector<WordRecord> &records(); // made when first asked for

private:
    const CGetVSync *view_;
    voting::link::Side sides_[2];
    std::vector<WordRecord> records_;
    bool counted_ = false;
};
