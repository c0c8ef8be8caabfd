// Tells the host how far a document has come.
#pragma once

#include "zovtypes.h"

// Process codes of progress reports.
enum class OutputStage : uint32_t {
    READINGTMP = 7, // the result file becomes an intermediate file
    WRITINGDOC = 8,
    CONVERTINGIMAGE = 9
};

// The host's answer: other than 0 asks to stop.
ZOVERR report_output(OutputStage stage, int percent);

// For converters.
int32_t ConverterProgress(int32_t percent);      // 1 asks to stop
int32_t ConverterImageProgress(int32_t percent); // the answer is always 0
