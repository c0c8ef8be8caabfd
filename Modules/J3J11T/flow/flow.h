// Makes paragraphs of the lines of a page. steps.h tells how.
#pragma once

#include "document.h"

// As a person would read them: paragraphs that the columns tore apart are joined, divided words become whole, and short lines
// stay lines.
void let_text_flow(std::vector<TextBlock> &page, int language, int resolution, Blocks blocks = Blocks::FLOW);

// Keeps the lines outside tables as they are.
void keep_page_lines(std::vector<TextBlock> &page, int language);

// Marks around what may be misread go back into the text: their colours and texts become runs of their own.
void put_marks(std::vector<TextBlock> &page);
