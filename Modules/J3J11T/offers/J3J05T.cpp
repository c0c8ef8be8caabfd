#include "conversions.h"

namespace {

constexpr Offer ALL[] = {{"Text for Word Processors / RTF", "0", "RTF", to_rtf}};

} // namespace

const std::span<const Offer> OFFERS = ALL;
