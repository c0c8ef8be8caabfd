// The entries of a loaded library as a struct of pointers, made from a list such as BAR_ENTRIES (engine_abi.h):
//
//   ENTRY_TABLE(BarEntries, BAR_ENTRIES);
//   BarEntries bar;
//   if (ZOVERR code = bar.bind(library))   // 200: one of them is missing
#pragma once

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
