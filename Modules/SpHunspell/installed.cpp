// Finds dictionaries by their names, which begin with a locale: "en_US.dic" and "en_US.aff". One that names a field
// in place of a country ("en_med.dic") is an additional dictionary, and may do without affixes of its own.
#include "installed.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <dirent.h>
#include <filesystem>
#include <memory>
#include <tuple>

#include "zovfile.h"

namespace fs = std::filesystem;

namespace {

constexpr char SYSTEM_FOLDER[] = "/usr/share/hunspell";
constexpr uint32_t UNKNOWN_LANGUAGE = UINT32_MAX;

// Locales with their language numbers, the country that a language is named after first.
constexpr struct {
    const char *locale;
    uint32_t language;
} LOCALES[] = {
    {"en_US", 0},  {"en", 0},   {"de_DE", 1},  {"de", 1},   {"fr_FR", 2}, {"fr", 2},     {"nl", 3},    {"nb", 4},
    {"no", 4},     {"nn", 4},   {"sv_SE", 5},  {"sv", 5},   {"fi", 6},    {"da", 7},     {"is", 8},    {"pt_PT", 9},
    {"pt_BR", 41}, {"pt", 9},   {"es_ES", 10}, {"es", 10},  {"ca", 11},   {"it_IT", 12}, {"it", 12},   {"mt", 13},
    {"el", 14},    {"pl", 15},  {"cs", 16},    {"sk", 17},  {"hu", 18},   {"sl", 19},    {"hr", 20},   {"ro", 21},
    {"sq", 22},    {"tr", 23},  {"et", 24},    {"lv", 25},  {"lt", 26},   {"eo", 27},    {"sr", 28},   {"mk", 29},
    {"bg", 31},    {"be", 32},  {"uk", 33},    {"ru", 34},  {"af", 35},   {"ay", 36},    {"eu", 37},   {"br", 40},
    {"ch", 43},    {"ce", 44},  {"tn", 45},    {"co", 46},  {"fo", 49},   {"fj", 50},    {"fy", 51},   {"fur", 52},
    {"ga", 53},    {"gd", 54},  {"lg", 55},    {"gug", 56}, {"gn", 56},   {"haw", 58},   {"io", 59},   {"id", 60},
    {"ia", 61},    {"ki", 65},  {"kg", 66},    {"kmr", 68}, {"ku", 68},   {"se", 69},    {"la", 70},   {"lu", 71},
    {"lb", 72},    {"mg", 73},  {"ms", 74},    {"mi", 76},  {"ny", 82},   {"oc", 87},    {"qu", 88},   {"rm", 89},
    {"rw", 91},    {"rn", 92},  {"sm", 93},    {"sc", 94},  {"sn", 95},   {"so", 97},    {"st", 98},   {"su", 99},
    {"sw", 100},   {"ss", 101}, {"tl", 102},   {"ty", 103}, {"to", 105},  {"cy", 108},   {"hsb", 109}, {"dsb", 109},
    {"wo", 110},   {"xh", 111}, {"zu", 113},
};

bool begins_with_locale(const std::string &name, const char *locale)
{
    size_t length = std::strlen(locale);
    return name.compare(0, length, locale) == 0 && !std::isalnum(uint8_t(name.c_str()[length]));
}

// Place of the first locale that fits.
size_t locale_of(const std::string &name)
{
    auto fits = [&](const auto &row) { return begins_with_locale(name, row.locale); };
    return size_t(std::find_if(std::begin(LOCALES), std::end(LOCALES), fits) - std::begin(LOCALES));
}

bool is_additional(const std::string &name)
{
    size_t part = name.find_first_of("_-");
    return part != name.npos && std::islower(uint8_t(name.c_str()[part + 1]));
}

// The library's own iterator ends the program when memory for a name is missing.
std::vector<fs::path> files_in(const fs::path &folder)
{
    std::vector<fs::path> files;
    const std::unique_ptr<DIR, int (*)(DIR *)> entries(opendir(folder.c_str()), closedir);
    while (const dirent *entry = entries ? readdir(entries.get()) : nullptr)
        files.push_back(folder / entry->d_name);
    return files;
}

// Its own affixes, else those of another dictionary of the language in the same folder or the system's.
std::string affixes_for(const fs::path &words)
{
    fs::path own = fs::path(words).replace_extension(".aff");
    std::string language = words.stem().string().substr(0, words.stem().string().find_first_of("_-"));
    std::string found;
    if (fs::exists(own))
        return own.string();
    for (const fs::path &folder : {words.parent_path(), fs::path(SYSTEM_FOLDER)}) {
        for (const fs::path &file : files_in(folder)) {
            bool fits = file.extension() == ".aff" && begins_with_locale(file.stem().string(), language.c_str());
            if (fits && (found.empty() || file.string() < found))
                found = file.string();
        }
        if (!found.empty())
            break;
    }
    return found;
}

void add_folder(const fs::path &folder, std::vector<DictionaryFiles> &list, std::vector<fs::path> &seen)
{
    std::error_code none;
    for (const fs::path &file : files_in(folder)) {
        if (file.extension() != ".dic" || locale_of(file.stem().string()) == std::size(LOCALES))
            continue;
        fs::path target = fs::canonical(file, none); // countries that share a dictionary are links
        bool isOwn = target.filename() == file.filename();
        if (none || !isOwn || std::find(seen.begin(), seen.end(), target) != seen.end())
            continue;
        seen.push_back(target);
        list.push_back(dictionary_at(file.string()));
        if (list.back().affixes.empty())
            list.pop_back();
    }
}

} // namespace

DictionaryFiles dictionary_at(const std::string &path)
{
    fs::path words = fs::path(path).replace_extension(".dic");
    std::string name = words.stem().string();
    DictionaryFiles files = {words.string(), affixes_for(words), {}};
    size_t locale = locale_of(name);
    files.record.language = locale < std::size(LOCALES) ? LOCALES[locale].language : UNKNOWN_LANGUAGE;
    files.record.additional = is_additional(name);
    ("Hunspell " + name).copy(files.record.text, 63);
    return files;
}

std::vector<DictionaryFiles> installed_dictionaries()
{
    std::vector<DictionaryFiles> found;
    std::vector<fs::path> seen;
    char home[4096];
    add_folder(SYSTEM_FOLDER, found, seen);
    if (!ZovGetHomePath(home, sizeof home))
        add_folder(home, found, seen);
    auto order = [](const DictionaryFiles &files) {
        std::string name = fs::path(files.words).stem().string();
        return std::tuple(files.record.additional, locale_of(name), name);
    };
    std::sort(found.begin(), found.end(), [&](const auto &a, const auto &b) { return order(a) < order(b); });
    return found;
}
