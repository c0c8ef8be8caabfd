// A page from its image to its letters, and on to the result file.
//
// The zones are completed (filling method, filter, engine, callbacks, character sets) only for as long as the engines
// run; the host gets them back as it gave them, with what the engines found out.
#include <algorithm>
#include <cstring>
#include <future>

#include "Ground/guard.h"
#include "Ground/page_statistics.h"
#include "Ground/run_beside.h"
#include "IMG/page_memory.h"
#include "IMG/registry.h"
#include "IMG/resolution.h"
#include "ImgProc/turning/level_copy.h"
#include "OCRMGR/engines/engines.h"
#include "OCRMGR/engines/vote_routes.h"
#include "OCRMGR/reading/early_reading.h"
#include "OCRMGR/reading/page_job.h"
#include "OCRMGR/reading/result_file.h"
#include "OCRMGR/reading/table_pass.h"
#include "OCRMGR/zones/zones.h"
#include "Vote/voting.h"
#include "chr.h"
#include "decomp.h"
#include "imf.h"
#include "imgapi.h"
#include "imgproc.h"
#include "spell.h"

namespace {

constexpr uint16_t SOFT_HYPHEN = 173, HYPHEN = '-'; // of engines that answer Latin-1
constexpr int32_t FIRST_PLUG_IN = 1000;

bool keeps_letters(ZOVERR code) { return code == ZOV_OK || code == ZOV_ABORTED || code == ZOV_OCR_STOPPED; }

bool wants_result_file(const char *name) { return !name || std::strcmp(name, ".") != 0; }

// Puts the zones back when it goes.
class ZoneKeeper {
public:
    explicit ZoneKeeper(CImage &image) : image_(image)
    {
        for (int32_t i = 0; i < image.ZoneCount(); ++i)
            zones_.push_back(image.Zone(i));
    }
    ~ZoneKeeper()
    {
        for (int32_t i = 0; i < image_.ZoneCount() && size_t(i) < zones_.size(); ++i) {
            CZone &now = image_.Zone(i), &before = zones_[size_t(i)];
            copy_findings(now, before);
            now = std::move(before);
        }
    }
    ZoneKeeper(const ZoneKeeper &) = delete;
    ZoneKeeper &operator=(const ZoneKeeper &) = delete;

private:
    CImage &image_;
    std::vector<CZone> zones_;
};

// The checks of a page's words change the spell module's language.
class SpellLanguageKeeper {
public:
    SpellLanguageKeeper()
    {
        if (is_loaded(MODULE_SPELL))
            SpellGetLang(&language_);
    }
    ~SpellLanguageKeeper()
    {
        if (is_loaded(MODULE_SPELL))
            SpellSetLang(language_);
    }
    SpellLanguageKeeper(const SpellLanguageKeeper &) = delete;
    SpellLanguageKeeper &operator=(const SpellLanguageKeeper &) = delete;

private:
    int32_t language_ = EVERY_LANGUAGE;
};

// Of a zone that leaves it open. One that names an engine only holds what that engine reads.
int32_t filling_method_for(int32_t module)
{
    const int32_t usual = recognitionSettings.defaultMethod ? recognitionSettings.defaultMethod.load() : FM_OMNIFONT;
    const OModule *const engine = engine_of(module);
    if (!engine || usual >= FM_NONE)
        return usual;
    const std::vector<int32_t> &known = engine->identity().fillingMethods;
    return std::find(known.begin(), known.end(), usual) != known.end() ? usual : known.front();
}

void choose_engines(CImage &image)
{
    for (int32_t i = 0; i < image.ZoneCount(); ++i) {
        CZone &zone = image.Zone(i);
        if ((zone.rm == RM_PLUS2W || zone.rm == RM_PLUS3W) && zone.fm != FM_OMNIFONT && zone.fm < FM_NONE)
            zone.rm = RM_AUTO; // the votes know common print only, and would read none of their zones
        if (manager().engineMode == MODE_ASIAN)
            zone.rm = RM_ASN;
        else if (zone.rm == RM_AUTO)
            zone.rm = OcrGetZoneEngine(image.Handle(), i);
        if (zone.rm >= FIRST_PLUG_IN)
            zone.fm = FM_NO_OCR;
        if (zone.fm == FM_BARCODE && zone.rm == RM_SEA)
            zone.rm = RM_BAR;
    }
}

uint16_t plain_hyphen(uint16_t code) { return code == SOFT_HYPHEN ? HYPHEN : code; }

// Languages beyond the field's width are left out of it.
uint32_t language_field(int32_t language)
{
    return language >= 0 && language < int32_t(LETTER_ORIGIN_LANG_MASK) ? uint32_t(language + 1) : 0;
}

// What the letter's word tells of its zone and language.
void complete_letters(const CImage &image, std::vector<LETTER> &letters)
{
    constexpr uint32_t METHOD = LETTER_ORIGIN_FM_MASK << LETTER_ORIGIN_FM_SHIFT;
    constexpr uint32_t ENGINE = LETTER_ORIGIN_ENGINE_MASK << LETTER_ORIGIN_ENGINE_SHIFT;
    constexpr uint32_t LANGUAGE = LETTER_ORIGIN_LANG_MASK << LETTER_ORIGIN_LANG_SHIFT;
    const uint32_t language = spelling_language_bits();
    for (LETTER &letter : letters) {
        uint32_t origin = letter.origin & ~(METHOD | ENGINE);
        if (letter.zone < image.ZoneCount()) {
            const CZone &zone = image.Zone(letter.zone);
            origin |= (uint32_t(zone.fm) << LETTER_ORIGIN_FM_SHIFT & METHOD) |
                      (uint32_t(zone.rm) << LETTER_ORIGIN_ENGINE_SHIFT & ENGINE);
        }
        if (!(origin & LANGUAGE))
            origin |= language;
        letter.origin = origin;
        letter.code = plain_hyphen(letter.code);
        letter.alt1 = plain_hyphen(letter.alt1);
        letter.alt2 = plain_hyphen(letter.alt2);
    }
}

void report_end(const PageJob &page)
{
    if (page.process != 5 || page.percent != 99)
        return;
    PROGRESSMONITOR last{};
    last.process = 5;
    last.percent = 100;
    OcrProgress(&last);
}

// A page without letters still has its place in the result file, unless the host stopped it.
ZOVERR finish_empty_page(CImage &image, ZOVERR code, bool stopped, const char *resultFile, STATISTIC &statistics)
{
    int32_t detail = 0;
    char text[512] = "";
    ZovGetLastError(&detail, text, sizeof text);
    if (!stopped && wants_result_file(resultFile))
        if (const ZOVERR written = OcrWriteAtm(image.Handle(), resultFile); written != ZOV_OK && code == ZOV_OK)
            return written;
    if (code == ZOV_OK) {
        statistics.letters = statistics.suspects = statistics.rejects = 0;
        code = ZOV_OCR_NO_TEXT;
    }
    return ZovSetError(code, detail, text);
}

// The first page does not wait for its dictionaries: they load while the engine reads, which has words of its own.
WorkBeside set_up_spelling(CImage &image)
{
    if (manager().check || manager().engineMode == MODE_ASIAN) {
        OcrSetUpSpell(image.Handle(), nullptr);
        return {};
    }
    if (spell_module().PrepareZones(&image) != ZOV_OK)
        return {};
    return spell_module().update_beside();
}

ZOVERR recognize_zones(CImage &image, uint32_t defaultFilter, uint32_t *missingEngine, const char *resultFile,
                       STATISTIC &statistics)
{
    PageJob page;
    complete_zones(image, defaultFilter, page);
    if (missingEngine)
        *missingEngine = static_cast<uint32_t>(OcrZonesMissEngine(image.Handle()));
    if (manager().engineMode == MODE_ASIAN && resultFile && wants_result_file(resultFile))
        page.document = resultFile;
    const WorkBeside dictionaries = page.dictionaries = set_up_spelling(image);
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "OcrPassesFirst\n");
    ZOVERR code = run_passes(image, page, statistics);
    dictionaries.wait();
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "OcrPasses rc: %x\n", code);
    if (missingEngine && page.zonesLost)
        *missingEngine = 1;
    report_end(page);
    ChrSetEnachrs(defaultFilter);
    if (code == ZOV_STOPPED || manager().engineMode == MODE_ASIAN)
        return code;
    if (page.letters.empty())
        return finish_empty_page(image, code, page.stopped, resultFile, statistics);
    if (!keeps_letters(code))
        return code;
    complete_letters(image, page.letters);
    ZOVERR attached = attach_letters(image, page.letters);
    return attached != ZOV_OK ? attached : code;
}

