// The file-manager module: an optional module that takes over all files but those in memory.
//
// Its handles are its own values from FIRST_HANDLE up; below lie the handles of the file layer.
#pragma once

#include <cstddef>
#include <cstdint>

#include "zovcore.h"

struct FileManager {
    static constexpr uint32_t FIRST_HANDLE = 50;

    ZOVERR (*open)(const char *, int32_t, uint32_t *);
    ZOVERR (*openAtOffset)(uint32_t, int32_t, uint32_t *);
    ZOVERR (*read)(uint32_t, void *, uint32_t, uint32_t *);
    ZOVERR (*write)(uint32_t, const void *, uint32_t, uint32_t *);
    ZOVERR (*seek)(uint32_t, int32_t, int32_t);
    ZOVERR (*tell)(uint32_t, uint32_t *);
    ZOVERR (*close)(uint32_t);
    ZOVERR (*remove)(const char *);
    ZOVERR (*size)(uint32_t, uint32_t *);
    ZOVERR (*setPagesToSave)(int32_t *);
    ZOVERR (*updateImageName)(uint32_t, const char *, char *, size_t);
    ZOVERR (*isStorageFile)(const char *);
    int32_t (*exists)(const char *);
    void (*quit)();

    // Null while the module is not loaded.
    static const FileManager *loaded();
    // Loads the module if it is there and has all entries.
    static void load();
    static void unload();

    // What the file manager itself does for files here: it sets these when it starts, module or not.
    struct Streams {
        ZOVERR (*memory)(uint32_t handle, void **data, uint32_t *size);
        // An element of a storage gets the content of a file, whole or not at all; then the file goes.
        ZOVERR (*moveInto)(const char *element, const char *file);
    };
    static Streams streams;
};
