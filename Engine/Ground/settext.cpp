// Settings text: a bounded writer and a line reader, each with its state in the calling thread.
#include "Ground/settext.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "Ground/text.h"
#include "Platform/ascii.h"

namespace {

constexpr size_t LONGEST_LINE = 2048; // a quoted file name fits
constexpr int32_t MOST_DECIMALS = 4;
constexpr char DELIMITERS[] = ",;:&!@#$%-=()[]{}'\"\n\r";
constexpr SettingName SWITCH[] = {{0, "No"}, {1, "Yes"}};

struct {
    char *end;
    size_t room; // with the end of the text
} thread_local writer;

struct {
    char line[LONGEST_LINE];
    const char *next;
} thread_local reader = {{}, reader.line};

bool is_blank(char c) { return c == ' ' || c == '\t'; }

int32_t append(const char *text, size_t length)
{
    if (length >= writer.room)
        return 0;
    std::memcpy(writer.end, text, length);
    writer.end += length;
    *writer.end = 0;
    writer.room -= length;
    return 1;
}

const SettingName *find_value(int32_t value, const SettingName *names, int32_t count)
{
    const SettingName *found = std::find_if(names, names + count, [&](auto &entry) { return entry.value == value; });
    return found == names + count ? nullptr : found;
}

// Blanks and the difference of upper and lower case do not count.
bool same_name(const char *name, const char *text, const char *textEnd)
{
    for (;; ++name, ++text) {
        while (is_blank(*name))
            ++name;
        while (text < textEnd && is_blank(*text))
            ++text;
        if (text == textEnd || !*name)
            return text == textEnd && !*name;
        if (ascii::upper(*name) != ascii::upper(*text))
            return false;
    }
}

const SettingName *find_name(const char *text, const char *end, const SettingName *names, int32_t count)
{
    const SettingName *found =
        std::find_if(names, names + count, [&](auto &entry) { return same_name(entry.name, text, end); });
    return found == names + count ? nullptr : found;
}

} // namespace

int32_t SettingsTextBegin(char *buffer, size_t size)
{
    writer = {buffer, size};
    if (size)
        *buffer = 0;
    return 1;
}

int32_t SettingsTextAppend(const char *text) { return append(text, std::strlen(text)); }

int32_t SettingsTextAppendQuoted(const char *text)
{
    // Each character leaves room for the closing quote and the end of the text.
    if (writer.room < 3 || !append("\"", 1))
        return 0;
    for (; *text; ++text) {
        bool quote = *text == '"';
        if (writer.room < (quote ? 4u : 3u) || !(quote ? append("\"\"", 2) : append(text, 1)))
            return 0;
    }
    return append("\"", 1);
}

int32_t SettingsTextAppendEnum(int32_t value, const SettingName *names, int32_t count)
{
    const SettingName *entry = find_value(value, names, count);
    return entry ? SettingsTextAppend(entry->name) : SettingsTextAppendFixed(value, 0);
}

int32_t SettingsTextAppendKey(int32_t key, const SettingName *keys, int32_t count)
{
    return SettingsTextAppendEnum(key, keys, count) && SettingsTextAppend(" = ");
}

int32_t SettingsTextAppendBool(int32_t value) { return SettingsTextAppendEnum(value, SWITCH, 2); }

int32_t SettingsTextAppendFixed(int32_t value, int32_t decimals)
{
    if (decimals < 0 || decimals > MOST_DECIMALS)
        return 0;
    char text[24];
    int length = std::snprintf(text, sizeof text, "%s%0*lld", value < 0 ? "-" : "", decimals + 1,
                               std::llabs(static_cast<long long>(value)));
    if (decimals) {
        char *point = text + length - decimals;
        std::memmove(point + 1, point, static_cast<size_t>(decimals) + 1);
        *point = '.';
    }
    return SettingsTextAppend(text);
}

int32_t SettingsTextAppendInt(int32_t value, int32_t decimals) { return SettingsTextAppendFixed(value, decimals); }

