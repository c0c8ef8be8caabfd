// The rule for columns side by side answers (read_across.h).
#include "DECOMP/real_pages/read_together.h"

#include "DECOMP/real_pages/read_across.h"

namespace decomp {

bool ReadTogether(const Context &c, const Words &left, const Words &right)
{
    return ReadAcross(MeasurePair(c, Column(left), Column(right))) > 0;
}

} // namespace decomp