void replace_soft_hyphens(CImage &image)
{
    const auto plain = [](uint16_t code) { return code == CHR_SOFT_HYPHEN ? uint16_t(CHR_HYPHEN) : code; };
    int32_t count = 0;
    LETTER *letters = image.GetText(&count);
    for (int32_t i = 0; letters && i < count; ++i) {
        letters[i].code = plain(letters[i].code);
        letters[i].alt1 = plain(letters[i].alt1);
        letters[i].alt2 = plain(letters[i].alt2);
    }
}

// The omnifont engine may correct the letters of the whole page; what it hands back replaces them.
ZOVERR check_with_engine(CImage &image)
{
    char tree[1024] = "";
    OCore &core = core_module();
    int32_t count = 0;
    const LETTER *letters = image.GetText(&count);
    if (!letters || count == 0 || !core.loaded() || core.entries.CoreGetTree(tree, sizeof tree) != ZOV_OK || !tree[0])
        return ZOV_OK;
    PageJob page;
    PageScope scope(page);
    if (core.entries.CoreCheckStart(CollectLetters, 0) == static_cast<ZOVERR>(ENGINE_NOTHING_TO_CHECK))
        return ZOV_OK;
    for (int32_t i = 0; i < count; ++i)
        core.entries.CoreCheckChar(&letters[i]);
    LETTER scratch{};
    core.entries.CoreCheckStop(image.Handle(), &scratch);
    return attach_letters(image, page.letters);
}

