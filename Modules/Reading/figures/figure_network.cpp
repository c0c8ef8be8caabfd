#include "figures/figure_network.h"

#include <algorithm>

#include "shapes/ink_network.h"

namespace reading {
namespace {

constexpr InkNetwork::Unit UNITS[] = {
#include "figure_network.inc"
};

} // namespace

std::vector<FigureLikelihoods> see_figures(const Bitmap &page, const Shades &shades, std::span<const Box> places)
{
    static const InkNetwork &network = *new InkNetwork(UNITS); // threads may still read when the process ends
    std::vector<FigureLikelihoods> seen(places.size());
    for (size_t i = 0; i < places.size(); ++i) {
        const InkNetwork::Window window = InkNetwork::around(places[i]);
        std::ranges::copy(network.look_at({page, shades, places[i]}, {&window, 1}), seen[i].begin());
    }
    return seen;
}

} // namespace reading
