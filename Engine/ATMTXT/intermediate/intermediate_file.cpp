#include "ATMTXT/intermediate/intermediate_file.h"

#include <algorithm>

#include "ATMTXT/intermediate/page_converter.h"
#include "ATMTXT/output_progress.h"
#include "zovcore.h"

namespace {

using namespace icf;

constexpr int32_t DETAIL = TRACE_LINE | TRACE_DETAIL;

// Tells the host how far a file was read; it may stop the work.
class ReadingProgress {
public:
    void operator()(int percent)
    {
        if (percent <= last_)
            return;
        last_ = percent;
        if (const ZOVERR stop = report_output(OutputStage::READINGTMP, percent); stop != ZOV_OK)
            throw AtmError{stop};
    }

private:
    int last_ = -1;
};

// One that the largest width and height of all pages fit on.
Paper paper_for_all(const std::string &file)
{
    AtmReader reader(file.c_str());
    int width = 0, height = 0;
    for (ResultPage page; read_page(reader, page, [] {});) {
        width = std::max(width, PixelsToTwips(page.header.width, page.header.resolution));
        height = std::max(height, PixelsToTwips(page.header.height, page.header.resolution));
    }
    return find_paper(width, height);
}

Paper first_paper(const OUTDOCUMENT &wanted, const std::string &file)
{
    if (wanted.PaperSize == OUT_PREDEFINED && wanted.nPaperSize == FITTING_PAPER)
        return paper_for_all(file);
    return wanted.PaperSize == OUT_AUTO ? Paper() : paper_of(wanted.nPaperSize, wanted.nOrientation != 0);
}

ZOVERR write(const TextOutput &output, const std::string &atmFile, const std::string &resultFile,
             const std::string &icfFile)
{
    const Settings settings(output);
    ReadingProgress progress;
    progress(0);
    AtmReader reader(atmFile.c_str());
    RecordFile file(icfFile);
    PageConverter converter(settings, file, first_paper(settings.document, atmFile), resultFile);
    ZovTrace(DETAIL, "Main loop...\n");
    for (ResultPage page; read_page(reader, page, [&] { progress(reader.percent()); });)
        converter.write(page);
    ZovTrace(DETAIL, "Main loop end...\n");
    file.close();
    progress(100);
    return converter.picture_missing() ? ZOV_TXT_PICTURE : ZOV_OK;
}

} // namespace

ZOVERR ATM2ICF(const TextOutput &output, const std::string &atmFile, const std::string &resultFile,
               const std::string &icfFile)
{
    ZovTrace(TRACE_ENTER | TRACE_DETAIL, "ATM2ICF (%s, %s) = ????\n", atmFile.c_str(), icfFile.c_str());
    ZOVERR code;
    try {
        code = write(output, atmFile, resultFile, icfFile);
    } catch (const AtmError &error) {
        code = error.code;
    }
    ZovTrace(TRACE_LEAVE | TRACE_DETAIL, "ATM2ICF (%s, %s) = %04X\n", atmFile.c_str(), icfFile.c_str(), unsigned(code));
    return code;
}
