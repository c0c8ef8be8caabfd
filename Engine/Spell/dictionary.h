// A dictionary of the registry. Every one may be asked by several threads at once.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "chk.h"

namespace spell {

class Dictionary {
public:
    virtual ~Dictionary() = default;

    // Opens what the dictionary was made for; 0 when it is open already.
    virtual ZOVERR open() = 0;
    virtual void close() = 0;

    virtual ZOVERR check(std::u16string_view word, uint32_t &verdict) = 0;
    // The likeliest first.
    virtual std::vector<std::u16string> suggestions(std::u16string_view word) = 0;

    const DICTDESC &description() const { return description_; }
    uint32_t id() const { return id_; }
    HDICT handle() { return reinterpret_cast<HDICT>(this); }

protected:
    DICTDESC description_ = {};
    uint32_t id_ = 0;
};

} // namespace spell