// Typed text of a PDF page corrects the recognised one. Should that fail, the recognised text stays.
ZOVERR join_text_layer(CImage &image)
{
    LETTER *layer = nullptr;
    uint32_t layerCount = 0;
    PDFINFO *info = image.GetPdfInfo();
    if (!info || ImfGetTextFromPdfInfo(info, &layer, &layerCount) != ZOV_OK || !layerCount)
        return ZOV_OK;
    voter_module().Use(); // joins texts without a second engine, too
    int32_t count = 0;
    const LETTER *letters = image.GetText(&count);
    std::vector<LETTER> merged;
    if (voting::merge_text_layer(image.Handle(), manager().check, info, {layer, layer + layerCount},
                                 {letters, letters + count}, merged) != ZOV_OK)
        return ZOV_OK;
    DumpCucc(DUMP_MERGED, image.Handle(), merged.data(), int32_t(merged.size()));
    if (ZOVERR code = attach_letters(image, merged))
        return code;
    SortLettersByCells(image.Handle(), nullptr);
    return ZOV_OK;
}

// Order, word checks, result file.
ZOVERR finish_page(CImage &image, const char *resultFile, STATISTIC &statistics)
{
    if (ZOVERR code = join_text_layer(image))
        return code;
    if (ZOVERR code = check_with_engine(image))
        return code;
    if (manager().zoneOrigin == ORIGIN_ENGINE)
        if (ZOVERR code = find_tables_in_letters(image, statistics))
            return code;
    if (ZOVERR code = OcrAtmSort(image.Handle()))
        return code;
    ZOVERR code = OcrSpellAll(image.Handle(), &statistics, manager().check);
    replace_soft_hyphens(image);
    if (wants_result_file(resultFile)) {
        ZOVERR written = OcrWriteAtm(image.Handle(), resultFile);
        ZovTrace(TRACE_LINE | TRACE_DETAIL, "%x\n", written);
        if (written != ZOV_OK || code == ZOV_OK)
            code = written;
    }
    return code;
}

