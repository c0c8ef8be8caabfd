// Single lines of a page, cut out, straightened and read.
#pragma once

#include "ImgProc/turning/line_engine.h"
#include "ImgProc/turning/up_down.h"

// A line read both ways.
struct BothWays {
    Reading upright, turned;
};

// `vote` has the lines of the level `text`, and remembers which of them were taken.
class SingleLines {
public:
    SingleLines(CImage &bin, const LinedGlyphs &text, UpDownVote &vote, int slope, bool vertical)
        : bin_(bin), text_(text), vote_(vote), slope_(slope), vertical_(vertical)
    {
    }

    // The longest that was not taken yet; null when only short ones are left.
    const TextLine *next();
    RECT place(const TextLine &line) const;
    // As it stands, or as it looks from the other side of the sheet. False when there is no engine to read with, or nothing to
    // read.
    bool read(const TextLine &line, int attempt, BothWays &readings, bool mirrored = false) const;

private:
    CImage &bin_;
    const LinedGlyphs &text_;
    UpDownVote &vote_;
    const int slope_; // per mille
    const bool vertical_;
};
