// What text of one look has in common on a page. Each paragraph is measured, and most of the text decides.
#pragma once

#include <map>

#include "document.h"

class UsualLooks {
public:
    explicit UsualLooks(const TextPage &page);

    // Per cent of the document's fonts.
    int letter_width(const TextParagraph &paragraph) const;
    // From line to line, twips; `single` where nothing is told, in so much room.
    int line_step(const TextParagraph &paragraph, int single, int room) const;

private:
    struct Look {
        int font, size;
        bool bold;
        auto operator<=>(const Look &) const = default;
    };
    struct Usual {
        int letterWidth = 100; // per cent
        int step = 0;          // from line to line, 0 unknown
    };

    static Look look_of(const TextParagraph &paragraph);
    Usual usual(const TextParagraph &paragraph) const;

    std::map<Look, Usual> looks_;
};
