#include "ATMTXT/text_language.h"

#include <algorithm>
#include <iterator>

#include "Ground/recognition_settings.h"
#include "chr.h"

int text_language()
{
    const int32_t spellLanguage = recognitionSettings.spellLanguage;
    if (spellLanguage >= 0)
        return spellLanguage;
    LANG_ENA enabled{};
    if (ChrGetLanguages(enabled) != ZOV_OK)
        return -1;
    const auto first = std::find(std::begin(enabled), std::end(enabled), 1u);
    return first == std::end(enabled) ? spellLanguage : int(first - enabled);
}

int output_language(int language)
{
    static constexpr int PAIRS[][2] = {{0, 14},  {1, 19},  {2, 2},   {3, 11},  {4, 26},  {5, 34},  {6, 16},  {7, 10},
                                       {8, 23},  {9, 28},  {10, 32}, {11, 7},  {12, 24}, {14, 21}, {15, 5},  {16, 9},
                                       {17, 31}, {18, 22}, {20, 8},  {21, 30}, {22, 1},  {23, 35}, {28, 36}, {31, 37},
                                       {33, 39}, {34, 38}, {41, 27}, {52, 29}, {60, 6},  {89, 29}};
    for (const auto &pair : PAIRS) {
        if (pair[0] == language)
            return pair[1];
    }
    return 0;
}
