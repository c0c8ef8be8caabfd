// quiet_engine MODULE: a host that has the engine for Asian pages work before any other asks for the way up of a page
// with three signs, which are too few. Fails when the host's standard error hears of it.
#include <cstdio>
#include <dlfcn.h>
#include <unistd.h>
#include <vector>

#include "engine_abi.h"
#include "zovapi.h"

int main(int count, char **arguments)
{
    constexpr int SIDE = 1500, SIGNS = 3;
    std::vector<uint8_t> pixels(SIDE * SIDE, 255);
    for (int sign = 0; sign < SIGNS; ++sign)
        for (int y = 200; y < 240; ++y)
            for (int x = 0; x < 30; ++x)
                if (x < 6 || y < 206 || y >= 234)
                    pixels[size_t(y * SIDE + 200 + 50 * sign + x)] = 0;
    const IMG_INFO info{SIDE, SIDE, 300, 300, SIDE, 8};
    const SIZE size{SIDE, SIDE};
    HIMG page = nullptr;
    void *module = count == 2 ? dlopen(arguments[1], RTLD_NOW) : nullptr;
    const auto find_way_up =
        module ? reinterpret_cast<ZOVERR (*)(HIMG, int32_t *, int32_t *)>(dlsym(module, "AsianImgAnalyse")) : nullptr;
    std::FILE *heard = std::tmpfile();
    if (!find_way_up || !heard || ZovCreateImg(SIDE, SIDE, 300, 300, 8, &page) != ZOV_OK ||
        ZovPutImgArea(&info, pixels.data(), page, 0, 0, &size) != ZOV_OK)
        return 1;

    const int usual = dup(STDERR_FILENO);
    dup2(fileno(heard), STDERR_FILENO);
    int32_t slope = 0, rotation = 0;
    const ZOVERR code = find_way_up(page, &slope, &rotation);
    dup2(usual, STDERR_FILENO);
    const auto bytes = lseek(fileno(heard), 0, SEEK_END);
    std::printf("answer %u, %ld bytes on standard error\n", unsigned(code), long(bytes));
    ZovFreeImg(page);
    return code == ZOV_OCR_NO_TEXT && bytes == 0 ? 0 : 1;
}
