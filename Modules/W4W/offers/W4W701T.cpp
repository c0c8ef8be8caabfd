#include "code_page.h"
#include "icf_conversions.h"
#include "writers.h"

namespace {

template <char SEPARATOR, bool QUOTES = false>
ZOVERR to_delimited(const Conversion &conversion)
{
    return write_in_code_page(conversion.name, write_delimited(conversion.document, SEPARATOR, QUOTES));
}

constexpr Offer ALL[] = {{"ASCII (Comma Delimited), PC", "0", "TXT", to_delimited<','>},
                         {"ASCII (Comma/Quote Delim), PC", "1", "TXT", to_delimited<',', true>},
                         {"ASCII (Tab Delim), PC", "2", "TXT", to_delimited<'\t'>}};

} // namespace

const std::span<const Offer> OFFERS = ALL;
