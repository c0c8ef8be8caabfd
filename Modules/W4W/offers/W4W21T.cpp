#include "icf_conversions.h"
#include "office.h"
#include "rtf/rtf_code_page.h"

namespace {

ZOVERR to_excel(const Conversion &conversion)
{
    const auto write = [&](const Output &output) { output(write_sheets(conversion.document), 100); };
    const RtfCodePage codePage(conversion.document, RtfFor::WINDOWS);
    const ZOVERR code = write_with(excel_program(ExcelFormat::EXCEL_5, codePage.language()), conversion.name, write,
                                   conversion.progress, 50);
    if (code == ZOV_OK)
        report_lost_letters(codePage.lost(), codePage.name());
    return code;
}

constexpr Offer ALL[] = {{"MS Excel 5.0", "4", "XLS", to_excel, false, missing_excel_program}};

} // namespace

const std::span<const Offer> OFFERS = ALL;
