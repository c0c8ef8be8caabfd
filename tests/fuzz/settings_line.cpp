// Invented lines of a settings text: one that is refused changes nothing, any other changes its own setting only.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <sstream>
#include <string>
#include <vector>

#include "ocr.h"
#include "zovapi.h"

namespace {

std::vector<std::string> settings()
{
    char *text = nullptr;
    OcrGetSettings(&text);
    std::istringstream all(text);
    OcrFreeSettingsBuffer(text);
    std::vector<std::string> lines;
    for (std::string line; std::getline(all, line);)
        lines.push_back(line);
    return lines;
}

// A dictionary's section goes with its file; two keys stand for the module that votes; the last line on documents takes
// the others along.
bool go_together(const std::string &a, const std::string &b)
{
    const auto begin = [](const std::string &line, const char *key) { return line.rfind(key, 0) == 0; };
    return (begin(a, "User Dictionary") && begin(b, "Default Section")) || (begin(a, "mPLUS2W") && begin(b, "mASN"));
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    static const ZOVERR started = ZovInit(0);
    static std::vector<std::string> before = settings();
    if (started != ZOV_OK && started != ZOV_INIT_WARNING)
        std::abort();
    const std::string line(reinterpret_cast<const char *>(data), size);
    const ZOVERR code = OcrChangeSetting(line.c_str());
    std::vector<std::string> after = settings();
    std::vector<std::string> changed;
    for (size_t i = 0; i < std::min(before.size(), after.size()); ++i)
        if (before[i] != after[i])
            changed.push_back(after[i]);
    const bool documents = std::any_of(changed.begin(), changed.end(),
                                       [](const std::string &l) { return l.rfind("Retain Under", 0) == 0; });
    const bool own = changed.size() < 2 || (changed.size() == 2 && go_together(changed[0], changed[1])) || documents;
    if (before.size() != after.size() || !own || (code != ZOV_OK && !changed.empty())) {
        std::fprintf(stderr, "%s\nanswered %u and changed:\n", line.c_str(), unsigned(code));
        for (const std::string &setting : changed)
            std::fprintf(stderr, "  %s\n", setting.c_str());
        std::abort();
    }
    before = std::move(after);
    return 0;
}
