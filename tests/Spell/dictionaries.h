// The spell module started, and check handles with chosen dictionaries.
#pragma once

#include <doctest/doctest.h>
#include <initializer_list>
#include <string>

#include "chk.h"
#include "spell.h"

struct Start {
    Start() { REQUIRE(SpellInit() == ZOV_OK); }
    ~Start() { SpellQuit(); }
};

// The dictionary whose description ends with a name such as "en_US".
inline HDICT dictionary(const std::string &name)
{
    DICTDESC description;
    uint32_t count;
    for (ZOVERR end = ChkGetFirstLangDict(&description, &count); !end; end = ChkGetNextLangDict(&description))
        if (std::string(description.text).ends_with(name))
            return description.handle;
    return nullptr;
}

struct Check {
    HCHK handle = nullptr;

    explicit Check(std::initializer_list<const char *> names)
    {
        REQUIRE(ChkAttachDicts(nullptr, 0, &handle) == ZOV_OK);
        for (const char *name : names) {
            REQUIRE(dictionary(name) != nullptr);
            REQUIRE(ChkAddDict(handle, dictionary(name)) == ZOV_OK);
        }
    }
    ~Check() { ChkFreeCheckHandle(handle); }
    operator HCHK() const { return handle; }
};
