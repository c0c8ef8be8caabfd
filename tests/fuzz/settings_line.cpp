// Invented lines of a settings text: one that is not understood changes nothing, any other its own setting only.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <sstream>
#include <string>
#include <vector>

#include "Ground/settext.h"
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

bool begins(const std::string &line, const char *key) { return line.rfind(key, 0) == 0; }

// Some settings bring others along: the level of documents sets what is usual there, the last line on documents those
// that waited for it, a dictionary its section, and two keys stand for the module that votes.
bool go_together(const std::vector<std::string> &changed, const std::string &line)
{
    char loaded[2048] = "";
    SettingsTextNormalize(loaded, sizeof loaded, line.c_str());
    const std::string key(loaded, std::strcspn(loaded, "="));
    return changed.size() < 2 || SettingsTextNameEquals("Output Level", key.c_str()) ||
           SettingsTextNameEquals("Retain Under", key.c_str()) ||
           (changed.size() == 2 && ((begins(changed[0], "User Dictionary") && begins(changed[1], "Default Section")) ||
                                    (begins(changed[0], "mPLUS2W") && begins(changed[1], "mASN"))));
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
    if (before.size() != after.size() || !go_together(changed, line) || (code == ZOV_UNKNOWN_KEY && !changed.empty())) {
        std::fprintf(stderr, "%s\nanswered %u and changed:\n", line.c_str(), unsigned(code));
        for (const std::string &setting : changed)
            std::fprintf(stderr, "  %s\n", setting.c_str());
        std::abort();
    }
    before = std::move(after);
    return 0;
}
