// Languages, character filters, symbols and code pages.
//
// Functions without an I in their name take and give Unicode and convert it to and from internal codes; an I passes
// internal codes on as they are.
#include <string>
#include <vector>

#include "API/answers.h"
#include "Ground/guard.h"
#include "Ground/trace.h"
#include "chr.h"
#include "ocr.h"
#include "zovapi.h"

namespace {

// Keeps the recognition languages, extra characters and special symbols, translating between the
// caller's Unicode and the library's codes. Setters convert first and call the library only if
// that succeeded; getters ask the library first and convert its answer. The four templates hold
// these two paths for strings and single symbols, and each entry point passes in the library
// function to use. Language sets are arrays of ZOV_LANGUAGES numbers, traced here as a row of
// digits: an array that starts with 1, 0, 5 starts the row with 101. The row is built only while
// tracing is on.
void trace_languages(const uint32_t *languages)
{
    if (!trace_is_on())
        return;
    std::string flags;
    for (int32_t language = 0; language < ZOV_LANGUAGES; ++language)
        flags += languages[language] ? '1' : '0';
    ZovTrace(TRACE_LINE, "*pOcrLanguages=%s\n", flags.c_str());
}

// Shared by the current languages and the languages the engine can offer, which differ only in the
// function passed as get. A null array is refused before get can write to it.
template <class Get>
ZOVERR get_languages(uint32_t *languages, Get get)
{
    if (!languages)
        return TraceReturn(ZOV_PARAMETER);
    ZOVERR code = get(languages);
    trace_languages(languages);
    return TraceReturn(code);
}

template <class Set>
ZOVERR set_characters(const char16_t *characters, Set set)
{
    if (!characters)
        return TraceReturn(ZOV_PARAMETER);
    // The vector's allocation can throw, so it happens inside the guarded call and not before it.
    return TraceReturn(guarded([&] {
        // One code for each char16_t and one for the closing zero: a text of 3 characters gets 4
        // codes. An empty text still gets 1, so the conversion has a place to end it.
        std::vector<uint16_t> codes(std::char_traits<char16_t>::length(characters) + 1);
        ZOVERR code = ChrConvFromUnicodeString(characters, codes.data());
        return code == ZOV_OK ? set(codes.data()) : code;
    }));
}

template <class Get>
ZOVERR get_characters(char16_t *buffer, uint32_t size, Get get)
{
    // There must be room for at least the closing zero: a size of 0 or 1 is refused, 2 is
    // accepted.
    if (!buffer || size < sizeof(char16_t))
        return TraceReturn(ZOV_PARAMETER);
    return TraceReturn(guarded([&] {
        std::vector<uint16_t> codes(size);
        ZOVERR code = get(codes.data(), size);
        // The caller's buffer is written only by this conversion, so it stays untouched when get
        // fails.
        return code == ZOV_OK ? ChrConv2UnicodeString(codes.data(), buffer) : code;
    }));
}

// A symbol that cannot be converted never reaches set, so the old symbol stays. The outcome goes
// through ZovSetError in both cases, success included.
template <class Set>
ZOVERR set_symbol(char16_t symbol, Set set)
{
    uint16_t code = 0;
    ZOVERR answer = ChrConvFromUnicode(symbol, &code);
    return TraceReturn(ZovSetError(answer == ZOV_OK ? set(code) : answer, 0, ""));
}

template <class Get>
ZOVERR get_symbol(char16_t *symbol, Get get)
{
    uint16_t code = 0;
    // A null pointer skips get, and its error code then also skips the conversion below, the only
    // step that writes through the pointer.
    ZOVERR answer = symbol ? get(&code) : ZOV_NULL_POINTER;
    return TraceReturn(ZovSetError(answer == ZOV_OK ? ChrConv2Unicode(code, symbol) : answer, 0, ""));
}

} // namespace

