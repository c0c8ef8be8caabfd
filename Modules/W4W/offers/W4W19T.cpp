#include "icf_conversions.h"
#include "writers.h"

namespace {

template <RtfFor TEXT>
ZOVERR to_rtf(const Conversion &conversion)
{
    return write_file(
        conversion.name, [&](const Output &output) { write_rtf(conversion.document, TEXT, output); },
        conversion.progress, 50);
}

constexpr Offer ALL[] = {{"MS RTF (ANSI Char Set)", "1", "RTF", to_rtf<RtfFor::WINDOWS>, true},
                         {"MS RTF (PC Char Set)", "1p", "RTF", to_rtf<RtfFor::DOS>, true},
                         {"MS RTF (WinWord 7)", "3", "RTF", to_rtf<RtfFor::WINDOWS>, true},
                         {"MS RTF (WinWord 6)", "2", "RTF", to_rtf<RtfFor::WINDOWS>, true}};

} // namespace

const std::span<const Offer> OFFERS = ALL;
