#include "conversions.h"

namespace {

constexpr Offer ALL[] = {{"Zov ASCII (Formatted)", "0", "TXT", to_text_in_places}};

} // namespace

const std::span<const Offer> OFFERS = ALL;
