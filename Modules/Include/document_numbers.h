/* What the numbers of OUTDOCUMENT stand for. */
#ifndef DOCUMENT_NUMBERS_H
#define DOCUMENT_NUMBERS_H

#include "zovtypes.h"

#ifdef __cplusplus

/* nPaperSize: width and height in twips. One more (19) is the smallest that holds the pages. */
inline constexpr SIZE DOCUMENT_PAPERS[] = {
    {11905, 16837},                                                 /* A4 */
    {47678, 67407}, {33675, 47678}, {23811, 33675}, {16837, 23811}, /* A0 to A3 */
    {8390, 11905},  {5952, 8390},   {4195, 5952},                   /* A5 to A7 */
    {56692, 79370}, {39685, 56692}, {28346, 39685}, {19842, 28346}, /* B0 to B3 */
    {14173, 19842}, {9921, 14173},  {7086, 9921},   {4932, 7086},   /* B4 to B7 */
    {12240, 15840}, {12240, 20160}, {10440, 15120}                  /* Letter, Legal, Executive */
};

/* nLanguage: the language's LCID. */
inline constexpr uint16_t DOCUMENT_LANGUAGES[] = {0,    1052, 1036, 2060, 2068, 1045, 1057, 1027, 1050, 1029,
                                                  1030, 1043, 2067, 3081, 2057, 1033, 1035, 3084, 4108, 1031,
                                                  2055, 1032, 1038, 1039, 1040, 2064, 1044, 1046, 2070, 1047,
                                                  1048, 1051, 1034, 2058, 1053, 1055, 2074, 1026, 1049, 1058};

/* RetainGraphics: black and white, grey, in colour, as the file has them. Bits a pixel for AtmLoadImage. */
inline int retained_depth(int32_t retainGraphics)
{
    constexpr int DEPTHS[] = {0, 1, 8, 24};
    return retainGraphics > 0 && retainGraphics < 4 ? DEPTHS[retainGraphics] : 0;
}

#endif
#endif
