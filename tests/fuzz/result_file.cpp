// Makes documents of invented result files. The first byte chooses the format, the second how much of the page's look they
// keep; formats that other programs write are left out.
#include <dlfcn.h>
#include <string>
#include <vector>

#include "output.h"
#include "zovfile.h"

namespace {

constexpr char RESULT[] = "*result", DOCUMENT[] = "*document";
constexpr int LEVELS = 4;

std::vector<std::string> formats()
{
    std::vector<std::string> names;
    char name[256];
    TxtInit(nullptr);
    for (ZOVERR code = TxtGetfirstTextformat(name, sizeof name); code == ZOV_OK;
         code = TxtGetnextTextformat(name, sizeof name)) {
        TXTFORMATINFO info{};
        TxtGetTextformatinfo(name, &info);
        const std::string extension = info.extension;
        if (extension != "doc" && extension != "xls" && extension != "XLS")
            names.emplace_back(name);
    }
    return names;
}

} // namespace

// The fuzzer counts in all modules that it has ever seen, so they stay.
extern "C" int LLVMFuzzerInitialize(int *, char ***)
{
    char home[4096], module[ZOV_FILE_NAME_SIZE];
    int32_t search = 0;
    ZovGetHomePath(home, sizeof home);
    for (ZOVERR code = ZovFindFirst((home + std::string("*.DLN")).c_str(), &search, module); code == ZOV_OK;
         code = ZovFindNext(search, module))
        dlopen((home + std::string(module)).c_str(), RTLD_NOW | RTLD_NODELETE);
    ZovFindClose(search);
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    static const std::vector<std::string> names = formats();
    uint32_t file = 0;
    if (size < 2)
        return 0;
    ZovRemove(RESULT);
    if (ZovOpen(RESULT, ZOV_WRITE_CREATE, &file) != ZOV_OK ||
        ZovWrite(file, data + 2, uint32_t(size - 2), nullptr) != ZOV_OK)
        return 0;
    ZovClose(file);
    TxtSetoutputLevel(data[1] % LEVELS);
    TxtSetTextformat(names[data[0] % names.size()].c_str());
    TXTCONVERT request{RESULT, DOCUMENT, 0};
    TxtConvert(&request);
    return 0;
}
