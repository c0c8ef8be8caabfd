// One text from several readings of a page, for pages of any length.
//
// The exported functions of vote.h do the same for callers with 16-bit counts. One vote runs at a time; others wait.
#pragma once

#include <vector>

#include "zovtypes.h"

class CVAgentManager;
class CVoteRes;

namespace voting {

using Letters = std::vector<LETTER>;

// Votes on what two or three engines read, the best one first. Readings without letters do not take part; a single one is
// the result as it is. After a failure `voted` is empty. 65: before _VoteInit.
ZOVERR vote(HIMG image, HCHK check, const Letters &first, const Letters &second, const Letters &third, Letters &voted);

// Joins a PDF page's text layer with what was recognised. The image's zones grow to hold their letters, and the layer's
// attributes tell when parts of it were judged to be wrong.
ZOVERR merge_text_layer(HIMG image, HCHK check, PDFINFO *info, const Letters &layer, const Letters &recognised,
                        Letters &merged);

// Letters as agents take them, without characters that are not enabled.
CVoteRes reading(const Letters &letters, HIMG image, HCHK check);

// The agents that vote, null before _VoteInit. Only for measurements, and while nobody votes.
CVAgentManager *agents();

} // namespace voting
