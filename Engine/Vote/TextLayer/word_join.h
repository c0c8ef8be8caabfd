// A text layer and the recognised text become one, word by word.
#pragma once

#include "qvkit/vote.h"

namespace voting {

// `sync` links the layer, result A, with the recognised text, result B.
void join_words(CVoteRes &out, const CVoteSync &sync);

} // namespace voting