// Zones whose kind of print no engine reads go to the engine for machine print.
void find_filling_methods(CImage &image)
{
    std::vector<int32_t> open;
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        if (image.Zone(i).fm == FM_DEFAULT)
            open.push_back(i);
    OcrTypeDetection(&image, nullptr);
    for (const int32_t i : open)
        if (image.Zone(i).fm != FM_DEFAULT && OcrGetZoneEngine(image.Handle(), i) == RM_NONE)
            image.SetZoneFM(i, FM_OMNIFONT);
}

// A page without zones keeps its place among the others, as an empty one.
ZOVERR write_blank_page(CImage &image, const char *resultFile)
{
    tagZONE whole{};
    whole.rect = {0, 0, image.Width(), image.Height()};
    whole.type = '1';
    if (!image.InsertZone(0, &whole))
        return ZOV_NO_MEMORY;
    const ZOVERR code = OcrWriteAtm(image.Handle(), resultFile);
    image.FreeZoneBuffer();
    return code;
}

ZOVERR recognize_page(CImage &image, const char *resultFile, STATISTIC &statistics)
{
    OcrReleaseLetters(image.Handle());
    if (image.ZoneCount() == 0)
        if (const ZOVERR code = ZoneLocate(image.Handle(), nullptr)) {
            const bool isBlank = code == ZOV_OCR_NO_ZONES && wants_result_file(resultFile) &&
                                 manager().engineMode != MODE_ASIAN; // whose document is no result file
            const ZOVERR written = isBlank ? write_blank_page(image, resultFile) : ZOV_OK;
            return record(written != ZOV_OK ? written : code);
        }
    if (recognitionSettings.defaultMethod == FM_DEFAULT)
        find_filling_methods(image);
    manager().abort = false;
    uint32_t filter = 0, missingEngine = 0;
    ChrGetEnachrs(&filter);
    if (filter == 0)
        filter = CHR_ALL;

    SpellLanguageKeeper language;
    ZOVERR code;
    {
        ZoneKeeper zones(image);
        code = recognize_zones(image, filter, &missingEngine, resultFile, statistics);
    }
    if (code == ZOV_OK && manager().engineMode != MODE_ASIAN) // the Asian engine writes its own document
        code = finish_page(image, resultFile, statistics);
    return code == ZOV_OK && missingEngine ? record(ZOV_OCR_STOPPED) : code;
}

// Fields of forms, bar codes and marks are read where their host has put them, a text layer stands beside its own lines.
bool has_only_print(const CImage &image)
{
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        if (const CZone &zone = image.Zone(i);
            !is_passed_over(zone) && (zone.fm > FM_OMNIFONT || zone.rm >= FIRST_PLUG_IN))
            return false;
    return !image.GetPdfInfo() && manager().engineMode != MODE_ASIAN;
}

ZOVERR recognize_level_page(CImage &image, const char *resultFile, STATISTIC &statistics)
{
    if (!has_only_print(image))
        return recognize_page(image, resultFile, statistics);
    LevelCopy level(image, image.ZoneCount() && !image.GetBin() ? BIN_ENHANCED : BIN_ANY);
    if (!level)
        return recognize_page(image, resultFile, statistics);
    const ZOVERR code = recognize_page(level.image(), resultFile, statistics);
    if (!resultFile)
        give_temporary_result_to(image.Handle(), level.image().Handle());
    level.bring_back_zones();
    level.bring_back_letters();
    return code;
}

} // namespace

