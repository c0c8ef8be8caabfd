// A character context: which characters may be read, and the code set in which they leave.
#pragma once

#include <mutex>

#include "CHR/characters.h"
#include "CHR/code_sets.h"
#include "Platform/locks.h"

namespace chr {

// How characters leave: the set, and what stands for letters not read and for characters that the set lacks.
struct Exporter {
    ExportSet set = no_set();
    uint16_t rejected = 0x207E, missing = 0x205E;
};

struct Context {
    Context();

    void set_languages(const LANG_ENA enabled);
    void find_enabled(); // after every change of what it depends on
    CharacterSet enabled_with(uint32_t otherFilter) const;
    // What an engine may read where this filter is set: names keep the accents that the page's languages lack, unless a
    // host admits only some kinds of characters.
    CharacterSet readable_with(uint32_t otherFilter) const;
    void keep_zone_set(uint32_t bit, const CharacterSet &set);
    // Characters that a host may expect in the languages' texts.
    CharacterSet expected(uint32_t filter) const;

    LANG_ENA languages{};
    uint32_t filter = CHR_ALL;
    CharacterSet ofLanguages, languagesPlus, plus, section, enabled;
    std::array<uint32_t, CHR_COUNT> zones{}, modules{}; // one bit for each zone set and recognition module

    Exporter exporter;
    size_t cursor = 0; // in the enumeration of code sets
};

// Keeps what may be read with a filter in the context of the process as a zone set. What the process has enabled stays as it is:
// other threads may be asking for it.
void keep_zone_set_of(uint32_t filter, uint32_t bit);

// The context behind a handle, locked while this object lives.
class ContextLock {
public:
    explicit ContextLock(HCHR context);
    Context *operator->() const { return &context_; }
    Context &operator*() const { return context_; }

private:
    Context &context_;
    std::lock_guard<platform::Mutex> lock_;
};

} // namespace chr
