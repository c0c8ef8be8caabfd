// Start and stop of the spell module, its settings, and the list of languages that it can check.
#include <mutex>
#include <string>

#include "Ground/entry_table.h"
#include "Ground/recognition_settings.h"
#include "Ground/text.h"
#include "Platform/library.h"
#include "Platform/locks.h"
#include "Spell/confusions.h"
#include "Spell/context.h"
#include "Spell/installed_word_lists.h"
#include "Spell/registry.h"
#include "Spell/settings.h"
#include "chr.h"
#include "imgapi.h"
#include "spell.h"
#include "zovcore.h"
#include "zovfile.h"

using namespace spell;

namespace {

// SpellInit() assigns a fresh object, so these defaults apply again at each start.
struct Settings {
    // -1 stands for no particular language; SpellSetLang() takes it without looking for a list.
    int32_t language = -1;
    uint32_t enabled = 0;
    uint32_t suspectLevel = 3;
    uint32_t closeMode = 0;
    uint16_t handle = 0; // of the context opened last
    LPCALLBACKFN callback = nullptr;
    CorrectionCounts corrections;
    std::string userDictionary, userSection, privateDictionary;
};

// The mutex guards both the settings and the lists, and the helpers below lock it for each access.
struct Module {
    platform::Mutex mutex;
    Settings settings;
    std::vector<WordList> lists;
};

Module &module()
{
    // Allocated once and never destroyed, so calls made while other statics are being destroyed at
    // exit still find it.
    static Module &the = *new Module;
    return the;
}

template <class Value>
ZOVERR set(Value Settings::*setting, Value value)
{
    std::lock_guard lock(module().mutex);
    module().settings.*setting = std::move(value);
    return ZOV_OK;
}

// Returns a copy made under the lock, so no reference to a setting escapes it.
template <class Value>
Value get(Value Settings::*setting)
{
    std::lock_guard lock(module().mutex);
    return module().settings.*setting;
}

// Copies the lists, so that callers can walk them and load modules without holding the lock.
std::vector<WordList> word_lists()
{
    std::lock_guard lock(module().mutex);
    return module().lists;
}

// The first two lines tell whether a file holds internal codes.
bool is_private_dictionary(const char *file)
{
    // Reads at most 120 codes and stops at the second line end, so later content is not judged.
    // LINE_END is the byte pair 0D 0A read as one little-endian code.
    constexpr int LINES = 2;
    constexpr uint16_t LINE_END = 0x0A0D;
    uint16_t codes[120];
    uint32_t handle, done = 0;
    if (ZovOpen(file, ZOV_READ, &handle))
        return false;
    ZOVERR result = ZovRead(handle, codes, sizeof codes, &done);
    ZovClose(handle);
    int lines = 0;
    // An odd last byte is ignored: 7 bytes read give 3 codes. A file with fewer than two lines
    // passes if all its codes are available.
    for (uint32_t i = 0; i < done / sizeof *codes && lines < LINES; ++i) {
        if (codes[i] == LINE_END)
            ++lines;
        else if (!ChrIsAvailable(codes[i]))
            return false;
    }
    return !result;
}

// Where the calling thread's lists stand.
thread_local size_t nextLanguage;
// Filled by SpellGetFirstFileName() and used up by SpellGetNextFileName(). Being per thread, one
// thread's walk does not disturb another's.
thread_local std::vector<std::string> files;
thread_local size_t nextFile;

// The files that a module names for a language.
std::vector<std::string> files_of(const WordList &list)
{
    std::vector<std::string> names;
    std::string why;
    void *library = platform::open_library(list.module.c_str(), why);
    if (!library)
        return names;
    SP_FIRSTFILE_FN *first;
    SP_NEXTFILE_FN *next;
    char name[512];
    // The two pointers are set only when binding succeeds. Each name is copied into a string, as
    // the next call overwrites the buffer.
    if (bind_entries(library, {{"SP_GetFirstFileName", &first}, {"SP_GetNextFileName", &next}}) == ZOV_OK)
        for (uint32_t end = first(list.record.language, name, sizeof name); !end; end = next(name, sizeof name))
            names.push_back(name);
    platform::close_library(library);
    return names;
}

} // namespace

std::string spell::user_dictionary_setting() { return get(&Settings::userDictionary); }
std::string spell::user_section_setting() { return get(&Settings::userSection); }
void spell::set_current_context(uint16_t handle) { set(&Settings::handle, handle); }
LPCALLBACKFN spell::progress_callback() { return get(&Settings::callback); }
void spell::set_correction_counts(const CorrectionCounts &counts) { set(&Settings::corrections, counts); }
CorrectionCounts spell::correction_counts() { return get(&Settings::corrections); }

int32_t SpellGetVer() { return 1200; }

ZOVERR SpellInit()
{
    return guarded([]() -> ZOVERR {
        // Finding the lists and starting the registry happen before the mutex is taken, so it is
        // held only for the final exchange.
        std::vector<WordList> lists = find_word_lists();
        start_registry(lists);
        load_confusions(platform::home_folder() + "tev.szo");
        std::lock_guard lock(module().mutex);
        module().settings = {};
        module().lists = std::move(lists);
        return ZOV_OK;
    });
}

ZOVERR SpellQuit()
{
    // Contexts are closed while the registry is still running. The settings stay readable
    // afterwards and are reset by the next SpellInit().
    close_contexts();
    stop_registry();
    drop_confusions();
    std::lock_guard lock(module().mutex);
    module().lists.clear();
    return ZOV_OK;
}

