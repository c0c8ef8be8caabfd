// The rule for columns side by side answers (read_across.h).
#include "DECOMP/real_pages/read_together.h"

#include "DECOMP/real_pages/read_across.h"

namespace decomp {

namespace {

// Of 277 texts with half an inch of white through them, the rule gives less to 23 that are read one side after the other, and
// to 7 that are read line by line; between this and 0 it is wrong as often as right.
constexpr float READ_APART = -2;

float across(const Context &c, const Words &left, const Words &right)
{
    return ReadAcross(MeasurePair(c, Column(left), Column(right)));
}

} // namespace

bool ReadTogether(const Context &c, const Words &left, const Words &right)
{
    return AreRowsBelowHeading(c, Column(left), Column(right)) || across(c, left, right) > 0;
}

bool ReadApart(const Context &c, const Words &left, const Words &right) { return across(c, left, right) < READ_APART; }

} // namespace decomp
