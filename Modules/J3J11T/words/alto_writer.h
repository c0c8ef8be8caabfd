// XML in the form that libraries and archives keep recognised pages in (ALTO 3): every word with its place, its look and
// how sure it is.
#pragma once

#include "conversions.h"

ZOVERR to_alto(const Conversion &conversion);