ZOVERR SpellSetCallback(LPCALLBACKFN callback) { return set(&Settings::callback, callback); }

ZOVERR SpellSetLang(int32_t language)
{
    bool served = language == -1;
    for (const WordList &list : word_lists())
        served = served || list.record.language == uint32_t(language);
    // A language that no list serves is an error and leaves the earlier setting in place.
    return served ? set(&Settings::language, language) : ZovSetError(ZOV_SPELL_NOT_FOUND, language, nullptr);
}

ZOVERR SpellGetLang(int32_t *language)
{
    *language = get(&Settings::language);
    return ZOV_OK;
}

ZOVERR SpellEnable(uint32_t enable) { return set(&Settings::enabled, enable); }

ZOVERR SpellIsEnabled(uint32_t *enabled)
{
    *enabled = get(&Settings::enabled);
    return ZOV_OK;
}

ZOVERR SpellSetSusLevel(uint32_t level) { return set(&Settings::suspectLevel, level); }

ZOVERR SpellGetSusLevel(uint32_t *level)
{
    *level = get(&Settings::suspectLevel);
    return ZOV_OK;
}

ZOVERR SpellSetCloseMode(uint32_t mode) { return set(&Settings::closeMode, mode); }

ZOVERR SpellGetCloseMode(uint32_t *mode)
{
    *mode = get(&Settings::closeMode);
    return ZOV_OK;
}

ZOVERR SpellSetUD(const char *file, const char *section)
{
    constexpr size_t SECTION_LENGTH = 16;
    set(&Settings::userDictionary, std::string(file ? file : ""));
    // Null counts as empty, and a longer section is cut: of 20 characters the first 16 are kept.
    return set(&Settings::userSection, std::string(section ? section : "").substr(0, SECTION_LENGTH));
}

ZOVERR SpellGetUD(char *file, uint32_t fileSize, char *section, uint32_t sectionSize)
{
    copy_text(file, fileSize, get(&Settings::userDictionary).c_str());
    copy_text(section, sectionSize, get(&Settings::userSection).c_str());
    return ZOV_OK;
}

ZOVERR SpellSetPDName(const char *file)
{
    std::string name = file ? file : "";
    // A null or empty name clears the setting without a test. A file that fails the test leaves
    // the earlier name in place.
    if (!name.empty() && !is_private_dictionary(file))
        return ZovSetError(ZOV_SPELL_CHARACTER, 0, file);
    return set(&Settings::privateDictionary, name);
}

ZOVERR SpellGetPDName(char *file, uint32_t size)
{
    copy_text(file, size, get(&Settings::privateDictionary).c_str());
    return ZOV_OK;
}

ZOVERR SpellGetHandle(uint16_t *handle)
{
    *handle = get(&Settings::handle);
    return ZOV_OK;
}

ZOVERR SpellSetCorrections(uint32_t) { return ZOV_OK; }
ZOVERR SpellGetCorrections(uint32_t *) { return ZOV_OK; }
ZOVERR SpellGetLastRegexpErr(uint32_t *, uint32_t *) { return ZOV_OK; }

ZOVERR SpellGetFirstLang(uint32_t *language)
{
    nextLanguage = 0;
    return SpellGetNextLang(language);
}

ZOVERR SpellGetNextLang(uint32_t *language)
{
    // Takes a new copy at each call and tests the position against its size, so the lists may
    // change between calls. A language that two lists serve comes up twice.
    std::vector<WordList> lists = word_lists();
    if (nextLanguage >= lists.size())
        return ZOV_SPELL_NO_MORE;
    *language = lists[nextLanguage++].record.language;
    return ZOV_OK;
}

// The module's own file first, then the files behind its word lists.
ZOVERR SpellGetFirstFileName(uint32_t language, char *name, uint32_t size)
{
    // Emptied first, so the caller gets an empty name when no list has the language.
    copy_text(name, size, "");
    files.clear();
    nextFile = 0;
    // Only the first list of the language counts; later ones are not looked at.
    for (const WordList &list : word_lists())
        if (list.record.language == language) {
            files = files_of(list);
            // Keeps what follows the last slash. Without a slash rfind() gives npos, and npos + 1
            // is 0, so the whole name is copied.
            copy_text(name, size, list.module.substr(list.module.rfind('/') + 1).c_str());
            return ZOV_OK;
        }
    return ZOV_SPELL_NOT_FOUND;
}

ZOVERR SpellGetNextFileName(char *name, uint32_t size)
{
    copy_text(name, size, "");
    // No files at all, as before a first call, is told apart from a list that has been walked to
    // its end.
    if (files.empty())
        return ZOV_SPELL_NOT_FOUND;
    if (nextFile >= files.size())
        return ZOV_SPELL_NO_MORE;
    copy_text(name, size, files[nextFile++].c_str());
    return ZOV_OK;
}

ZOVERR SpellGetRejectWordNum(HIMG image, uint32_t *words)
{
    *words = 0;
    if (!recognitionSettings.languageAnalysis && !get(&Settings::enabled))
        return ZOV_OK;
    LETTER *letters = nullptr;
    int32_t count = 0;
    ZOVERR result = ImgGetText(image, &letters, &count);
    // Only the last letter of a word is tested, so a marked word of five letters adds 1, not 5.
    for (int32_t i = 0; !result && letters && i < count; ++i)
        *words += letters[i].ends & LETTER_END_WORD && letters[i].doubt & LETTER_DOUBT_WORD;
    return result;
}
