#include "open_engine.h"

#include <cstring>
#include <filesystem>
#include <mutex>
#include <vector>

#include "Platform/locks.h"
#include "forks.h"
#include "languages.h"

namespace reading {
namespace {

// The library would write its remarks to the host's standard error. The switch is one for the process: set before
// the first model is loaded, and never again, not even by the other module over the same library.
void silence_library()
{
    static std::once_flag once;
    std::call_once(once, [] {
        constexpr const char *NAME = "debug_file", *NOWHERE = "/dev/null";
        tesseract::TessBaseAPI engine;
        engine.SetVariable("tessedit_char_whitelist", ""); // an engine can be asked only after it was told something
        const char *current = engine.GetStringVariable(NAME);
        if (!current || std::strcmp(current, NOWHERE) != 0)
            engine.SetVariable(NAME, NOWHERE);
    });
}

// For the further models of a page, and those that a model asks for itself.
bool read_file(const char *name, std::vector<char> *bytes)
{
    *bytes = read_model(std::filesystem::path(name).stem().string());
    return !bytes->empty();
}

bool load(tesseract::TessBaseAPI &engine, const std::string &models, ModelKind kind)
{
    if (kind == ModelKind::LAYOUT) {
        engine.InitForAnalysePage();
        return true;
    }
    const std::string first = models.substr(0, models.find('+'));
    const std::vector<char> bytes = kind == ModelKind::SHAPES ? read_shapes(first) : read_model(first);
    const bool isNetwork = kind == ModelKind::NETWORKS;
    return !bytes.empty() && 0 == engine.Init(bytes.data(), int(bytes.size()), models.c_str(),
                                              isNetwork ? tesseract::OEM_LSTM_ONLY : tesseract::OEM_TESSERACT_ONLY,
                                              nullptr, 0, nullptr, nullptr, false, isNetwork ? read_file : nullptr);
}

} // namespace

std::unique_ptr<tesseract::TessBaseAPI> open_engine(const std::string &models, ModelKind kind)
{
    const Loading loading;
    silence_library();
    auto engine = std::make_unique<tesseract::TessBaseAPI>();
    return load(*engine, models, kind) ? std::move(engine) : nullptr;
}

} // namespace reading
