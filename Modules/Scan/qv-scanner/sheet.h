// Reads one sheet and hands it to the host: as it comes, when the device says beforehand how many lines there will be.
#pragma once

#include "scanner.h"

// All answers but the last, empty one. Throws what goes wrong, and when the host wants to stop.
void scan_sheet(Scanner &scanner);