uint32_t spelling_language_bits()
{
    int32_t language = recognitionSettings.spellLanguage;
    if (language == EVERY_LANGUAGE && is_loaded(MODULE_SPELL))
        SpellGetLang(&language);
    return language_field(language) << LETTER_ORIGIN_LANG_SHIFT;
}

void complete_zones(CImage &image, uint32_t defaultFilter, PageJob &page)
{
    char file[512] = "", section[sizeof CZone::chk_sect] = "";
    OcrGetUserDictionary(file, sizeof file, section, sizeof section);
    for (int32_t i = 0; i < image.ZoneCount(); ++i) {
        CZone &zone = image.Zone(i);
        if (zone.fm == FM_DEFAULT)
            zone.fm = filling_method_for(zone.rm);
        if (zone.filter == 0)
            zone.filter = static_cast<int32_t>(defaultFilter);
        if (file[0] && section[0] && !zone.chk_sect[0])
            image.SetZoneChkSect(i, section);
        page.checks.push_back({zone.chk_fn, zone.cbdata});
        if (zone.chk_fn)
            zone.chk_fn = OcrmgrCheck;
    }
    choose_engines(image);
}

ZOVERR OcrRecognizeZones(HIMG handle, uint32_t defaultFilter, uint32_t *missingEngine, const char *resultFile,
                         STATISTIC *statistics)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    if (!image || !statistics)
        return image ? ZOV_NULL_POINTER : turn.refusal();
    return guarded([&] { return recognize_zones(*image, defaultFilter, missingEngine, resultFile, *statistics); });
}

ZOVERR OcrRecognize(HIMG handle, const char *resultFile, STATISTIC *given, uint32_t)
{
    record(ZOV_OK);
    ZovTrace(TRACE_ENTER | TRACE_DETAIL, "OcrRecognize\n");
    STATISTIC spare{};
    STATISTIC &statistics = given ? *given : spare;
    statistics.letters = statistics.suspects = statistics.rejects = 0;
    statistics.recognitionTime = statistics.conversionTime = 0;
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    if (!image)
        return record(turn.refusal(ZOV_IMG_NONE));
    if (!has_usable_resolution(*image))
        return record(ZOV_IMG_RESOLUTION);
    if (!manager().hasEngines)
        return record(ZOV_NOT_LOADED);
    const PageInRecognition inRecognition(*image);
    uint32_t start = ZovGetTimeMSec();
    PageMemory &memory = PageMemory::of(*image);
    const bool areEdited = memory.are_zones_edited(*image);
    ZOVERR code = guarded([&] {
        const ZOVERR read = recognize_level_page(*image, resultFile, statistics);
        memory.keep_zones_of_text(*image);
        if (!areEdited)
            memory.keep_zones_found(*image);
        return read;
    });
    statistics.conversionTime = ZovGetTimeMSec() - start;
    int32_t count = 0;
    image->GetText(&count);
    ZovTrace(TRACE_LEAVE | TRACE_DETAIL, "OcrRecognize End nChars:%d, rc: %x\n", count, code);
    return code;
}

ZOVERR CorvinaRec(HIMG handle, uint32_t)
{
    if (!is_loaded(MODULE_CORE))
        return ZOV_OK;
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    if (!image)
        return turn.refusal();
    return guarded([&] {
        OCore &core = core_module();
        const ModuleUse use(core);
        if (use.code != ZOV_OK)
            return record(use.code);
        core.entries.CoreSetTextTopWindow(1);
        PageJob page;
        page.image = image;
        PageScope scope(page);
        STATISTIC statistics{};
        core.SetCallbackContext(OcrProgress);
        const ZOVERR code = core.Recognize(handle, &statistics, CollectLetters);
        if (code != ZOV_OK)
            return code;
        {
            std::lock_guard lock(page_statistics().mutex);
            page_statistics().record = statistics;
        }
        return attach_letters(*image, page.letters);
    });
}
