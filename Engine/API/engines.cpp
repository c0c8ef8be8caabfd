// Settings of the recognition engines, which the recognition manager keeps.
#include <algorithm>
#include <atomic>
#include <cstring>

#include "API/answers.h"
#include "ocr.h"
#include "zovapi.h"

namespace {
// The list of plug-ins goes on with those for images after those for recognition.
std::atomic<bool> inRecognitionPlugIns{false};
} // namespace

ZOVERR ZovGetOcrCapa(int32_t method, int32_t filter, int32_t *can)
{
    ZovTrace(TRACE_LINE, "ZovGetOcrCapa(FILLINGMETHOD = %d,CHR_FILTER = %d,BOOL * = %p)\n", method, filter, can);
    return answer_with(answer_value(OcrGetOcrCapability(method, filter), can), "*bCan=%d", can);
}

ZOVERR ZovSetRMTradeoff(uint32_t tradeoff)
{
    ZovTrace(TRACE_LINE, "ZovSetKelMethod(RMTRADEOFF = %d);\n", tradeoff);
    return TraceReturn(OcrSetMethod(tradeoff));
}

ZOVERR ZovGetRMTradeoff(uint32_t *tradeoff)
{
    ZovTrace(TRACE_LINE, "ZovGetKelMethod(RMTRADEOFF * = %p);\n", tradeoff);
    return answer_with(OcrGetMethod(tradeoff), "*pmethode=%d\n", tradeoff);
}

ZOVERR ZovSetRMSpecParams(int32_t module, const char *text)
{
    ZovTrace(TRACE_LINE, "ZovSetRMSpecParams(RECOGNITIONMODULE = %d,LPCSTR = %s);\n", module, TraceStr(text));
    return TraceReturn(OcrSetEngineSpecParams(module, text, text ? static_cast<int32_t>(std::strlen(text)) : 0));
}

ZOVERR ZovGetRMSpecParams(int32_t module, char *buffer, int32_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetRMSpecParams(RECOGNITIONMODULE = %d,LPSTR = %p,int = %d);\n", module, buffer, size);
    return TraceReturn(OcrGetEngineSpecParams(module, buffer, size));
}

ZOVERR ZovSetRMResident(int32_t module, int32_t resident)
{
    ZovTrace(TRACE_LINE, "ZovSetRMResident(RECOGNITIONMODULE = %d,BOOL = %d);\n", module, resident);
    return TraceReturn(OcrSetRMResident(module, resident));
}

ZOVERR ZovGetRMResident(int32_t module, int32_t *resident)
{
    ZovTrace(TRACE_LINE, "ZovGetRMResident(RECOGNITIONMODULE = %d,BOOL * = %p);\n", module, resident);
    return TraceReturn(OcrGetRMResident(module, resident));
}

ZOVERR ZovSetHnrParams(const HNR_BOXDATA *box, uint32_t spaces)
{
    ZovTrace(TRACE_LINE, "ZovSetHnrParams(HNR_BOXDATA * = %p,BOOL = %d);\n", box, spaces);
    if (!box)
        return TraceReturn(OcrICRSetParams(nullptr, spaces));
    ZovTrace(TRACE_LINE, "height=%d, width=%d, space=%d\n", box->height, box->width, box->space);
    const int32_t words[3] = {box->height, box->width, box->space};
    return TraceReturn(OcrICRSetParams(words, spaces));
}

ZOVERR ZovGetHnrParams(HNR_BOXDATA *box, uint32_t *spaces)
{
    ZovTrace(TRACE_LINE, "ZovGetHnrParams(HNR_BOXDATA * = %p,BOOL * = %p);\n", box, spaces);
    int32_t words[3] = {};
    ZOVERR code = OcrICRGetParams(words, spaces);
    if (box) {
        *box = {words[0], words[1], words[2]};
        ZovTrace(TRACE_LINE, "height=%d, width=%d, space=%d\n", box->height, box->width, box->space);
    }
    return TraceReturn(code);
}

ZOVERR ZovSetHnrMethod(uint32_t method)
{
    ZovTrace(TRACE_LINE, "ZovSetHnrMethod(HNR_METHOD = %d);\n", method);
    return TraceReturn(OcrICRSetMethod(method));
}

