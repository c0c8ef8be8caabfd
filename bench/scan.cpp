// A colour page of A4 at 300 dpi from SANE's test driver into a TIFF, beside a bare loop that writes the same bytes.
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sane/sane.h>
#include <string>
#include <vector>

#include "rounds.h"
#include "scandrv.h"
#include "zovapi.h"

namespace {

// Scans the same test picture through the library and through plain SANE calls, using two devices
// of the test driver. main first writes a configuration of its own and points SANE_CONFIG_DIR to
// it, which has to happen before SANE starts. The library gets its options in one string, while
// set gives them to the second device by name, searching by number because SANE addresses options
// so. scan_bare then does the least that a scan needs.
void set(SANE_Handle device, const std::string &name, void *value)
{
    for (SANE_Int i = 1;; ++i) {
        const SANE_Option_Descriptor *const option = sane_get_option_descriptor(device, i);
        if (!option)
            return;
        if (option->name && name == option->name)
            sane_control_option(device, i, SANE_ACTION_SET_VALUE, value, nullptr);
    }
}

void scan_bare(SANE_Handle device, const std::string &name)
{
    static std::vector<SANE_Byte> block(1 << 20);
    std::FILE *const file = std::fopen(name.c_str(), "wb");
    sane_start(device);
    // A read may deliver less than the block holds, so only the reported length is written. Any
    // status but good, the normal end included, ends the loop.
    for (SANE_Int length = 0; sane_read(device, block.data(), SANE_Int(block.size()), &length) == SANE_STATUS_GOOD;)
        std::fwrite(block.data(), 1, size_t(length), file);
    std::fclose(file);
    // SANE wants this after a finished scan too, before the next round can start one.
    sane_cancel(device);
}

} // namespace

int main()
{
    const std::string folder = std::filesystem::temp_directory_path() / "qv-bench-scan";
    std::filesystem::create_directories(folder);
    std::ofstream(folder + "/dll.conf") << "test\n";
    // Millimetres: the maximum is raised to 300 so that the 297 of an A4 page fits.
    std::ofstream(folder + "/test.conf") << "geometry_max 300\nbr_x 210\nbr_y 297\n";
    setenv("SANE_CONFIG_DIR", folder.c_str(), 1);
    ZovInit(0);
    if (ZovScanInit("|device=test:0;test-picture=Color pattern|", 0) != ZOV_OK)
        return 1;
    ZovSetImgConvMode(IMG_CONV_NO);
    ZovSetScanBitsPerSample(VSC_COLOR);

    SANE_Handle device = nullptr;
    sane_init(nullptr, nullptr);
    sane_open("test:1", &device);
    char mode[32] = "Color", picture[32] = "Color pattern";
    // SANE passes fractional values as fixed-point words, hence the conversion.
    SANE_Word resolution = SANE_FIX(300);
    set(device, "mode", mode);
    set(device, "resolution", &resolution);
    set(device, "test-picture", picture);
    bench::compare(
        "a colour page into a TIFF",
        [&] { ZovScanPage((folder + "/page.tif").c_str(), FF_TIFNO), std::filesystem::remove(folder + "/page.tif"); },
        [&] { scan_bare(device, folder + "/bare"); }, 20);
    sane_close(device);
    ZovQuit();
    std::filesystem::remove_all(folder);
}
