// The host's say after a failed open or write: its error callback may ask for another attempt.
#pragma once

#include "zovcore.h"

bool host_wants_retry();

// Repeats an operation on a file for as long as it fails and the host wants another attempt.
template <class Attempt>
ZOVERR with_retries(Attempt attempt)
{
    ZOVERR code;
    do
        code = attempt();
    while (code != ZOV_OK && host_wants_retry());
    return code;
}
