#include "signs/sign_network.h"

#include "shapes/ink_network.h"

namespace reading {
namespace {

constexpr InkNetwork::Unit UNITS[] = {
#include "sign_network.inc"
};

// The sign in its line, with those beside it.
InkNetwork::Window in_line(const SignPlace &place)
{
    constexpr float ABOVE = 1.35f, BELOW = 0.45f, WIDTH = 2.2f; // heights of a capital
    return {float(place.ink.left + place.ink.right) / 2 - WIDTH / 2 * place.capital,
            place.baseline - ABOVE * place.capital, WIDTH * place.capital, (ABOVE + BELOW) * place.capital};
}

} // namespace

std::vector<float> see_sign(const Bitmap &page, const Shades &shades, const SignPlace &place)
{
    static const InkNetwork &network = *new InkNetwork(UNITS); // threads may still read when the process ends
    const InkNetwork::Window windows[] = {InkNetwork::around(place.ink), in_line(place)};
    return network.look_at({page, shades, place.ink}, windows);
}

} // namespace reading
