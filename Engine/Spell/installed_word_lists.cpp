/*
 * Loads each module in the home folder whose name fits the pattern, walks its language records
 * until an entry returns nonzero, and unloads it again. The records are copied out together with
 * the module's path, so the result does not depend on a module staying loaded.
 */
#include "Spell/installed_word_lists.h"

#include "Ground/entry_table.h"
#include "Platform/files.h"
#include "Platform/library.h"

namespace spell {
namespace {

constexpr char MODULE_PATTERN[] = "QVSp*.so", FILE_MODULE[] = "QVSpHunspell.so";

void add_lists(const std::string &path, std::vector<WordList> &lists)
{
    std::string why;
    void *module = platform::open_library(path.c_str(), why);
    if (!module) {
        ZovTrace(TRACE_LINE, "Spell module %s: %s\n", path.c_str(), why.c_str());
        return;
    }
    SP_LANG_FN *first, *next;
    if (bind_entries(module, {{"SP_GetFirstLang", &first}, {"SP_GetNextLang", &next}}) == ZOV_OK) {
        SPLANGREC record = {};
        for (uint32_t end = first(&record); !end; end = next(&record)) {
            // Forces an end on the text, which later code reads as a C string.
            record.text[sizeof record.text - 1] = 0;
            lists.push_back({path, record});
        }
    }
    platform::close_library(module);
}

} // namespace

std::vector<WordList> find_word_lists()
{
    std::vector<WordList> lists;
    for (const std::string &file : platform::find_files(platform::home_folder() + MODULE_PATTERN))
        add_lists(platform::home_folder() + file, lists);
    return lists;
}

std::string file_module() { return platform::home_folder() + FILE_MODULE; }

} // namespace spell
