// One SANE device, with the parameters and capabilities of scandrv.h.
//
// Whether a feeder has more paper is only known once the next sheet has been drawn in. Such a sheet waits for the next
// scan. Devices take no settings meanwhile: what is set then counts for the sheet after it.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "options.h"
#include "scandrv.h"

class Scanner {
public:
    // The first one that is connected when no name is given; listing them searches the network.
    explicit Scanner(const std::string &name);
    // The one after this one in the list of all that are connected.
    static std::string next_after(const std::string &name);

    const std::string &name() const { return name_; }
    SANE_Handle handle() const { return device_.get(); }
    std::string about(bool model) const;

    // Any option of the device, as people write it.
    void set_option(const std::string &option, const std::string &value);

    void set(uint32_t parameter, uint16_t value);
    uint32_t get(uint32_t parameter);
    uint32_t capability(uint32_t id) const;

    // Draws a sheet in or starts the lamp; may take half a minute.
    void start_sheet();
    void sheet_ended();   // read to its end
    void give_up_sheet(); // after a failure
    void cancel();
    uint32_t resolution() const { return resolution_; } // of the sheet
    VSC_FEEDER_STATE ask_feeder();

private:
    struct Close {
        void operator()(SANE_Handle device) const { sane_close(device); }
    };

    bool set_now(uint32_t parameter, uint16_t value);
    bool set_pixels(uint16_t type);
    uint32_t pixels() const;
    bool set_percent(const char *option, uint16_t percent);
    uint32_t sources() const;
    bool offers_duplex() const;
    void select(bool feeder);
    void begin(bool feeder);
    VSC_FEEDER_STATE feeder_state();

    std::string name_;
    std::unique_ptr<void, Close> device_;
    Options options_;
    std::map<uint32_t, uint16_t> stored_;    // parameters that the device itself does not keep
    std::map<uint32_t, uint16_t> waiting_;   // for the next sheet
    std::optional<VSC_FEEDER_STATE> feeder_; // the last answer, until a sheet is scanned
    bool isSheetIn_ = false, isFromFeeder_ = false;
    uint32_t resolution_ = 0;
};
