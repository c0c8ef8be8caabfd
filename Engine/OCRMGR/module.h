// Module objects: one for each engine library and for each room of the library that the manager drives. Only they
// touch the loader. A module whose record has a version above 0 can be used; a resident one stays loaded between
// its uses.
#pragma once

#include <string>
#include <vector>

#include "OCRMGR/manager_state.h"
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

    virtual ZOVERR Use() = 0;     // loads and starts it unless that is done
    virtual ZOVERR Release() = 0; // stops and unloads it unless it is resident
    // Recognises the image's zones that belong to the module.
    virtual ZOVERR Recognize(HIMG image, STATISTIC *statistics, ENGINE_LETTER_FN collect);
    virtual ZOVERR DefaultSettings() { return ZOV_OK; }

    ZOVERR Init();   // tries whether it starts
    ZOVERR Reload(); // afresh, when it runs at all
    ZOVERR ForceRelease();

    const Identity &identity() const { return identity_; }
    bool loaded() const { return loaded_; }
    ZOVERR last_error() const { return lastError_; }
    void SetCallbackContext(ENGINE_PROGRESS_FN progress) { progress_ = progress; }

    ZOVERR SetSpecParams(const char *text, int32_t length);
    int32_t GetSpecParams(char *buffer, int32_t size) const;
    const std::string &spec_params() const { return specParams_; }

private:
    Identity identity_;

public:
    std::atomic<bool> resident;

protected:
    ENGINE_PROGRESS_FN callback_context() const { return progress_; }
    ZOVERR Load();
    void Unload();
    void SetVersion(int32_t version);
    ZOVERR SetError(ZOVERR code); // answers it

    ENGINE_SET_CALLBACK setCallback_ = nullptr;
    ENGINE_RECOGNIZE recognize_ = nullptr;
    HDYNMODULE handle_ = nullptr;
    bool loaded_ = false;

private:
    ENGINE_PROGRESS_FN progress_ = nullptr;
    ZOVERR lastError_ = ZOV_OK;
    std::string specParams_;
};

// The object that serves a recognition module (1 to 14), or null. 13 is the Asian engine and 14 the voter here, as
// the settings text has them.
OModule *module_object(int32_t recognitionModule);

// One engine over its zones: loaded, run, released.
ZOVERR run_engine(OModule &engine, HIMG image, STATISTIC &statistics, ENGINE_PROGRESS_FN progress);
