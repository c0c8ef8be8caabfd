// Module objects: one for each engine library and for each room of the library that the manager drives. Only they
// touch the loader. A module whose record has a version above 0 can be used; a resident one stays loaded between
// its uses. Several threads may use one at a time, and none unloads it under another.
#pragma once

#include <string>
#include <vector>

#include "OCRMGR/manager_state.h"
#include "Platform/forks.h"
#include "Platform/locks.h"
#include "engine_abi.h"

class OModule {
public:
    struct Identity {
        const char *library; // null: the code lives in this library
        int32_t id;          // of its record; MODULE_COUNT: none
        int32_t recognitionModule;
        std::vector<int32_t> fillingMethods;
        bool resident;
    };

    explicit OModule(Identity identity) : identity_(std::move(identity)), resident(identity_.resident) {}
    virtual ~OModule() = default;
    OModule(const OModule &) = delete;
    OModule &operator=(const OModule &) = delete;

    ZOVERR Use();     // loads and starts it unless that is done
    ZOVERR Release(); // stops and unloads it unless it is resident, or a ModuleUse lives
    // Recognises the image's zones that belong to the module.
    virtual ZOVERR Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect);
    virtual ZOVERR DefaultSettings() { return ZOV_OK; }

    ZOVERR Init();   // tries whether it starts
    ZOVERR Reload(); // afresh, when it runs at all
    ZOVERR ForceRelease();

    const Identity &identity() const { return identity_; }
    bool loaded() const { return loaded_; }
    ZOVERR last_error() const // why one that is not loaded reads nothing
    {
        const ZOVERR code = lastError_;
        return code != ZOV_OK ? code : ZOV_NOT_LOADED;
    }
    void SetCallbackContext(ENGINE_PROGRESS_FN progress) { progress_ = progress; }

    ZOVERR SetSpecParams(const char *text, int32_t length);
    int32_t GetSpecParams(char *buffer, int32_t size) const;
    std::string spec_params() const;

private:
    Identity identity_;

public:
    std::atomic<bool> resident;

protected:
    virtual ZOVERR start_up() = 0;  // of Use(), whether it is loaded or not
    virtual ZOVERR shut_down() = 0; // of Release(), when it is loaded and may go

    ENGINE_PROGRESS_FN callback_context() const { return progress_; }
    ZOVERR Load();
    void Unload();
    void SetVersion(int32_t version);
    ZOVERR SetError(ZOVERR code); // answers it

    ENGINE_SET_CALLBACK setCallback_ = nullptr;
    ENGINE_RECOGNIZE recognize_ = nullptr;
    HDYNMODULE handle_ = nullptr;
    std::atomic<bool> loaded_{false};        // with all its entries, and started
    mutable platform::RecursiveMutex mutex_; // of start and stop

private:
    friend class ModuleUse;
    ZOVERR start();

    platform::PerProcess<int> users_; // under the mutex, as the next ones
    bool startsAfresh_ = false;       // when its last user has gone
    std::atomic<ENGINE_PROGRESS_FN> progress_{nullptr};
    std::atomic<ZOVERR> lastError_{ZOV_OK};
    std::string specParams_;
};

// A module that is loaded and started, and stays so as long as this lives.
class ModuleUse {
public:
    explicit ModuleUse(OModule &module);
    ~ModuleUse();
    ModuleUse(const ModuleUse &) = delete;
    ModuleUse &operator=(const ModuleUse &) = delete;

    const ZOVERR code; // why it cannot be used

private:
    OModule &module_;
    const uint32_t forks_ = platform::forks(); // it counts in this process only
};

// The object that serves a recognition module (1 to 14), or null. 13 is the Asian engine and 14 the voter here, as
// the settings text has them.
OModule *module_object(int32_t recognitionModule);

// One engine over its zones: loaded, run, released.
ZOVERR run_engine(OModule &engine, HIMG image, STATISTIC &statistics, ENGINE_PROGRESS_FN progress);
