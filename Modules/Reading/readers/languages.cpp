// The models lie in the folder that TESSDATA_PREFIX names, or in that of the package.
#include "readers/languages.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "chr.h"
#include "readers/known_letters.h"
#include "utf8.h"
#include "zovfile.h"

namespace reading {
namespace {

// By number of the language; null: no model exists.
constexpr const char *MODELS[ZOV_LANGUAGES] = {
    "eng",   "deu",   "fra",   "nld",   "nor",   "swe",   "fin",   "dan",   "isl",   "por",   // 0
    "spa",   "cat",   "ita",   "mlt",   "ell",   "pol",   "ces",   "slk",   "hun",   "slv",   // 10
    "hrv",   "ron",   "sqi",   "tur",   "est",   "lav",   "lit",   "epo",   "srp",   "mkd",   // 20
    "rus",   "bul",   "bel",   "ukr",   "rus",   "afr",   nullptr, "eus",   nullptr, nullptr, // 30
    "bre",   "por",   nullptr, nullptr, nullptr, nullptr, "cos",   nullptr, nullptr, "fao",   // 40
    nullptr, "fry",   nullptr, "gle",   "gla",   nullptr, nullptr, nullptr, nullptr, nullptr, // 50
    "ind",   nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, "kmr",   nullptr, // 60
    "lat",   nullptr, "ltz",   nullptr, "msa",   nullptr, "mri",   nullptr, nullptr, nullptr, // 70
    nullptr, nullptr, nullptr, "oci",   nullptr, nullptr, nullptr, "oci",   "que",   nullptr, // 80
    nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, "sun",   // 90
    "swa",   nullptr, "fil",   nullptr, nullptr, "ton",   nullptr, "ceb",   "cym",   nullptr, // 100
    nullptr, nullptr, nullptr, nullptr};                                                      // 110

std::filesystem::path file_of(const std::string &model)
{
    const char *chosen = std::getenv("TESSDATA_PREFIX"); // goes before the library's own folder
    return std::filesystem::path(chosen ? chosen : QV_MODELS) / (model + ".traineddata");
}

std::filesystem::path shapes_of(const std::string &name)
{
    char home[512] = "";
    ZovGetHomePath(home, sizeof home);
    return std::filesystem::path(home) / (name + ".shapes");
}

std::vector<char> read_file(const std::filesystem::path &path)
{
    std::ifstream file(path, std::ios::binary | std::ios::ate);
    std::vector<char> bytes(file ? size_t(file.tellg()) : 0);
    file.seekg(0);
    if (!file.read(bytes.data(), std::streamsize(bytes.size())))
        bytes.clear();
    return bytes;
}

bool is_in_set(uint16_t code, uint32_t charsetMask)
{
    uint32_t sets = 0;
    return ChrIsChrenabledInSet(code, &sets) == ZOV_OK && (sets & charsetMask);
}

} // namespace

std::string model_names(const uint32_t *languages)
{
    // What the first model reads well enough stands, so English comes last: it reads every Latin letter, without accents.
    std::string names;
    for (int n = 1; n <= ZOV_LANGUAGES; ++n) {
        const int i = n % ZOV_LANGUAGES;
        if (!languages[i] || !MODELS[i] || names.find(MODELS[i]) != std::string::npos)
            continue;
        if (!names.empty())
            names += '+';
        names += MODELS[i];
    }
    return names;
}

std::vector<std::string> single_models(const std::string &names)
{
    std::vector<std::string> models;
    for (size_t start = 0, end; start < names.size(); start = end + 1) {
        end = std::min(names.find('+', start), names.size());
        models.push_back(names.substr(start, end - start));
    }
    return models;
}

bool has_accented_letter(const std::string &names, char32_t letter)
{
    const std::vector<std::string> models = single_models(names);
    for (int i = 0; i < ZOV_LANGUAGES; ++i) {
        LANGINFO language;
        if (!MODELS[i] || std::ranges::find(models, MODELS[i]) == models.end() ||
            ChrGetLanguageInfo(i, &language) != ZOV_OK)
            continue;
        for (const uint16_t *own = language.letters; *own; ++own)
            if (*own == U2I(char16_t(letter)))
                return true;
    }
    return false;
}

std::string missing_languages(const uint32_t *languages)
{
    std::string missing;
    if (!has_model("eng"))
        return missing;
    for (int i = 0; i < ZOV_LANGUAGES; ++i) {
        LANGINFO language{};
        if (!languages[i] || (MODELS[i] && has_model(MODELS[i])) || ChrGetLanguageInfo(i, &language) != ZOV_OK)
            continue;
        missing += (missing.empty() ? "" : ", ") + std::string(language.name);
        if (MODELS[i])
            missing += " (tesseract-ocr-" + std::string(MODELS[i]) + ")";
    }
    return missing;
}

bool has_model(const std::string &name)
{
    std::error_code failure;
    return std::filesystem::exists(file_of(name), failure);
}

std::string path_of_model(const std::string &name) { return file_of(name); }

std::vector<char> read_model(const std::string &name) { return read_file(file_of(name)); }

bool has_shapes(const std::string &name)
{
    std::error_code failure;
    return std::filesystem::exists(shapes_of(name), failure);
}

std::vector<char> read_shapes(const std::string &name) { return read_file(shapes_of(name)); }

std::string characters_of(uint32_t charsetMask)
{
    std::string characters;
    if (!charsetMask)
        return characters;
    characters = " "; // otherwise the words of a line run together
    for (uint32_t i = 0; i < CHR_COUNT; ++i)
        if (is_in_set(ChrConvFromIndex(i), charsetMask))
            append_utf8(characters, ChrConvIndex2Unicode(i));
    for (auto [first, last] : MORE_LETTERS)
        for (char32_t character = first; character <= last; ++character) {
            const std::u32string letters = known_letters(character);
            if (std::all_of(letters.begin(), letters.end(),
                            [&](char32_t letter) { return is_in_set(U2I(char16_t(letter)), charsetMask); }))
                append_utf8(characters, character);
        }
    return characters;
}

} // namespace reading
