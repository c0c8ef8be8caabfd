// Reads one sheet and hands it to the host line by line, as far as the device tells beforehand how many there are.
#pragma once

#include "scanner.h"

// Everything but the last, empty answer. Throws what goes wrong, and when the host wants to stop.
void scan_sheet(Scanner &scanner);
