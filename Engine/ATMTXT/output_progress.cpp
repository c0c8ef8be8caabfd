#include "ATMTXT/output_progress.h"

#include "ATMTXT/text_output.h"
#include "CHR/own_characters.h"
#include "zovcore.h"

ZOVERR report_output(OutputStage stage, int percent)
{
    const LPCALLBACKFN callback = TextOutputLock()->callback;
    if (!callback)
        return ZOV_OK;
    constexpr const char *NAMES[] = {"READINGTMP", "WRITINGDOC", "CONVERTINGIMAGE"};
    const auto number = uint32_t(stage);
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "pTxtIO->pCallBack (%s, %d%%)\n",
             NAMES[number - uint32_t(OutputStage::READINGTMP)], percent);
    PROGRESSMONITOR record{number, uint32_t(percent), 0, 0, 0, nullptr};
    const ProcessCharacters host;
    return callback(&record);
}

int32_t ConverterProgress(int32_t percent) { return report_output(OutputStage::WRITINGDOC, percent) != ZOV_OK; }

int32_t ConverterImageProgress(int32_t percent)
{
    report_output(OutputStage::CONVERTINGIMAGE, percent);
    return 0;
}