int32_t SettingsTextNormalize(char *buffer, size_t size, const char *line)
{
    bool quoted = false;
    size_t length = 0;
    if (!size)
        return 0;
    for (; *line; ++line) {
        char c = *line;
        if (c == '"') {
            if (!quoted || line[1] != '"') {
                quoted = !quoted;
                continue;
            }
            ++line; // two stand for one
        } else if (!quoted) {
            if (c == ';')
                break;
            if (is_blank(c) || c == '\r' || c == '\n')
                continue;
            c = ascii::upper(c);
        }
        if (length + 1 >= size)
            return 0;
        buffer[length++] = c;
    }
    buffer[length] = 0;
    return !quoted;
}

int32_t SettingsTextLoadLine(const char *line)
{
    reader.next = reader.line;
    if (SettingsTextNormalize(reader.line, sizeof reader.line, line))
        return 1;
    reader.line[0] = 0;
    return 0;
}

int32_t SettingsTextParseKey(int32_t *key, const SettingName *keys, int32_t count)
{
    if (!*reader.next) {
        *key = -1;
        return 1;
    }
    const char *equals = std::strchr(reader.next, '=');
    if (!equals || equals == reader.next)
        return 0;
    const SettingName *entry = find_name(reader.next, equals, keys, count);
    if (!entry)
        return 0;
    reader.next = equals + 1;
    *key = entry->value;
    return 1;
}

int32_t SettingsTextParseEnum(int32_t *value, const SettingName *names, int32_t count)
{
    const char *end = reader.next + SettingsTextTokenLength(reader.next);
    const SettingName *entry = find_name(reader.next, end, names, count);
    if (!entry)
        return SettingsTextParseFixed(value, 0);
    reader.next = end;
    *value = entry->value;
    return 1;
}

int32_t SettingsTextParseBool(int32_t *value)
{
    if (!SettingsTextParseEnum(value, SWITCH, 2))
        return 0;
    *value = *value != 0;
    return 1;
}

int32_t SettingsTextParseFixed(int32_t *value, int32_t decimals)
{
    if (decimals < 0 || decimals > MOST_DECIMALS)
        return 0;
    bool negative = false, signSeen = false, digitSeen = false, fraction = false;
    int32_t fractionDigits = 0;
    int64_t number = 0;
    const char *at = reader.next;
    for (; *at; ++at) {
        if (is_blank(*at))
            continue;
        if ((*at == '+' || *at == '-') && !signSeen && !digitSeen && !fraction) {
            signSeen = true;
            negative = *at == '-';
        } else if (*at == '.' && !fraction) {
            fraction = true;
        } else if (*at >= '0' && *at <= '9') {
            digitSeen = true;
            if (fraction && fractionDigits == decimals)
                continue; // further digits are cut, not rounded
            int64_t larger = number * 10 + (*at - '0');
            if (larger > INT32_MAX)
                break;
            number = larger;
            fractionDigits += fraction;
        } else {
            break;
        }
    }
    reader.next = at;
    for (; fractionDigits < decimals; ++fractionDigits)
        number *= 10;
    if (number > INT32_MAX)
        return 0;
    *value = static_cast<int32_t>(negative ? -number : number);
    return 1;
}

int32_t SettingsTextParseInt(int32_t *value, int32_t decimals) { return SettingsTextParseFixed(value, decimals); }

int32_t SettingsTextExpectChar(char character)
{
    if (*reader.next != character)
        return 0;
    reader.next += character != 0;
    return 1;
}

int32_t SettingsTextCopyOut(char *buffer, size_t size)
{
    copy_text(buffer, size, reader.next);
    reader.next += std::strlen(reader.next);
    return 1;
}

int32_t SettingsTextTokenLength(const char *text) { return static_cast<int32_t>(std::strcspn(text, DELIMITERS)); }

int32_t SettingsTextNameEquals(const char *name, const char *text)
{
    return same_name(name, text, text + std::strlen(text));
}
