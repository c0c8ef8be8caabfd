// A converter that writes down how it was called. Its document holds every argument; the code that it is asked for is
// the number that it answers. The environment's QV_RECORDER names a file that hears of WFWCleanup.
//
// Built twice: DIRECT reads the result file, the other one the intermediate file.

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "convmodule.h"

namespace {

std::string content(const char *file)
{
    std::string bytes;
    if (FILE *stream = std::fopen(file, "rb")) {
        for (int c = std::getc(stream); c != EOF; c = std::getc(stream))
            bytes += char(c);
        std::fclose(stream);
    }
    return bytes;
}

int32_t record(const char *document, const std::string &text, const char *code)
{
    FILE *stream = std::fopen(document, "wb");
    std::fwrite(text.data(), 1, text.size(), stream);
    std::fclose(stream);
    return std::atoi(code);
}

} // namespace

#ifdef DIRECT

// One format, for which a program is missing.
ZOVAPI int32_t JTJGetInfo(uint32_t what, uint32_t, char *text)
{
    if (what == CONV_COUNT)
        return 1;
    std::strcpy(text, what == CONV_MISSING ? "/usr/bin/typesetter" : what == CONV_EXTENSION ? "set" : "7");
    return 0;
}

ZOVAPI int32_t J3JT(const char *resultFile, const char *document, const char *code, CONV_PROGRESS progress,
                    TXTCONVERT *request, OUTDOCUMENT *outDocument, OUTPARAGRAPH *outParagraph,
                    OUTCHARACTER *outCharacter, OUTMARK *outMark)
{
    const std::string text = std::to_string(content(resultFile).size()) + " " + code + " " +
                             std::to_string(request->SusChar) + " " + std::to_string(outDocument->nPaperSize) + " " +
                             std::to_string(outParagraph->nAlignment) + " " + outCharacter->FontNames[1] + " " +
                             std::to_string(outMark->Col_SuspWord) + " " + std::to_string(progress(42));
    return record(document, text, code);
}

#else

// Reports its pictures to the address that the option holds.
static int32_t picture_progress(const char *option)
{
    constexpr char START[] = "/SUBDISP=";
    uintptr_t address = 0;
    if (std::strncmp(option, START, sizeof(START) - 1) != 0 || std::strlen(option) != sizeof(START) - 1 + 16)
        return -1;
    for (int byte = 7; byte >= 0; --byte)
        address = address << 8 | std::stoul(std::string(option + sizeof(START) - 1 + 2 * byte, 2), nullptr, 16);
    return reinterpret_cast<CONV_PROGRESS>(address)(77);
}

ZOVAPI int32_t WFWto(const char *file, const char *document, const char *code, const char **options,
                     CONV_PROGRESS progress)
{
    const int32_t picture = picture_progress(options[0]), stop = progress(42);
    const std::string head = std::string(code) + " " + std::to_string(picture) + " " + std::to_string(stop) + " " +
                             (options[1] ? "more options" : "one option") + "\n";
    return record(document, head + content(file), code);
}

ZOVAPI int32_t J3JT(const char *file, const char *document, const char *code, const char **options,
                    CONV_PROGRESS progress)
{
    return WFWto(file, document, code, options, progress);
}

ZOVAPI void WFWCleanup()
{
    if (FILE *stream = std::fopen(std::getenv("QV_RECORDER"), "ab")) {
        std::fputs("cleaned up\n", stream);
        std::fclose(stream);
    }
}

#endif
