#include "letters/letter_network.h"

#include "shapes/ink_network.h"

namespace reading {
namespace {

constexpr InkNetwork::Unit UNITS[] = {
#include "letter_network.inc"
};

} // namespace

std::vector<float> see_letter(const PageToRead &page, const Box &letter, const LineMeasures &line)
{
    static const InkNetwork &network = *new InkNetwork(UNITS); // threads may still read when the process ends
    const InkNetwork::Window windows[] = {InkNetwork::around(letter), InkNetwork::in_line(letter, line)};
    return network.look_at({page.bits, page.shades, letter}, windows);
}

} // namespace reading