ZOVERR ZovGetHnrMethod(uint32_t *method)
{
    ZovTrace(TRACE_LINE, "ZovGetHnrMethod(HNR_METHOD * = %p);\n", method);
    return TraceReturn(OcrICRGetMethod(method));
}

ZOVERR ZovSetHnrStyle(uint32_t style)
{
    ZovTrace(TRACE_LINE, "ZovSetHnrStyle(HNR_STYLE = %d);\n", style);
    return TraceReturn(OcrICRSetDatabase(style));
}

ZOVERR ZovGetHnrStyle(uint32_t *style)
{
    ZovTrace(TRACE_LINE, "ZovGetHnrStyle(HNR_STYLE * = %p);\n", style);
    return TraceReturn(OcrICRGetDatabase(style));
}

ZOVERR ZovSetIcr2Params(const ICR2PLUS *params, uint32_t accuracy, uint8_t confidence)
{
    ZovTrace(TRACE_LINE, "ZovSetIcr2Params(ICR2PLUS * = %p,ACCURACY = %d,BYTE = %d);\n", params, accuracy, confidence);
    return TraceReturn(OcrICR2SetParams(params, accuracy, confidence));
}

ZOVERR ZovGetIcr2Params(ICR2PLUS *params, uint32_t *accuracy, uint8_t *confidence)
{
    ZovTrace(TRACE_LINE, "ZovGetIcr2Params(ICR2PLUS * = %p,ACCURACY * = %p,BYTE * = %p);\n", params, accuracy,
             confidence);
    return TraceReturn(OcrICR2GetParams(params, accuracy, confidence));
}

ZOVERR ZovSetIcr2SR(uint32_t value)
{
    ZovTrace(TRACE_LINE, "ZovSetIcr2SR(%d);\n", value);
    return TraceReturn(OcrICR2SetSR(value));
}

ZOVERR ZovGetIcr2SR(uint32_t *value)
{
    ZovTrace(TRACE_LINE, "ZovGetIcr2SR(%p);\n", value);
    return TraceReturn(OcrICR2GetSR(value));
}

ZOVERR ZovSetIcr2LoadKnowledgeBaseParam(uint32_t value) { return OcrSetICR2KBParam(value); }

ZOVERR ZovSetOmrParams(uint32_t fill, uint32_t frame, int32_t sensitivity)
{
    ZovTrace(TRACE_LINE, "ZovSetOmrParams(BOOL = %d,OMR_FRAME = %d,int = %d);\n", fill, frame, sensitivity);
    return TraceReturn(OcrOmrSetParams(fill, frame, sensitivity));
}

ZOVERR ZovGetOmrParams(uint32_t *fill, uint32_t *frame, int32_t *sensitivity)
{
    ZovTrace(TRACE_LINE, "ZovGetOmrParams(BOOL * = %p,OMR_FRAME * = %p,int * = %p);\n", fill, frame, sensitivity);
    return TraceReturn(OcrOmrGetParams(fill, frame, sensitivity));
}

ZOVERR ZovGetBarTypeName(int32_t type, const char **name)
{
    ZovTrace(TRACE_LINE, "ZovGetBarTypeName(BAR_TYPE = %d,LPCSTR * = %p);\n", type, name);
    ZOVERR code = OcrBarGetTypeName(type, name);
    if (name)
        ZovTrace(TRACE_LINE, "*ppBarType=%s\n", TraceStr(*name));
    return TraceReturn(code);
}

ZOVERR ZovSetBarTypes(const uint32_t *types)
{
    ZovTrace(TRACE_LINE, "ZovSetBarTypes(LPBAR_ENA = %p);\n", types);
    return TraceReturn(OcrBarSetEnabled(types));
}

ZOVERR ZovGetBarTypes(uint32_t *types)
{
    ZovTrace(TRACE_LINE, "ZovGetBarTypes(LPBAR_ENA = %p);\n", types);
    return TraceReturn(OcrBarGetEnabled(types));
}