ZOVERR ZovSetLanguages(const uint32_t *languages)
{
    ZovTrace(TRACE_LINE, "ZovSetLanguages(LANG_ENA * = %p)\n", languages);
    // Must come before the trace, which reads the array.
    if (!languages)
        return TraceReturn(ZOV_PARAMETER);
    trace_languages(languages);
    return TraceReturn(OcrSetLanguages(languages));
}

ZOVERR ZovGetLanguages(uint32_t *languages)
{
    ZovTrace(TRACE_LINE, "ZovGetLanguages(LANG_ENA * = %p)\n", languages);
    return get_languages(languages, OcrGetLanguages);
}

ZOVERR ZovGetOcrLanguagesCapa(uint32_t *languages)
{
    ZovTrace(TRACE_LINE, "ZovGetOcrLanguagesCapa(LANG_ENA * = %p)\n", languages);
    return get_languages(languages, OcrGetLanguagesCapa);
}

ZOVERR ZovSetDefaultFilter(uint32_t filter)
{
    ZovTrace(TRACE_LINE, "ZovSetDefaultFilter(CHR_FILTER = %d)\n", filter);
    // A filter of 0 changes nothing: the library is not called, the current filter stays and the
    // answer is ZOV_OK.
    return filter ? OcrSetEnabledchrs(filter) : ZovSetError(ZOV_OK, 0, "");
}

ZOVERR ZovGetDefaultFilter(uint32_t *filter)
{
    ZovTrace(TRACE_LINE, "ZovGetDefaultFilter(CHR_FILTER * = %p)\n", filter);
    return answer_with(OcrGetEnabledchrs(filter), "*pOcrEnachrs=%d\n", filter);
}

ZOVERR ZovSetLanguagesPlus(const char16_t *characters)
{
    ZovTrace(TRACE_LINE, "ZovSetLanguagesPlus(LPCWSTR = %p);\n", characters);
    return set_characters(characters, OcrSetLanguagesplus);
}

ZOVERR ZovSetLanguagesPlusI(const uint16_t *characters)
{
    ZovTrace(TRACE_LINE, "ZovSetLanguagesPlusI(LPCWSTR = %p);\n", characters);
    // The text goes straight to the library, without the null test that set_characters makes for
    // the Unicode form.
    return TraceReturn(OcrSetLanguagesplus(characters));
}

ZOVERR ZovGetLanguagesPlus(char16_t *buffer, uint32_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetLanguagesPlus(LPWSTR = %p, size_t = %d);\n", buffer, size);
    return get_characters(buffer, size, OcrGetLanguagesplus);
}

ZOVERR ZovGetLanguagesPlusI(uint16_t *buffer, uint32_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetLanguagesPlusI(LPWSTR = %p, size_t = %d);\n", buffer, size);
    return TraceReturn(OcrGetLanguagesplus(buffer, size));
}

ZOVERR ZovSetFilterPlus(const char16_t *characters)
{
    ZovTrace(TRACE_LINE, "ZovSetFilterPlus(LPCWSTR = %p);\n", characters);
    // Goes to the same library function as ZovSetNumbersPlusI. The two set one and the same list,
    // one from Unicode and the other from internal codes, so the later call counts.
    return set_characters(characters, OcrSetNumbersplus);
}

ZOVERR ZovGetFilterPlus(char16_t *buffer, uint32_t size)
{
    ZovTrace(TRACE_LINE, "ZovSettFilterPlus(LPCWSTR = %p, size_t = %d);\n", buffer, size);
    // Reads the list that ZovGetNumbersPlusI reads, converted to Unicode.
    return get_characters(buffer, size, OcrGetNumbersplus);
}

ZOVERR ZovSetNumbersPlusI(const uint16_t *characters)
{
    ZovTrace(TRACE_LINE, "ZovSetNumbersPlusI(LPCWSTR = %p);\n", characters);
    return TraceReturn(OcrSetNumbersplus(characters));
}

ZOVERR ZovGetNumbersPlusI(uint16_t *buffer, uint32_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetNumbersPlusI(LPWSTR = %p, size_t = %d);\n", buffer, size);
    return TraceReturn(OcrGetNumbersplus(buffer, size));
}

