// The entries of a loaded library. Either as a struct of pointers, made from a list such as BAR_ENTRIES (engine_abi.h):
//
//   ENTRY_TABLE(BarEntries, BAR_ENTRIES);
//   BarEntries bar;
//   if (ZOVERR code = bar.bind(library))   // 200: one of them is missing
//
// or into pointers with names of their own:
//
//   if (ZOVERR code = bind_entries(library, {{"PdInit", &init}, {"PdQuit", &quit}}))
//
// An entry that a library may lack is asked for by platform::library_entry(), which records no error.
#pragma once

#include <initializer_list>

#include "zovcore.h"

#define ENTRY_TABLE_POINTER(result, name, arguments) result(*name) arguments = nullptr;
#define ENTRY_TABLE_BIND(result, name, arguments)                                                                      \
    if (ZOVERR code = ZovBindEntry(library, #name, name))                                                              \
        return code;

#define ENTRY_TABLE(Table, ENTRIES)                                                                                    \
    struct Table {                                                                                                     \
        ENTRIES(ENTRY_TABLE_POINTER)                                                                                   \
        ZOVERR bind(HDYNMODULE library)                                                                                \
        {                                                                                                              \
            ENTRIES(ENTRY_TABLE_BIND)                                                                                  \
            return ZOV_OK;                                                                                             \
        }                                                                                                              \
    }

class NamedEntry {
public:
    template <class Function>
    NamedEntry(const char *name, Function **pointer)
        : name_(name), pointer_(pointer), bind_([](HDYNMODULE library, const char *entry, void *place) {
              return ZovBindEntry(library, entry, *static_cast<Function **>(place));
          })
    {
    }
    ZOVERR bind(HDYNMODULE library) const { return bind_(library, name_, pointer_); }

private:
    const char *name_;
    void *pointer_;
    ZOVERR (*bind_)(HDYNMODULE, const char *, void *);
};

// Looks them up in this order, until one is missing.
inline ZOVERR bind_entries(HDYNMODULE library, std::initializer_list<NamedEntry> entries)
{
    for (const NamedEntry &entry : entries)
        if (const ZOVERR code = entry.bind(library))
            return code;
    return ZOV_OK;
}
