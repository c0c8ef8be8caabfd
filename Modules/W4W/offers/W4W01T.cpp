#include "code_page.h"
#include "icf_conversions.h"
#include "writers.h"

namespace {

template <TextForm FORM>
ZOVERR to_text(const Conversion &conversion)
{
    return write_in_code_page(conversion.name, write_text(conversion.document, FORM));
}

constexpr Offer ALL[] = {{"ASCII (Standard), PC", "0", "TXT", to_text<TextForm::PARAGRAPHS>},
                         {"ASCII (Smart), PC", "1", "TXT", to_text<TextForm::PARAGRAPHS>},
                         {"ASCII (Stripped), PC", "4", "TXT", to_text<TextForm::LINES>},
                         {"ASCII (Plain), PC", "5", "TXT", to_text<TextForm::LINES>}};

} // namespace

const std::span<const Offer> OFFERS = ALL;
