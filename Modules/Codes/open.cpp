// The side of the modules that use it.
#include <stdexcept>

#include "codes.h"
#include "zovcore.h"

namespace {

using FindCodes = void (*)(const uint8_t *, int, int, const CodeQuery &, std::vector<FoundCode> &);

FindCodes open_reader()
{
    HDYNMODULE library = nullptr;
    void *entry = nullptr;
    if (ZovLoadInternalModule("Codes.so", &library) != ZOV_OK ||
        ZovGetModuleprocaddr(library, "FindCodes", &entry) != ZOV_OK)
        throw std::runtime_error("QVCodes.so is missing");
    return reinterpret_cast<FindCodes>(entry);
}

} // namespace

std::vector<FoundCode> find_codes(const uint8_t *pixels, int width, int height, const CodeQuery &query)
{
    static const FindCodes reader = open_reader();
    std::vector<FoundCode> found;
    reader(pixels, width, height, query, found);
    return found;
}
