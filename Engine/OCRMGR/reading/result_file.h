// The result files that pages are written to when the host names none.
#pragma once

#include "zovtypes.h"

void forget_temporary_results();
// Recognition has written the thread's own from a copy of the page, which still exists.
void give_temporary_result_to(HIMG page, HIMG copy);
