#include "signs/sign_network.h"

#include "shapes/ink_network.h"

namespace reading {
namespace {

constexpr InkNetwork::Unit UNITS[] = {
#include "sign_network.inc"
};

} // namespace

std::vector<float> see_sign(const Bitmap &page, const Shades &shades, const Box &ink, const LineMeasures &line)
{
    static const InkNetwork &network = *new InkNetwork(UNITS); // threads may still read when the process ends
    const InkNetwork::Window windows[] = {InkNetwork::around(ink), InkNetwork::in_line(ink, line)};
    return network.look_at({page, shades, ink}, windows);
}

} // namespace reading
