// At which offsets the rows and columns of a table lie between its words.
#pragma once

#include "ImgProc/form_zones/offset_set.h"
#include "img.h"

// One set for each line between two rows or columns: where it cuts no word. Throws the status of what fails.
std::vector<OffsetSet> fit_splitters(CImage &page, const RECT &zone, CTable &table);
