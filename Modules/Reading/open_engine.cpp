#include "open_engine.h"

#include <cstring>
#include <filesystem>
#include <mutex>
#include <vector>

#include "Platform/locks.h"
#include "forks.h"
#include "languages.h"
#include "own_calls.h"
#include "word_lists.h"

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

// A model's file is read once for all threads; left to itself, the library does it for each, and copies it once more.
struct ModelFile {
    platform::Mutex mutex;
    std::string languages;
    bool shapes = false, wordLists = true;
    std::shared_ptr<const std::vector<char>> bytes;
};

ModelFile &last_file()
{
    static ModelFile &last = *new ModelFile; // threads may still load when the process ends
    return last;
}

// Of the first language.
std::shared_ptr<const std::vector<char>> bytes_for(const std::string &languages, bool shapes)
{
    ModelFile &last = last_file();
    std::lock_guard lock(last.mutex);
    if (!last.bytes || last.languages != languages || last.shapes != shapes) {
        const std::string model = languages.substr(0, languages.find('+'));
        last.bytes = std::make_shared<const std::vector<char>>(shapes ? read_shapes(model) : read_model(model));
        last.languages = languages;
        last.shapes = shapes;
        last.wordLists = true;
    }
    return last.bytes;
}

// The first engine for these languages leaves its lists of words to all that come after it. Those would copy them
// twice before they see that: three quarters of the time that an engine needs to start.
void forget_word_lists(const std::shared_ptr<const std::vector<char>> &loaded)
{
    ModelFile &last = last_file();
    std::lock_guard lock(last.mutex);
    if (last.bytes != loaded || !last.wordLists)
        return;
    last.bytes = std::make_shared<const std::vector<char>>(without_word_lists(*loaded));
    last.wordLists = false;
}

// For the further models of a page, and those that a model asks for itself.
bool read_file(const char *name, std::vector<char> *bytes)
{
    *bytes = read_model(std::filesystem::path(name).stem().string());
    return !bytes->empty();
}

bool load_networks(tesseract::TessBaseAPI &engine, const std::string &languages)
{
    constexpr auto KIND = tesseract::OEM_LSTM_ONLY;
    const auto first = bytes_for(languages, false);
    if (first->empty())
        return engine.Init(nullptr, languages.c_str(), KIND) == 0;
    const bool loaded = 0 == engine.Init(first->data(), int(first->size()), languages.c_str(), KIND, nullptr, 0,
                                         nullptr, nullptr, false, read_file);
    if (loaded)
        forget_word_lists(first);
    return loaded;
}

bool load_shapes(tesseract::TessBaseAPI &engine, const std::string &language)
{
    const auto bytes = bytes_for(language, true);
    return !bytes->empty() &&
           0 == engine.Init(bytes->data(), int(bytes->size()), language.c_str(), tesseract::OEM_TESSERACT_ONLY, nullptr,
                            0, nullptr, nullptr, false, nullptr);
}

// Wanted by one thread at a time, so its file is not kept.
bool load_orientation(tesseract::TessBaseAPI &engine, const std::string &model)
{
    const std::vector<char> bytes = read_model(model);
    return !bytes.empty() &&
           0 == engine.Init(bytes.data(), int(bytes.size()), model.c_str(), tesseract::OEM_TESSERACT_ONLY, nullptr, 0,
                            nullptr, nullptr, false, nullptr);
}

bool load(tesseract::TessBaseAPI &engine, const std::string &models, ModelKind kind)
{
    switch (kind) {
    case ModelKind::NETWORKS: return load_networks(engine, models);
    case ModelKind::SHAPES: return load_shapes(engine, models);
    case ModelKind::ORIENTATION: return load_orientation(engine, models);
    }
    return false;
}

} // namespace

std::unique_ptr<tesseract::TessBaseAPI> open_engine(const std::string &models, ModelKind kind)
{
    const Loading loading;
    silence_library();
    const OwnCalls ours;
    auto engine = std::make_unique<tesseract::TessBaseAPI>();
    return load(*engine, models, kind) ? std::move(engine) : nullptr;
}

void forget_model_file()
{
    std::lock_guard lock(last_file().mutex);
    last_file().bytes.reset();
}

} // namespace reading
