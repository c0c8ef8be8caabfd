// settings IN OUT: starts the library, changes its settings by the lines of one file and writes all settings to another.
// Prints the lines that were refused.
#include <cstdio>
#include <fstream>
#include <string>

#include "ocr.h"
#include "zovapi.h"

int main(int count, char **arguments)
{
    if (count != 3)
        return 1;
    const ZOVERR started = ZovInit(0);
    if (started != ZOV_OK && started != ZOV_INIT_WARNING)
        return 1;
    std::ifstream in(arguments[1], std::ios::binary);
    for (std::string line; std::getline(in, line);)
        if (ZOVERR code = OcrChangeSetting(line.c_str()))
            std::printf("%u: %s\n", unsigned(code), line.c_str());
    char *text = nullptr;
    if (OcrGetSettings(&text) != ZOV_OK)
        return 1;
    std::ofstream(arguments[2], std::ios::binary) << text;
    OcrFreeSettingsBuffer(text);
    return ZovQuit() == ZOV_OK ? 0 : 1;
}
