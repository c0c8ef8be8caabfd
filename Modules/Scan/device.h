// The scanner that is in use, whichever program drives it: when one has died, the next question starts a fresh one and
// tells it again what the scanner was set to.
#pragma once

#include <memory>
#include <vector>

#include "program.h"

class Device {
public:
    ~Device() { close(); }

    bool is_open() const { return !settings_.empty(); }
    void close();

    // Both throw a Failure. The first question opens a device.
    Reply ask(const Request &request);
    // A page, as VscScanImage hands it over. What its callback refuses is thrown too.
    void scan(ScanImageDescriptor &image, uint32_t linesPerCall, VSC_LINE_CALLBACK callback);

private:
    ScannerProgram &program();
    void set_again(ScannerProgram &program) const;
    void remember(const Request &setting);

    std::unique_ptr<ScannerProgram> program_;
    std::vector<Request> settings_; // the first opens the device
};
