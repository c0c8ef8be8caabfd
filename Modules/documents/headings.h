// Which paragraphs of a document are headings.
//
// One look has one level, on all pages: sizes are measured and scatter, so each paragraph takes the size that most short
// ones near it have. Text that is clearly larger than the document's own is a heading. So are bold lines of its size
// when several stand above paragraphs of text.
#pragma once

#include <unordered_map>

#include "document.h"

class Headings {
public:
    explicit Headings(const Document &document);

    struct Heading {
        int level = 0; // 1 to 3; 0: ordinary text
        int size = 0;  // points
        bool bold = false;
    };
    // Of a paragraph of that document.
    Heading operator[](const TextParagraph &paragraph) const;

private:
    std::unordered_map<const TextParagraph *, Heading> headings_;
};

// The first heading, else the first words.
std::string title_of(const Document &document, const Headings &headings);
