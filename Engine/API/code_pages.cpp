// Code pages and conversions through them.
#include <vector>

#include "API/answers.h"
#include "Ground/guard.h"
#include "chr.h"
#include "zovapi.h"

ZOVERR ZovSetCodePage(const char *name)
{
    ZovTrace(TRACE_LINE, "ZovSetCodePage(LPCSTR = %s);\n", TraceStr(name));
    return TraceReturn(ChrSetExport(name));
}

ZOVERR ZovGetCodePage(char *buffer, uint32_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetCodePage(LPSTR = %p, size_t = %d);\n", buffer, size);
    return TraceReturn(ChrGetInfo(size, buffer, 0, nullptr, nullptr));
}

ZOVERR ZovGetFirstCodePage(char *buffer, uint32_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetFirstCodePage(LPSTR = %p, size_t = %d);\n", buffer, size);
    return TraceReturn(ChrGetfirstSet(size, buffer, nullptr));
}

ZOVERR ZovGetNextCodePage(char *buffer, uint32_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetNextCodePage(LPSTR = %p, size_t = %d);\n", buffer, size);
    return TraceReturn(ChrGetnextSet(size, buffer, nullptr));
}

ZOVERR ZovGetCodePageInfo(const char *name, char *buffer, uint32_t size, uint32_t *type)
{
    ZovTrace(TRACE_LINE, "ZovGetCodePageInfo(LPCSTR = %s, LPSTR = %p, size_t = %d, OUTCODEPAGETYPE * = %p);\n",
             TraceStr(name), buffer, size, type);
    return TraceReturn(ChrGetCodePageInfo(name, size, buffer, type));
}

ZOVERR ZovCheckCodePage(char16_t *missing, uint32_t size)
{
    ZovTrace(TRACE_LINE, "ZovCheckCodePage(LPWSTR = %p, size_t = %d);\n", missing, size);
    if (!missing || size < sizeof(char16_t))
        return ZOV_PARAMETER;
    return guarded([&] {
        std::vector<uint16_t> codes(size / sizeof(uint16_t));
        ZOVERR code = ChrCheckSet(size, codes.data());
        ChrConv2UnicodeString(codes.data(), missing);
        return code;
    });
}

ZOVERR ZovCheckCodePageI(uint16_t *missing, uint32_t size)
{
    ZovTrace(TRACE_LINE, "ZovCheckCodePageI(LPWSTR = %p, size_t = %d);\n", missing, size);
    return TraceReturn(missing && size >= sizeof(uint16_t) ? ChrCheckSet(size, missing) : ZOV_PARAMETER);
}

ZOVERR ZovConvertCodePage2Intern(const uint8_t *bytes, uint16_t *character)
{
    ZovTrace(TRACE_LINE, "ZovConvertCodePage2Intern(LPCSTR = %p, LPWSTR = %p);\n", bytes, character);
    return TraceReturn(bytes && character ? ChrConvFromExport(bytes, character) : ZOV_NULL_POINTER);
}

ZOVERR ZovConvertIntern2CodePage(uint16_t character, uint32_t size, uint8_t *bytes, uint32_t *length)
{
    ZovTrace(TRACE_LINE, "ZovConvertIntern2CodePage(WORD = %x, int = %d, LPSTR = %p, int * = %p);\n", character, size,
             bytes, length);
    return bytes && length ? ChrConv2Export(character, size, bytes, length) : ZOV_NULL_POINTER;
}

ZOVERR ZovConvertCodePage2Unicode(uint8_t byte, char16_t *character)
{
    if (!character)
        return ZOV_NULL_POINTER;
    const uint8_t text[2] = {byte, 0};
    uint16_t code = 0;
    ZOVERR answer = ChrConvFromExport(text, &code);
    if (answer == ZOV_OK)
        ChrConv2Unicode(code, character);
    return answer;
}

ZOVERR ZovConvertUnicode2CodePage(char16_t character, uint8_t *bytes)
{
    if (!bytes)
        return ZOV_NULL_POINTER;
    uint16_t code = 0;
    uint32_t length = 0;
    ZOVERR answer = ChrConvFromUnicode(character, &code);
    if (answer == ZOV_OK)
        ChrConv2Export(code, 1, bytes, &length);
    return answer;
}
