#include "conversions.h"

namespace {

constexpr Offer ALL[] = {{"General Word Processor", "1", "TXT", to_text}};

} // namespace

const std::span<const Offer> OFFERS = ALL;
