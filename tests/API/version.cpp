#include <doctest/doctest.h>

#include "zovapi.h"

TEST_CASE("the interface tells its version") { CHECK(ZovGetVersion() == 1200); }
