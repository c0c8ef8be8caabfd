// What the recognition manager keeps for the process: the records of its modules, and those settings that only it reads.
#pragma once

#include <array>
#include <atomic>

#include "Ground/recognition_settings.h"
#include "answer_value.h"
#include "ocr.h"
#include "zovcore.h"

// The omnifont engine mode (OcrSetOmniFontEngineMode).
enum ENGINE_MODE : uint32_t {
    MODE_CHOOSE = 0,
    MODE_CORE = 1,
    MODE_PAGE_ENGINE = 2,
    MODE_THIRD_ENGINE = 4,
    MODE_TOP_WINDOW = 6,
    MODE_ASIAN = 7
};

// Which locator made the zones of the last page.
enum ZONE_ORIGIN : int32_t {
    ORIGIN_EDITED = -1,
    ORIGIN_NONE = 0,
    ORIGIN_DECOMP = 1,
    ORIGIN_ENGINE = 2,
    ORIGIN_FAST = 3
};

inline constexpr int32_t MANAGER_VERSION = 1200;

// Single words may be read and set from any thread; everything else belongs to the thread that starts the library
// and drives it.
struct ManagerState {
    std::atomic<bool> initialised{false};
    std::atomic<bool> hasEngines{false}; // started with them, whichever there are
    std::array<ModuleInfoRecord, MODULE_COUNT> records{};

    std::atomic<LPCALLBACKFN> callback{nullptr};
    std::atomic<bool> abort{false};
    std::atomic<int32_t> timeOut{180000}; // milliseconds; -1: no worker

    std::atomic<char16_t> suspectCharacter{u'^'};
    std::atomic<uint32_t> correction{1}, la2{0}, lc2{0}, rejectedWords{0}, suspectLevel{3};
    std::atomic<HCHK> check{nullptr};

    std::atomic<uint32_t> decompMethod{0}, nongriddedTables{1}, engineMode{MODE_CHOOSE}, tradeoff{TRADEOFF_ACCURATE},
        zoneCut{0};
    std::atomic<int32_t> zoneOrigin{ORIGIN_NONE};
    std::atomic<uint8_t> atmSort{1};
    // Whether plain machine print is voted on without being asked for. A host asks by the zones' recognition module: a vote
    // mends one wrong word in 17, and a page takes two to three times as long.
    std::atomic<bool> votesByItself{false};
};

ManagerState &manager();

// A module's version is set where it starts, while other threads ask. Hosts see the records as they are.
inline std::atomic_ref<int32_t> version_of(int32_t module)
{
    return std::atomic_ref<int32_t>(manager().records[size_t(module)].version);
}
inline bool is_loaded(int32_t module) { return version_of(module) > 0; }

// Records the code as last error, without a text.
inline ZOVERR record(ZOVERR code) { return ZovSetError(code, 0, ""); }

template <class Value, class Out>
ZOVERR read_setting(const std::atomic<Value> &word, Out *out)
{
    return answer_value(word, out);
}