ZOVERR ZovSetRejectionSymbol(char16_t symbol)
{
    ZovTrace(TRACE_LINE, "ZovSetRejectionSymbol(WCHAR = %x);\n", symbol);
    return set_symbol(symbol, ChrSetRejected);
}

ZOVERR ZovSetRejectionSymbolI(uint16_t symbol)
{
    ZovTrace(TRACE_LINE, "ZovSetRejectionSymbolI(WORD = %x);\n", symbol);
    // No conversion can fail here, so ZovSetError receives the library's own code.
    return TraceReturn(ZovSetError(ChrSetRejected(symbol), 0, ""));
}

ZOVERR ZovGetRejectionSymbol(char16_t *symbol)
{
    ZovTrace(TRACE_LINE, "ZovGetRejectionSymbol(WCHAR * = %p);\n", symbol);
    return get_symbol(symbol, ChrGetRejected);
}

ZOVERR ZovGetRejectionSymbolI(uint16_t *symbol)
{
    ZovTrace(TRACE_LINE, "ZovGetRejectionSymbolI(WORD * = %p);\n", symbol);
    // The null test stands here because this form does not pass through get_symbol, which makes it
    // for the Unicode one.
    return TraceReturn(ZovSetError(symbol ? ChrGetRejected(symbol) : ZOV_NULL_POINTER, 0, ""));
}

ZOVERR ZovSetMissingSymbol(char16_t symbol)
{
    ZovTrace(TRACE_LINE, "ZovSetMissingSymbol(WCHAR = %x);\n", symbol);
    return set_symbol(symbol, ChrSetMissing);
}

ZOVERR ZovSetMissingSymbolI(uint16_t symbol)
{
    ZovTrace(TRACE_LINE, "ZovSetMissingSymbolI(WORD = %x);\n", symbol);
    return TraceReturn(ZovSetError(ChrSetMissing(symbol), 0, ""));
}

ZOVERR ZovGetMissingSymbol(char16_t *symbol)
{
    ZovTrace(TRACE_LINE, "ZovGetMissingSymbol(WCHAR * = %p);\n", symbol);
    return get_symbol(symbol, ChrGetMissing);
}

ZOVERR ZovGetMissingSymbolI(uint16_t *symbol)
{
    ZovTrace(TRACE_LINE, "ZovGetMissingSymbolI(WORD * = %p);\n", symbol);
    return TraceReturn(ZovSetError(symbol ? ChrGetMissing(symbol) : ZOV_NULL_POINTER, 0, ""));
}

ZOVERR ZovIsChrEnabled(char16_t character, uint32_t *enabled)
{
    ZovTrace(TRACE_LINE + TRACE_DETAIL, "ZovIsChrEnabled(WCHAR = %x, OCRCHRENA * = %p);\n", character, enabled);
    uint16_t code = 0;
    ZOVERR answer = ChrConvFromUnicode(character, &code);
    // A character without an internal code returns the conversion error, and enabled is not
    // written.
    return answer == ZOV_OK ? OcrIsChrenabled(code, enabled) : answer;
}

ZOVERR ZovIsChrEnabledI(uint16_t character, uint32_t *enabled)
{
    ZovTrace(TRACE_LINE + TRACE_DETAIL, "ZovIsChrEnabledI(WORD = %x, OCRCHRENA * = %p);\n", character, enabled);
    // The low byte holds the base character and the high byte the accent: 0x0341 splits into 0x41,
    // the letter A, and accent 3.
    ZovTrace(TRACE_LINE + TRACE_DETAIL, "\tbase:%c accent: %c\n", character & 0xFF, character >> 8);
    ZOVERR code = OcrIsChrenabled(character, enabled);
    // The trace reads through the pointer, so a null one skips it. The code is returned either
    // way.
    if (enabled)
        ZovTrace(TRACE_LINE + TRACE_DETAIL, "\t*pOcrChrenabled=%d, ZOVERR=%d\n", *enabled, code);
    return code;
}
