// Settings as text: lines of the form KEY = VALUE.
//
// Writing: SettingsTextBegin(buffer, size), then the Append functions; each answers 0 and writes nothing (a quoted
// text: a part of it) when the room ends. Reading: SettingsTextLoadLine(line), SettingsTextParseKey, then the
// Parse function that suits the key. Each thread has one text in work.
//
// A read line has lost its blanks, its comment (from ";") and the difference of upper and lower case, except in
// double quotes; two quotes in a row stand for one.
#pragma once

#include <stddef.h>

#include "zovtypes.h"

struct SettingName {
    int32_t value; // of an enumeration, or a key's number
    const char *name;
};

ZOVAPI int32_t SettingsTextBegin(char *buffer, size_t size);
ZOVAPI int32_t SettingsTextAppend(const char *text);
ZOVAPI int32_t SettingsTextAppendQuoted(const char *text);
ZOVAPI int32_t SettingsTextAppendEnum(int32_t value, const SettingName *names, int32_t count);
// The key and " = ".
ZOVAPI int32_t SettingsTextAppendKey(int32_t key, const SettingName *keys, int32_t count);
ZOVAPI int32_t SettingsTextAppendBool(int32_t value);
// 1234 with 2 decimals is 12.34; at most 4 decimals.
ZOVAPI int32_t SettingsTextAppendFixed(int32_t value, int32_t decimals);
ZOVAPI int32_t SettingsTextAppendInt(int32_t value, int32_t decimals);

// 0 for a line with an open quote or too long for the buffer.
ZOVAPI int32_t SettingsTextNormalize(char *buffer, size_t size, const char *line);
ZOVAPI int32_t SettingsTextLoadLine(const char *line);
// An empty line has the key -1; 0 for an unknown key.
ZOVAPI int32_t SettingsTextParseKey(int32_t *key, const SettingName *keys, int32_t count);
// A name of the table, else a number.
ZOVAPI int32_t SettingsTextParseEnum(int32_t *value, const SettingName *names, int32_t count);
ZOVAPI int32_t SettingsTextParseBool(int32_t *value);
ZOVAPI int32_t SettingsTextParseFixed(int32_t *value, int32_t decimals);
ZOVAPI int32_t SettingsTextParseInt(int32_t *value, int32_t decimals);
// 1 when the character comes next; 0 asks for the end of the line.
ZOVAPI int32_t SettingsTextExpectChar(char character);
// The rest of the line, cut to the buffer.
ZOVAPI int32_t SettingsTextCopyOut(char *buffer, size_t size);

ZOVAPI int32_t SettingsTextTokenLength(const char *text);
ZOVAPI int32_t SettingsTextNameEquals(const char *name, const char *text);
