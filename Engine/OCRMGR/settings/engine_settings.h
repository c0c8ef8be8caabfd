// What a host sets for the engines that read single zones, and for the one that reads Asian pages. It is kept here
// whether the engine is there or not; the module objects hand it on before each page.
#pragma once

#include <functional>

#include "zovtypes.h"

enum : uint32_t { ASIAN_LANGUAGES = 4 };

struct HandprintSettings {
    HNR_BOXDATA box = {};
    uint32_t spaces = 1, method = 1, database = 0;
};

struct Handprint2Settings {
    ICR2PLUS record = {};
    uint32_t accuracy = 0, spaces = 0;
    uint8_t confidence = 0;
};

struct AsianSettings {
    uint32_t language = 0, fullCharacterSet = 0;
    uint32_t format = 0, detailedXml = 0, verticalPunctuation = 0;
    uint32_t flag = 0; // the second byte for AsianRec
};

struct EngineSettings {
    BAR_ENA barcodes = {};
    uint32_t lastBarcode = 0; // type of the code that was read last
    uint32_t markFill = 0, markFrame = 0;
    int32_t markSensitivity = 0;
    HandprintSettings handprint, usualHandprint; // usual: as the engine itself has it
    Handprint2Settings handprint2, usualHandprint2;
    uint32_t knowledgeBase = 0;
    AsianSettings asian;
};

EngineSettings engine_settings();
// The settings are the work's alone meanwhile. Answers 0.
ZOVERR with_engine_settings(const std::function<void(EngineSettings &)> &work);
void reset_engine_settings();
