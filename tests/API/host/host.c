/* Opens the library by its path and runs it from start to stop. */
#include <dlfcn.h>
#include <stdio.h>
#include <string.h>

#include "zovapi.h"

static void *library;
static int failures;

static void check(int good, const char *what)
{
    if (!good) {
        printf("wrong: %s\n", what);
        ++failures;
    }
}

static int32_t try_again(int32_t spare) { return spare == 0; }

/* Each function under its own name and type. */
#define BIND(name)                                                                                                     \
    __typeof__(name) *host_##name;                                                                                     \
    *(void **)&host_##name = dlsym(library, #name);                                                                    \
    if (!host_##name) {                                                                                                \
        printf("missing: %s\n", #name);                                                                                \
        return 1;                                                                                                      \
    }

int main(int count, char **arguments)
{
    library = count > 1 ? dlopen(arguments[1], RTLD_NOW) : NULL;
    if (!library) {
        printf("%s\n", count > 1 ? dlerror() : "name the library");
        return 1;
    }
    BIND(ZovInit)
    BIND(ZovQuit)
    BIND(ZovGetVersion) BIND(ZovGetHomePath) BIND(ZovGetModulesInfo) BIND(ZovOpen) BIND(ZovWriteString) BIND(ZovSeek)
        BIND(ZovRead) BIND(ZovClose) BIND(ZovRemove) BIND(ZovGetTmpFileName) BIND(ZovGetLastError)
            BIND(ZovSetErrorCallback) BIND(ZovLoadImg)

                HIMG image = NULL;
    check(host_ZovLoadImg(&image) == ZOV_ALREADY_INIT, "loading before the start");

    ZOVERR started = host_ZovInit(0);
    check(started == ZOV_OK || started == ZOV_INIT_WARNING, "start");
    check(host_ZovInit(0) == ZOV_ALREADY_INIT, "second start");
    check(host_ZovGetVersion() == 1200, "version");

    ModuleInfoRecord *records;
    int32_t recordCount;
    check(host_ZovGetModulesInfo(&records, &recordCount) == ZOV_OK && recordCount == MODULE_COUNT &&
              records[MODULE_API].version == 1200,
          "module records");

    char home[1024];
    host_ZovGetHomePath(home, sizeof home);
    check(strlen(home) > 1 && strncmp(home, arguments[1], strlen(home)) == 0, "home folder");

    char name[1024], text[16] = "";
    uint32_t file, got = 0;
    check(host_ZovGetTmpFileName(NULL, "host", ".txt", name, sizeof name) == ZOV_OK, "temporary name");
    check(host_ZovOpen(name, ZOV_READ, &file) == ZOV_FILE_NOT_FOUND, "opening a missing file");
    int32_t detail;
    char reported[1024];
    check(host_ZovGetLastError(&detail, reported, sizeof reported) == ZOV_FILE_NOT_FOUND && !strcmp(reported, name),
          "last error");
    check(host_ZovOpen(name, ZOV_READ_WRITE_CREATE, &file) == ZOV_OK, "making a file");
    host_ZovSetErrorCallback(try_again);
    check(host_ZovWriteString(file, "one page") == ZOV_OK, "writing");
    host_ZovSetErrorCallback(NULL);
    check(host_ZovSeek(file, -4, ZOV_FROM_END) == ZOV_OK, "seeking");
    check(host_ZovRead(file, text, sizeof text - 1, &got) == ZOV_OK && got == 4 && !strcmp(text, "page"), "reading");
    host_ZovClose(file);
    check(host_ZovRemove(name) == ZOV_OK && host_ZovOpen(name, ZOV_READ, &file) == ZOV_FILE_NOT_FOUND, "removing");

    check(host_ZovQuit() == ZOV_OK, "stop");
    check(host_ZovQuit() == ZOV_NOT_INIT, "second stop");
    started = host_ZovInit(0);
    check(started == ZOV_OK || started == ZOV_INIT_WARNING, "start after a stop");
    check(host_ZovQuit() == ZOV_OK, "last stop");
    return failures != 0;
}