ZOVERR ZovGetLastBarType(uint32_t *type)
{
    ZovTrace(TRACE_LINE, "ZovGetLastBarType(BAR_TYPE * = %p);\n", type);
    return TraceReturn(OcrBarGetLastType(type));
}

ZOVERR ZovSetVote(uint32_t mode, const uint32_t *engines, uint32_t count)
{
    ZovTrace(TRACE_LINE, "ZovSetVote(%d,%p,%d);\n", mode, engines, count);
    return TraceReturn(OcrSetVote(mode, engines, count));
}

ZOVERR ZovGetVote(uint32_t mode, uint32_t *engines, uint32_t *count)
{
    ZovTrace(TRACE_LINE, "ZovGetVote(%d,%p,%p);\n", mode, engines, count);
    return TraceReturn(OcrGetVote(mode, engines, count));
}

ZOVERR ZovGetFirstPlugIn(const char **name, uint32_t *id, uint32_t *version)
{
    ZovTrace(TRACE_LINE, "ZovGetFirstREMPlugIn();\n");
    inRecognitionPlugIns = true;
    ZOVERR code = OcrGetFirstPlugIn(name, id, version);
    if (code == ZOV_OK)
        return TraceReturn(code);
    inRecognitionPlugIns = false;
    return TraceReturn(OcrGetFirstImgPlugIn(name, id, version));
}

ZOVERR ZovGetNextPlugIn(const char **name, uint32_t *id, uint32_t *version)
{
    ZovTrace(TRACE_LINE, "ZovGetNextREMPlugIn();\n");
    if (!inRecognitionPlugIns)
        return TraceReturn(OcrGetNextImgPlugIn(name, id, version));
    ZOVERR code = OcrGetNextPlugIn(name, id, version);
    if (code == ZOV_OK)
        return TraceReturn(code);
    inRecognitionPlugIns = false;
    return TraceReturn(OcrGetFirstImgPlugIn(name, id, version));
}

ZOVERR ZovSetTrainingFileName(const char *file)
{
    ZovTrace(TRACE_LINE, "ZovSetTrainingFileName(LPCSTR = %s);\n", TraceStr(file));
    return TraceReturn(OcrLoadTree(file));
}

ZOVERR ZovGetTrainingFileName(char *buffer, uint32_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetTrainingFileName(LPSTR = %p,int = %d);\n", buffer, size);
    ZOVERR code = OcrGetTree(buffer, size);
    if (code == ZOV_OK)
        ZovTrace(TRACE_LINE, "*pFileName=%s\n", TraceStr(buffer));
    return TraceReturn(code);
}

ZOVERR ZovSetKelFaxed(uint32_t faxed)
{
    ZovTrace(TRACE_LINE, "ZovSetKelFaxed(BOOL = %d);\n", faxed);
    return TraceReturn(OcrSetFaxed(faxed));
}

ZOVERR ZovGetKelFaxed(uint32_t *faxed)
{
    ZovTrace(TRACE_LINE, "ZovGetKelFaxed(BOOL * = %p);\n", faxed);
    return TraceReturn(OcrGetFaxed(faxed));
}

ZOVERR ZovSetForceSingleColumn(uint32_t single)
{
    ZovTrace(TRACE_LINE, "ZovSetForceSingleColumn(BOOL = %d);\n", single);
    return TraceReturn(OcrSetForceSingleColumn(single));
}

ZOVERR ZovGetForceSingleColumn(uint32_t *single)
{
    ZovTrace(TRACE_LINE, "ZovGetForceSingleColumn(BOOL * = %p);\n", single);
    return TraceReturn(OcrGetForceSingleColumn(single));
}

ZOVERR TestRecognize(HIMG image, int32_t *first, int32_t *second, int32_t *third)
{
    ZovTrace(TRACE_LINE, "TestRecognize(HIMG = %p,int * = %p,int * = %p,int * = %p);\n", image, first, second, third);
    return TraceReturn(OcrTestRecognize(image, first, second, third));
}

ZOVERR TestZoneCut(uint32_t cut)
{
    ZovTrace(TRACE_LINE, "TestZoneCut(BOOL = %d);\n", cut);
    return TraceReturn(OcrZoneCut(cut));
}
