// Spelling as recognition uses it: the dictionaries of a page behind one check handle.
#include <cstring>
#include <new>

#include "CHR/context.h"
#include "Ground/early_work.h"
#include "OCRMGR/engines/engines.h"
#include "Platform/forks.h"
#include "Platform/locks.h"
#include "Spell/user_dictionary.h"
#include "chr.h"
#include "spell.h"

namespace {

constexpr size_t LONGEST_NAME = 511;
constexpr uint32_t FILTERS = 64;

// The switches in a zone's reserved byte.
enum { ZONE_CHECK = 1, ZONE_CORRECT = 2, ZONE_SWITCHES = 7 };

void copy_out(const std::string &text, char *buffer, uint32_t size)
{
    if (!buffer || !size)
        return;
    size_t length = std::min<size_t>(text.size(), size - 1);
    std::memcpy(buffer, text.data(), length);
    buffer[length] = 0;
}

std::string cut(const char *text) { return text ? std::string(text).substr(0, LONGEST_NAME) : std::string(); }

} // namespace

OSpell::OSpell() : OModule({nullptr, MODULE_SPELL, RM_NONE, {FM_NONE}, true})
{
    static OSpell *only;
    only = this;
    platform::in_every_child([] { only->forget_parents_thread(); });
}

// One that was changing the dictionaries does not go on in a forked child; the next page there attaches them again.
void OSpell::forget_parents_thread()
{
    if (dictionaryMutex_.is_orphaned())
        attachLanguages_ = userChanged_ = extensionChanged_ = true;
}

ZOVERR OSpell::start_up()
{
    if (loaded_)
        return ZOV_OK;
    ZOVERR code = Load();
    int32_t version = -1;
    if (code == ZOV_OK && (code = SpellInit()) == ZOV_OK) {
        version = SpellGetVer();
        SpellSetCallback(OcrProgress);
        SpellSetCloseMode(0);
    } else {
        Unload();
    }
    SetVersion(version);
    return SetError(code);
}

ZOVERR OSpell::shut_down()
{
    FreeCheckHandle();
    SpellQuit();
    Unload();
    return ZOV_OK;
}

void OSpell::drop_dictionaries(HCHK check)
{
    for (HDICT *dictionary : {&user_, &extension_})
        if (*dictionary) {
            ChkRemoveDict(check, *dictionary);
            ChkReleaseDict(*dictionary);
            *dictionary = nullptr;
        }
}

ZOVERR OSpell::FreeCheckHandle()
{
    std::lock_guard lock(dictionaryMutex_);
    if (HCHK check = manager().check.exchange(nullptr)) {
        drop_dictionaries(check);
        ChkFreeCheckHandle(check);
    }
    userFile_.clear();
    userSection_.clear();
    extensionFile_.clear();
    attachLanguages_ = userChanged_ = extensionChanged_ = true;
    return ZOV_OK;
}

// Zones with the same filter share a character set; the sets are told apart by one bit each. Zones beyond the last
// bit may hold any character.
void OSpell::assign_character_sets(CImage &image)
{
    bool used[FILTERS] = {};
    for (int32_t i = 0; i < image.ZoneCount(); ++i) {
        CZone &zone = image.Zone(i);
        zone.charsetMask = 0;
        zone.language1 = zone.language2 = -1;
        if (zone.filter > 0 && uint32_t(zone.filter) < FILTERS)
            used[zone.filter] = true;
    }
    uint32_t bit = 1;
    for (uint32_t filter = 1; filter < FILTERS; ++filter) {
        if (!used[filter])
            continue;
        if (bit)
            chr::keep_zone_set_of(filter, bit);
        for (int32_t i = 0; i < image.ZoneCount(); ++i)
            if (image.Zone(i).filter == int32_t(filter))
                image.Zone(i).charsetMask = bit ? bit : ~uint32_t{0};
        bit <<= 1;
    }
}

ZOVERR OSpell::attach_languages(HCHK *check)
{
    LANG_ENA languages{};
    if (ZOVERR code = OcrGetLanguages(languages))
        return code;
    if (ZOVERR code = ChkAttachDicts(nullptr, 0, check))
        return code;
    int32_t wanted = recognitionSettings.spellLanguage;
    for (int32_t language = 0; language < ZOV_LANGUAGES; ++language) {
        if (wanted == EVERY_LANGUAGE ? !languages[language] : language != wanted)
            continue;
        if (ZOVERR code = ChkAddLangDicts(*check, language)) {
            ChkFreeCheckHandle(*check);
            return code;
        }
    }
    return ZOV_OK;
}

// The dictionary in the handle gives way to the one of the file, if any. A file that cannot be read is left out.
void OSpell::exchange(HDICT &dictionary, const std::string &file, bool user, HCHK check)
{
    if (dictionary) {
        if (HCHK current = manager().check)
            ChkRemoveDict(current, dictionary);
        ChkReleaseDict(dictionary);
        dictionary = nullptr;
    }
    if (file.empty())
        return;
    ZOVERR code =
        user ? ChkLoadUserDict(file.c_str(), &dictionary, nullptr) : ChkLoadLangExtDict(file.c_str(), &dictionary);
    if (code == ZOV_OK)
        ChkAddDict(check, dictionary);
}

