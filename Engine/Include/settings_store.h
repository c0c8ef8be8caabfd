/* A host's own settings: texts and numbers by section and key, in an INI file or in the registry.
 *
 *   SetDefaultLocation("/home/me/scan.ini", LOCATION_INI_FILE, NULL);
 *   GetDefaultValue("Scanner", "Resolution", 300, NULL);
 *   SetDefaultValue("Scanner", "Resolution", 600, NULL);
 *
 * The last argument names the location: one made by CreateDefaultLocationId, or null for the one that the process
 * shares. Every call sees the store as it stands; threads and programs that use one location do not disturb each other.
 *
 * Failures answer null, false or the caller's default. A text handed out lives until the same thread's next call that
 * hands out one. Texts are UTF-8.
 *
 * In an INI file a value may stand in double quotes and a number may have a comment behind it. Numbers are decimal, 0x
 * hexadecimal or 0 octal; flags are also YES, NO, ON, OFF, TRUE and FALSE.
 */
#ifndef SETTINGS_STORE_H
#define SETTINGS_STORE_H

#include <stdbool.h>

#include "zovtypes.h"

enum ELocation {
    LOCATION_NONE = 0,
    LOCATION_INI_FILE = 1,    /* named by its path; a bare name lies in the folder of the host program */
    LOCATION_INI_MAPPING = 2, /* registry: what the computer has in place of an INI file of this name */
    LOCATION_MACHINE = 3,     /* registry: "Software" and the name, for the computer */
    LOCATION_USER = 4         /* and for the user */
};
#ifndef __cplusplus
typedef enum ELocation ELocation;
#endif

ZOVAPI void *CreateDefaultLocationId(void);
ZOVAPI void FreeDefaultLocationId(void *id);

/* The file or registry key must exist; after a failure the location is none. An installer makes keys by writing the
 * file of the registry:
 *   /etc/xdg/qvkit/registry.ini or ~/.config/qvkit/registry.ini:   [Software\Example\Reader] */
ZOVAPI bool SetDefaultLocation(const char *name, ELocation kind, void *id);

/* Keeps all others away from the location until as many calls of Unlock by the same thread, or its next
 * SetDefaultLocation. The end of a process frees what it locked. */
ZOVAPI void LockDefaultLocationId(void *id);
ZOVAPI void UnlockDefaultLocationId(void *id);

/* A registry key that has others below it stays: false. Empty keys above a deleted one go with it. */
ZOVAPI bool DeleteDefaultLocation(void *id);
ZOVAPI bool DeleteDefaultSection(const char *section, void *id);
ZOVAPI bool DeleteDefaultKey(const char *section, const char *key, void *id);

/* Names by position, from 0; null after the last. */
ZOVAPI const char *GetDefaultSection(int index, void *id);
ZOVAPI const char *GetDefaultKey(const char *section, int index, void *id);

ZOVAPI const char *GetDefaultValue(const char *section, const char *key, const char *otherwise, void *id);
ZOVAPI bool SetDefaultValue(const char *section, const char *key, const char *value, void *id);

#ifdef __cplusplus
extern "C" QV_EXPORT const char *GetDefaultLocation(ELocation &kind, void *id);

/* The name itself when there is one that is equal to the letter, else null. */
QV_EXPORT const char *GetDefaultSection(const char *name, void *id);
QV_EXPORT const char *GetDefaultKey(const char *section, const char *key, void *id);

QV_EXPORT const char16_t *GetDefaultValue(const char *section, const char *key, const char16_t *otherwise, void *id);
QV_EXPORT int GetDefaultValue(const char *section, const char *key, int otherwise, void *id);
QV_EXPORT unsigned GetDefaultValue(const char *section, const char *key, unsigned otherwise, void *id);
QV_EXPORT bool GetDefaultValue(const char *section, const char *key, bool otherwise, void *id);

QV_EXPORT const char *GetDefaultValue(const char *section, int index, const char *otherwise, void *id);
QV_EXPORT const char16_t *GetDefaultValue(const char *section, int index, const char16_t *otherwise, void *id);
QV_EXPORT int GetDefaultValue(const char *section, int index, int otherwise, void *id);
QV_EXPORT unsigned GetDefaultValue(const char *section, int index, unsigned otherwise, void *id);
QV_EXPORT bool GetDefaultValue(const char *section, int index, bool otherwise, void *id);

QV_EXPORT bool SetDefaultValue(const char *section, const char *key, const char16_t *value, void *id);
QV_EXPORT bool SetDefaultValue(const char *section, const char *key, int value, void *id);
QV_EXPORT bool SetDefaultValue(const char *section, const char *key, unsigned value, void *id);
QV_EXPORT bool SetDefaultValue(const char *section, const char *key, bool value, void *id);
#else
ZOVAPI const char *GetDefaultLocation(ELocation *kind, void *id);
#endif

#endif
