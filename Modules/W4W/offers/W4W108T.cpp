#include "icf_conversions.h"
#include "writers.h"

namespace {

template <HtmlLevel LEVEL>
ZOVERR to_html(const Conversion &conversion)
{
    return write_file(
        conversion.name, [&](const Output &output) { write_html(conversion.document, LEVEL, output); },
        conversion.progress, 50);
}

// The second group is for the browser that knew tables before they were in the standard.
constexpr Offer ALL[] = {{"HTML 1", "0", "HTM", to_html<HtmlLevel::HTML_2>},
                         {"HTML 2", "1", "HTM", to_html<HtmlLevel::HTML_2>},
                         {"HTML 3", "2", "HTM", to_html<HtmlLevel::HTML_3_2>},
                         {"HTML 1 - Netscape", "3", "HTM", to_html<HtmlLevel::HTML_3_2>},
                         {"HTML 2 - Netscape", "4", "HTM", to_html<HtmlLevel::HTML_3_2>},
                         {"HTML 3 - Netscape", "5", "HTM", to_html<HtmlLevel::HTML_3_2>}};

} // namespace

const std::span<const Offer> OFFERS = ALL;
