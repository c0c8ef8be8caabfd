// Which engine reads a zone.
#include <algorithm>
#include <atomic>

#include "IMG/registry.h"
#include "OCRMGR/engines/engines.h"
#include "chr.h"
#include "img.h"

namespace {

constexpr int32_t FILLING_METHODS = 16;
constexpr int32_t NUMBERS = CHR_DIGIT | CHR_PLUS, LETTERS = CHR_UPPER | CHR_LOWER;

// Record of each recognition module.
constexpr int32_t RECORDS[] = {-1,
                               MODULE_PAGE_ENGINE,
                               MODULE_CORE,
                               MODULE_DOT,
                               MODULE_BARCODE,
                               MODULE_OMR,
                               MODULE_HANDPRINT,
                               MODULE_HANDPRINT2,
                               MODULE_BRAILLE,
                               MODULE_MATRIX,
                               MODULE_BARCODE2D,
                               MODULE_VOTE2,
                               MODULE_THIRD_ENGINE,
                               MODULE_VOTE3,
                               MODULE_ASIAN,
                               -1};

// Engines for each filling method, the best first; 0 ends a row.
constexpr int32_t PREFERRED[FILLING_METHODS][6] = {
    {},
    {RM_PLUS3W, RM_PLUS2W, RM_KEL, RM_GLK, RM_MTX},
    {RM_DOT, RM_MTX},
    {RM_BAR},
    {RM_OMR},
    {RM_HNR, RM_RER},
    {RM_BRA},
    {RM_MTX, RM_KEL},
    {RM_MAT, RM_KEL, RM_MTX},
    {RM_MAT, RM_KEL, RM_MTX},
    {RM_MAT},
    {RM_SEA},
    {RM_MAT},
    {RM_MAT},
    {RM_ASN},
    {},
};

// Languages that the votes know.
constexpr int32_t VOTE_LANGUAGES[] = {LANG_ENGLISH,    LANG_GERMAN,  LANG_FRENCH,  LANG_DUTCH,
                                      LANG_NORWEGIAN,  LANG_SWEDISH, LANG_FINNISH, LANG_DANISH,
                                      LANG_PORTUGUESE, LANG_SPANISH, LANG_ITALIAN, LANG_BRAZILIAN};

int32_t first_loaded(std::initializer_list<int32_t> modules)
{
    for (int32_t module : modules)
        if (OcrRmAvailable(module))
            return module;
    return RM_NONE;
}

int32_t preferred(int32_t method)
{
    if (method >= 0 && method < FILLING_METHODS)
        for (int32_t module : PREFERRED[method])
            if (module && OcrRmAvailable(module))
                return module;
    return RM_NONE;
}

bool votes_know_languages()
{
    LANG_ENA languages{};
    ChrGetLanguages(languages);
    for (int32_t language : VOTE_LANGUAGES)
        languages[language] = 0;
    uint16_t plus[2] = {};
    ChrGetLanguagesplus(sizeof plus, plus);
    return plus[0] == 0 && std::all_of(std::begin(languages), std::end(languages), [](uint32_t on) { return !on; });
}

bool votes_know_filter(int32_t filter)
{
    if (filter == NUMBERS) {
        uint16_t plus[2] = {};
        ChrGetEnabledplus(sizeof plus, plus);
        return plus[0] == 0;
    }
    return filter == CHR_ALL || filter == CHR_DIGIT || filter == LETTERS;
}

bool votes_know_zones(const CImage &image)
{
    for (int32_t i = 0; i < image.ZoneCount(); ++i) {
        const CZone &zone = image.Zone(i);
        if (zone.fm < FM_NONE && (zone.fm != FM_OMNIFONT || !votes_know_filter(zone.filter)))
            return false;
    }
    return true;
}

int32_t default_filter()
{
    uint32_t filter = CHR_ALL;
    ChrGetEnachrs(&filter);
    return static_cast<int32_t>(filter);
}

// Places of the two walks that a host may make.
std::atomic<int32_t> methodWalked{0}, engineReached{0}, moduleWalked{0}, methodReached{0};

int32_t method_at(int32_t module, int32_t place)
{
    OModule *object = module_object(module);
    if (!object || place >= static_cast<int32_t>(object->identity().fillingMethods.size()))
        return FM_NO_OCR;
    return object->identity().fillingMethods[size_t(place)];
}

} // namespace

