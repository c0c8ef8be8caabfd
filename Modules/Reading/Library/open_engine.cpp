#include "open_engine.h"

#include <cstdlib>
#include <cstring>
#include <mutex>
#include <vector>

#include "readers/forks.h"
#include "readers/languages.h"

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

bool load(tesseract::TessBaseAPI &engine, const std::string &model, ModelKind kind)
{
    if (kind == ModelKind::LAYOUT) {
        engine.InitForAnalysePage();
        return true;
    }
    const std::vector<char> bytes = kind == ModelKind::SHAPES ? read_shapes(model) : read_model(model);
    return !bytes.empty() &&
           0 == engine.Init(bytes.data(), int(bytes.size()), model.c_str(), tesseract::OEM_TESSERACT_ONLY, nullptr, 0,
                            nullptr, nullptr, false, nullptr);
}

} // namespace

void stop_at_exit(void (*stop)())
{
    tesseract::TessBaseAPI::ClearPersistentCache(); // makes the models' home, which goes after all that is set up later
    std::atexit(stop);
}

std::unique_ptr<tesseract::TessBaseAPI> open_engine(const std::string &model, ModelKind kind)
{
    const Loading loading;
    silence_library();
    auto engine = std::make_unique<tesseract::TessBaseAPI>();
    return load(*engine, model, kind) ? std::move(engine) : nullptr;
}

} // namespace reading