ZOVERR OSpell::PrepareZones(CImage *image)
{
    ManagerState &state = manager();
    if (!loaded_) {
        ZovTrace(TRACE_LINE, "No Spell module!!!\n");
        return ZOV_NOT_LOADED;
    }
    bool spell = recognitionSettings.spell, correct = spell && state.correction;
    if (image) {
        for (int32_t i = 0; i < image->ZoneCount(); ++i) {
            char &switches = image->Zone(i).reserved;
            switches = static_cast<char>((switches & ~ZONE_SWITCHES) | (spell ? ZONE_CHECK : 0) |
                                         (correct ? ZONE_CORRECT : 0));
        }
        assign_character_sets(*image);
    }
    OcrSetLC(state.lc2 == 0 ? spell : state.lc2 == 1);
    if (state.la2 != 0)
        OcrSetLA(state.la2 == 1);
    else if (core_module().loaded())
        OcrSetLA(correct && core_module().entries.CoreIsEnabled(2));
    return ZOV_OK;
}

ZOVERR OSpell::UpdateCheckHandle(HCHK given)
{
    ManagerState &state = manager();
    if (!recognitionSettings.spell)
        return ZOV_OK;
    std::lock_guard lock(dictionaryMutex_);
    if (given) {
        HCHK former = state.check.exchange(given);
        if (former && former != given) {
            drop_dictionaries(former);
            ChkFreeCheckHandle(former);
        }
        attachLanguages_ = false;
        return ZOV_OK;
    }
    HCHK made = nullptr;
    if (attachLanguages_.exchange(false)) // a change that comes meanwhile counts for the next call
        if (ZOVERR code = attach_languages(&made)) {
            attachLanguages_ = true;
            return code;
        }
    HCHK target = made ? made : state.check.load();
    if (!target)
        return ZOV_OK;
    // A new handle gets the dictionaries that are loaded. The file may have been written since, also for the first time.
    if (userChanged_ || !user_)
        exchange(user_, userFile_, true, target);
    else
        spell::refresh_user_dictionary(user_);
    if (extensionChanged_ || (made && !extension_))
        exchange(extension_, extensionFile_, false, target);
    for (HDICT dictionary : {user_, extension_})
        if (made && dictionary)
            ChkAddDict(made, dictionary);
    userChanged_ = extensionChanged_ = false;
    if (made)
        if (HCHK former = state.check.exchange(made))
            ChkFreeCheckHandle(former);
    return ZOV_OK;
}

WorkBeside OSpell::update_beside()
{
    return WorkBeside([this] {
        const EarlyWork::Here here(std::make_shared<EarlyWork>()); // the last error is what the page's own work says
        UpdateCheckHandle(nullptr);
    });
}

// Who has the zones of a page found will have it read. Those of a small page are found sooner than its dictionaries are loaded; it
// is read meanwhile.
WorkBeside OSpell::load_ahead(const CImage &page)
{
    constexpr int64_t SMALL = 3 << 20; // bytes
    const bool areWanted = int64_t(page.BytesPerLine()) * page.Height() >= SMALL && !manager().check &&
                           is_loaded(MODULE_SPELL) && manager().engineMode != MODE_ASIAN;
    return areWanted ? update_beside() : WorkBeside();
}

ZOVERR OSpell::SetupCheckHandle(CImage *image, HCHK given)
{
    if (manager().engineMode == MODE_ASIAN)
        return ZOV_OK;
    ZOVERR code = PrepareZones(image);
    return code != ZOV_OK ? code : UpdateCheckHandle(given);
}

void OSpell::SetLanguage(int32_t language)
{
    if (recognitionSettings.spellLanguage.exchange(language) != language)
        languages_changed();
}

ZOVERR OSpell::SetUserDictionary(const char *file, const char *section)
{
    const std::string newFile = cut(file), newSection = cut(section);
    std::lock_guard lock(dictionaryMutex_);
    if (newFile.empty()) {
        userChanged_ |= !userFile_.empty();
        userFile_.clear();
        userSection_.clear();
        return ZOV_OK;
    }
    userChanged_ |= newFile != userFile_ || newSection != userSection_;
    userFile_ = newFile;
    userSection_ = newSection;
    return SpellSetUD(file, section);
}

ZOVERR OSpell::GetUserDictionary(char *file, uint32_t fileSize, char *section, uint32_t sectionSize) const
{
    std::lock_guard lock(dictionaryMutex_);
    copy_out(userFile_, file, fileSize);
    copy_out(userSection_, section, sectionSize);
    return ZOV_OK;
}

ZOVERR OSpell::SetVerticalDictionary(const char *file)
{
    const std::string name = cut(file);
    std::lock_guard lock(dictionaryMutex_);
    extensionChanged_ |= name.empty() || name != extensionFile_;
    extensionFile_ = name;
    return ZOV_OK;
}

ZOVERR OSpell::GetVerticalDictionary(char *file, uint32_t size) const
{
    std::lock_guard lock(dictionaryMutex_);
    copy_out(extensionFile_, file, size);
    return ZOV_OK;
}
