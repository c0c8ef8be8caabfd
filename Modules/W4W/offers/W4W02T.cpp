#include "code_page.h"
#include "icf_conversions.h"
#include "writers.h"

namespace {

ZOVERR to_text(const Conversion &conversion)
{
    return write_in_code_page(conversion.name, write_text(conversion.document));
}

constexpr Offer ALL[] = {{"EBCDIC", "0", "TXT", to_text}};

} // namespace

const std::span<const Offer> OFFERS = ALL;
