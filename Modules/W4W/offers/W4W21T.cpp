#include "icf_conversions.h"
#include "office.h"

namespace {

ZOVERR to_excel(const Conversion &conversion)
{
    const auto write = [&](const Output &output) { output(write_sheets(conversion.document), 100); };
    return write_with(excel_program(ExcelFormat::EXCEL_5), conversion.name, write, conversion.progress, 50);
}

constexpr Offer ALL[] = {{"MS Excel 5.0", "4", "XLS", to_excel}};

} // namespace

const std::span<const Offer> OFFERS = ALL;
