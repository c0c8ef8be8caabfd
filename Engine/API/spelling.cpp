// Spelling during recognition.
#include "API/answers.h"
#include "Ground/text.h"
#include "chk.h"
#include "ocr.h"
#include "zovapi.h"

ZOVERR ZovGetFirstSpellLanguage(int32_t *language)
{
    ZovTrace(TRACE_LINE, "ZovGetFirstSpellLanguage(LANGUAGES * = %p);\n", language);
    return answer_with(OcrGetFirstSpLang(language), "\t*pLang=%d\n", language);
}

ZOVERR ZovGetNextSpellLanguage(int32_t *language)
{
    ZovTrace(TRACE_LINE, "ZovGetNextSpellLanguage(LANGUAGES * = %p);\n", language);
    return answer_with(OcrGetNextSpLang(language), "\t*pLang=%d\n", language);
}

ZOVERR ZovSetSpellLanguage(int32_t language)
{
    ZovTrace(TRACE_LINE, "ZovSetSpellLanguage(LANGUAGES = %d);\n", language);
    return TraceReturn(OcrSetSpLang(language));
}

ZOVERR ZovGetSpellLanguage(int32_t *language)
{
    ZovTrace(TRACE_LINE, "ZovGetSpellLanguage(LANGUAGES * = %p);\n", language);
    return answer_with(OcrGetSpLang(language), "\t*pLang=%d\n", language);
}

ZOVERR ZovSetSpell(uint32_t enable)
{
    ZovTrace(TRACE_LINE, "ZovSetSpell(BOOL = %d);\n", enable);
    return TraceReturn(OcrSetSpell(enable));
}

ZOVERR ZovGetSpell(uint32_t *enable)
{
    ZovTrace(TRACE_LINE, "ZovGetSpell(BOOL * = %p);\n", enable);
    return answer_with(OcrGetSpell(enable), "\t*pEnable=%d\n", enable);
}

ZOVERR ZovSetSpellCorrection(uint32_t enable)
{
    ZovTrace(TRACE_LINE, "ZovSetSpellCorrection(BOOL = %d);\n", enable);
    return TraceReturn(OcrSetCorrection(enable));
}

ZOVERR ZovGetSpellCorrection(uint32_t *enable)
{
    ZovTrace(TRACE_LINE, "ZovGetSpellCorrection(BOOL * = %p);\n", enable);
    return answer_with(OcrGetCorrection(enable), "\t*pEnable=%d\n", enable);
}

ZOVERR ZovSetSuspectLevel(uint32_t level)
{
    ZovTrace(TRACE_LINE, "ZovSetSuspectLevel(SUSPECTLEVEL = %d);\n", level);
    return TraceReturn(OcrSetSuspect(level));
}

ZOVERR ZovGetSuspectLevel(uint32_t *level)
{
    ZovTrace(TRACE_LINE, "ZovGetSuspectLevel(SUSPECTLEVEL * = %p);\n", level);
    return answer_with(OcrGetSuspect(level), "\t*pSuslevel=%d\n", level);
}

ZOVERR ZovSetSuspect(uint8_t mark)
{
    ZovTrace(TRACE_LINE, "ZovSetSuspect(char = %d);\n", mark);
    return TraceReturn(OcrSetSuspectChar(mark));
}

ZOVERR ZovGetSuspect(uint8_t *mark)
{
    ZovTrace(TRACE_LINE, "ZovGetSuspect(char * = %p);\n", mark);
    return answer_with(OcrGetSuspectChar(mark), "\t*pcSusAnsi=%d\n", mark);
}

ZOVERR ZovSetUserDictionary(const char *file, const char *section)
{
    ZovTrace(TRACE_LINE, "ZovSetUserDictionary(LPCSTR = %s, LPCSTR = %s);\n", TraceStr(file), TraceStr(section));
    return TraceReturn(OcrSetUserDictionary(file, section));
}

ZOVERR ZovGetUserDictionary(char *file, uint32_t fileSize, char *section, uint32_t sectionSize)
{
    ZovTrace(TRACE_LINE, "ZovGetUserDictionary(LPSTR = %p, int = %d, LPSTR = %p, int = %d);\n", file, fileSize, section,
             sectionSize);
    return OcrGetUserDictionary(file, fileSize, section, sectionSize);
}

ZOVERR ZovSetVerticalDictionary(const char *file)
{
    ZovTrace(TRACE_LINE, "ZovSetVerticalDictionary(LPCSTR = %s);\n", TraceStr(file));
    return TraceReturn(OcrSetVerticalDictionary(file));
}

ZOVERR ZovGetVerticalDictionary(char *file, uint32_t size)
{
    ZOVERR code = OcrGetVerticalDictionary(file, size);
    if (code == ZOV_OK)
        ZovTrace(TRACE_LINE, "\t*pFilename=%s\n", TraceStr(file));
    return TraceReturn(code);
}

ZOVERR ZovGetVerticalDictionaryInfo(const char *file, uint32_t *type, char *description, uint32_t size)
{
    HDICT dictionary = nullptr;
    ZOVERR code = ChkLoadLangExtDict(file, &dictionary);
    if (code != ZOV_OK)
        return code;
    DICTDESC found;
    code = ChkGetDictDesc(dictionary, &found);
    ChkReleaseDict(dictionary);
    if (code != ZOV_OK)
        return code;
    if (type)
        *type = found.kind;
    copy_text(description, size, found.text);
    return ZOV_OK;
}

ZOVERR ZovOcrSpellGetCorrWordNum(uint32_t *total, uint32_t *alternatives, uint32_t *confusions, uint32_t *wildcards)
{
    ZovTrace(TRACE_LINE, "ZovOcrSpellGetCorrWordNum(%p, %p, %p, %p);\n", total, alternatives, confusions, wildcards);
    return TraceReturn(OcrSpellGetCorrWordNum(total, alternatives, confusions, wildcards));
}
