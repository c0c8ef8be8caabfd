#include "conversions.h"

namespace {

constexpr Offer ALL[] = {{"Zov ASCII (Standard)", "0", "TXT", to_text_with_lines}};

} // namespace

const std::span<const Offer> OFFERS = ALL;
