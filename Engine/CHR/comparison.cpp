// Comparisons of texts, and cutting them into tokens.
//
// Unicode texts are ordered as the table is: by base letter, then by accent.
#include "CHR/comparison.h"

#include <string_view>

using namespace chr;

namespace chr {

// Rows of different base letters are ordered by these alone, and the accent decides only between
// equal ones. An unknown place leaves the difference untouched, which lets compare_unicode keep
// the one it worked out before.
ZOVERR compare_by_table(uint16_t a, uint16_t b, int32_t &difference)
{
    if (a >= CHR_COUNT || b >= CHR_COUNT)
        return ZOV_CHR_UNKNOWN;
    const CHRINFO &left = characters().rows[a], &right = characters().rows[b];
    difference = left.base != right.base ? left.base - right.base : left.accent - right.accent;
    return ZOV_OK;
}

} // namespace chr

namespace {

ZOVERR compare_unicode(char16_t a, char16_t b, int32_t &difference)
{
    // Starts with the distance of the Unicode values. It stands when either text has ended, so the
    // shorter text comes first, and also when the table knows no difference or lacks a character;
    // in the last case the error is still returned.
    difference = int32_t(a) - int32_t(b);
    if (!a || !b)
        return ZOV_OK;
    int32_t byTable = 0;
    ZOVERR result = compare_by_table(index_of_unicode(a), index_of_unicode(b), byTable);
    if (byTable)
        difference = byTable;
    return result;
}

} // namespace

ZOVERR ChrUCompString(const char16_t *a, const char16_t *b, int32_t *difference)
{
    // Equal characters are skipped without the table, so a character that it lacks matters only
    // where the texts part.
    for (; *a && *a == *b; ++a)
        ++b;
    return compare_unicode(*a, *b, *difference);
}

// Upper and lower case match through the partner of each row. Once a pair does not match, the
// letters are compared as they stand, not in a common case. An unknown character in the first
// text, where the two differ, ends the comparison and leaves the difference unset.
ZOVERR ChrUCompIString(const char16_t *a, const char16_t *b, int32_t *difference)
{
    const Characters &table = characters();
    for (; *a; ++a, ++b) {
        if (*a == *b)
            continue;
        uint16_t index = index_of_unicode(*a);
        if (index >= CHR_COUNT)
            return ZOV_CHR_UNKNOWN;
        // The end of the second text is tested first, so that a partner without a Unicode value is
        // not taken for a match there.
        if (!*b || table.rows[table.rows[index].partnerIndex].unicode != *b)
            break;
    }
    return compare_unicode(*a, *b, *difference);
}

// Bytes are compared as signed numbers, so 0xE9 counts as -23 and comes before every ASCII letter.
ZOVERR Chr8CompString(const char *a, const char *b, int32_t *difference)
{
    for (; *a && *a == *b; ++a)
        ++b;
    *difference = int8_t(*a) - int8_t(*b);
    return ZOV_OK;
}

char16_t *ChrUstrtok(char16_t *text, const char16_t *delimiters)
{
    // The place to go on from, one for each thread. A null text continues there, so the text must
    // stay alive and writable between the calls: the delimiter behind a token is overwritten with
    // 0.
    static thread_local char16_t *rest = nullptr;
    if (!delimiters || !*delimiters)
        return nullptr;
    std::u16string_view ends(delimiters);
    if (text)
        for (rest = text; *rest && ends.find(*rest) != ends.npos;)
            ++rest;
    if (!rest)
        return nullptr;
    for (char16_t *end = rest; *end; ++end)
        if (ends.find(*end) != ends.npos) {
            *end = 0;
            char16_t *token = rest;
            rest = end + 1;
            return token;
        }
    rest = nullptr;
    return nullptr;
}