int32_t OcrRmAvailable(int32_t module)
{
    if (module > RM_NONE)
        return 1;
    return module > RM_AUTO && module < RM_NONE && is_loaded(RECORDS[module]);
}

int32_t OcrVoteChoice(HIMG handle)
{
    const ImageTurn turn(handle, PageUse::READS);
    const CImage *image = turn.image();
    bool core = OcrRmAvailable(RM_KEL), page = OcrRmAvailable(RM_MTX), third = OcrRmAvailable(RM_GLK);
    if (!votes_know_languages() || !votes_know_filter(default_filter()) || (image && !votes_know_zones(*image)))
        page = third = false;
    if (core && !manager().votesByItself)
        return RM_KEL;
    if (core && page && third && OcrRmAvailable(RM_PLUS3W))
        return RM_PLUS3W;
    if (core && page && OcrRmAvailable(RM_PLUS2W))
        return RM_PLUS2W;
    return core ? RM_KEL : third ? RM_GLK : page ? RM_MTX : RM_NONE;
}

int32_t OcrCanVote(HIMG image)
{
    return recognitionSettings.defaultMethod == FM_OMNIFONT && default_filter() != NUMBERS &&
           OcrVoteChoice(image) == RM_MTX;
}

int32_t OcrGetZoneEngine(HIMG handle, int32_t index)
{
    uint32_t mode = manager().engineMode;
    if (mode == MODE_ASIAN)
        return RM_ASN;
    int32_t method = FM_OMNIFONT, filter = CHR_ALL;
    if (handle) {
        const ImageTurn turn(handle, PageUse::READS);
        const CImage *image = turn.image();
        if (!image || index < 0 || index >= image->ZoneCount())
            return RM_NONE;
        const CZone &zone = image->Zone(index);
        if (zone.rm != RM_AUTO)
            return zone.rm;
        if (zone.fm >= FM_NO_OCR)
            return RM_NONE;
        method = zone.fm;
        filter = zone.filter;
    }
    switch (method) {
    case FM_OMNIFONT:
        return mode == MODE_CHOOSE         ? OcrVoteChoice(handle)
               : mode == MODE_CORE         ? RM_KEL
               : mode == MODE_PAGE_ENGINE  ? RM_MTX
               : mode == MODE_THIRD_ENGINE ? RM_GLK
                                           : RM_NONE;
    case FM_DOT9: return mode == MODE_CHOOSE ? first_loaded({RM_DOT, RM_MTX}) : mode == MODE_CORE ? RM_DOT : RM_MTX;
    case FM_ICR:
        return filter == CHR_DIGIT || filter == NUMBERS ? first_loaded({RM_HNR, RM_RER})
                                                        : first_loaded({RM_RER, RM_HNR});
    case FM_DOT24: return mode == MODE_CHOOSE ? OcrVoteChoice(handle) : mode == MODE_CORE ? RM_KEL : RM_MTX;
    default: return preferred(method);
    }
}

int32_t OcrZonesMissEngine(HIMG handle)
{
    const ImageTurn turn(handle, PageUse::READS);
    const CImage *image = turn.image();
    for (int32_t i = 0; image && i < image->ZoneCount(); ++i) {
        const CZone &zone = image->Zone(i);
        if (zone.fm != FM_NONE && !OcrRmAvailable(zone.rm))
            return 1;
    }
    return 0;
}

// ---- walks: the engines of a filling method, the filling methods of an engine ----

int32_t OcrGetFirstEngine(int32_t method)
{
    methodWalked = method >= 0 && method < FILLING_METHODS ? method : 0;
    engineReached = 0;
    return PREFERRED[methodWalked][0];
}

int32_t OcrGetNextEngine(void)
{
    const auto &row = PREFERRED[methodWalked];
    int32_t next = engineReached + 1;
    if (next >= static_cast<int32_t>(std::size(row)) || row[next] == 0)
        return RM_NONE;
    engineReached = next;
    return row[next];
}

int32_t OcrGetFirstFM(int32_t module)
{
    moduleWalked = module;
    methodReached = 0;
    return method_at(module, 0);
}

int32_t OcrGetNextFM(void)
{
    int32_t method = method_at(moduleWalked, methodReached + 1);
    if (method != FM_NO_OCR)
        ++methodReached;
    return method;
}
