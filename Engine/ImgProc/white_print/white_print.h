// Whether the white on a dark ground is print, and whether a light title on a photograph is one.
#pragma once

#include "ImgProc/black_white/print_lines.h"
#include "ImgProc/white_print/dark_ground.h"

// The lines of its print.
PrintLines lines_on(const DarkGround &ground, int resolution);
// The white lines in a part of a 1-bit page.
PrintLines white_lines_in(CImage *page, const RECT &area);

bool has_white_print(const DarkGround &dark, int resolution);
// On the ground as the page shows it: black print there needs no help.
bool has_black_print(CImage *page, const DarkGround &ground);

// ---- what looks like a title ----

// Letters are drawn in strokes. The coins of a photograph and the dots of a screen stand in lines, too, but they are solid.
bool is_solid(const DarkGround &title, int resolution);
// As the dots of a coarse screen leave between them.
bool is_small_print(const DarkGround &title, int resolution);
// In black. Between black letters on striped paper there are light pieces in lines, too, but fewer. The specks of a photograph
// stand everywhere.
bool shows_print(CImage *page, const DarkGround &title);
// Paper has one light shade, also in colours and in shadow, and a photograph many. Black print on it needs no help.
bool stands_on_paper(CImage *negative, const CImage *page, const RECT &box);
