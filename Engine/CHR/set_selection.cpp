// Names of code sets, and the choice of the one in which texts leave.
#include <cstring>
#include <string_view>

#include "CHR/context.h"
#include "Ground/text.h"

using namespace chr;

namespace {

// Bytes around the extended characters of WordPerfect's own text, by version; 1: pairs without them.
uint8_t flavour_of(std::string_view name)
{
    if (name.find("WordPerfect Old") != name.npos)
        return 0xC0;
    return name.find("WordPerfect No") != name.npos ? 1 : 0xF0;
}

ZOVERR select_set(HCHR context, uint32_t number, uint8_t flavour)
{
    auto set = std::make_shared<OwnedSet>();
    if (ZOVERR result = make_set(number, *set))
        return result;
    set->flavour = flavour;
    ContextLock(context)->exporter.set = set;
    return ZOV_OK;
}

// Where the list of code sets stands: that of a host's own context, or the calling thread's.
size_t &place_in_list(HCHR handle, Context &context)
{
    thread_local size_t own = 0;
    return handle ? context.cursor : own;
}

ZOVERR listed_set(size_t &place, uint32_t size, char *name, uint16_t *multilingual)
{
    auto list = code_sets();
    if (place >= list->order.size())
        return ZOV_CHR_END;
    const CODEPAGEINFO &info = list->sets[list->order[place++]];
    copy_text(name, size, info.name);
    if (multilingual)
        *multilingual = info.kind == CODEPAGE_MULTILINGUAL;
    return ZOV_OK;
}

size_t lacking(const EXPORTSET &set, const CharacterSet &wanted)
{
    size_t count = 0;
    for (size_t i = 0; i < CHR_COUNT; ++i)
        count += wanted[i] && !set.codes[i];
    return count;
}

// Sets that a host may be advised to take: 8-bit, and no special purpose.
bool is_choice(const CODEPAGEINFO &info, uint32_t number, uint32_t kind)
{
    bool bit8 = number < CODESET_BIT8 || number >= CODESET_BUILT_IN;
    return bit8 && (kind ? info.kind == kind : info.kind != CODEPAGE_SPECIAL);
}

} // namespace

ZOVERR ChrGetCodePageInfo(const char *set, uint32_t size, char *description, uint32_t *kind)
{
    CODEPAGEINFO info;
    if (ZOVERR result = ChrGetCodePageInfoStruc(set, &info))
        return result;
    copy_text(description, size, info.description);
    if (kind)
        *kind = info.kind;
    return ZOV_OK;
}

ZOVERR ChrGetCodePageInfoStruc(const char *set, CODEPAGEINFO *info)
{
    auto list = code_sets();
    uint32_t number = find_set(*list, set);
    if (number == NO_SET)
        return ZOV_CHR_ARGUMENT;
    *info = list->sets[number];
    return ZOV_OK;
}

ZOVERR HChrGetInfo(HCHR context, uint32_t nameSize, char *name, uint32_t descriptionSize, char *description,
                   uint16_t *multilingual)
{
    ExportSet set = ContextLock(context)->exporter.set;
    copy_text(name, nameSize, set->info->name);
    copy_text(description, descriptionSize, set->info->description);
    if (multilingual)
        *multilingual = set->info->kind == CODEPAGE_MULTILINGUAL;
    return ZOV_OK;
}

ZOVERR HChrGetfirstSet(HCHR context, uint32_t size, char *name, uint16_t *multilingual)
{
    ContextLock lock(context);
    size_t &place = place_in_list(context, *lock);
    place = 0;
    return listed_set(place, size, name, multilingual);
}

ZOVERR HChrGetnextSet(HCHR context, uint32_t size, char *name, uint16_t *multilingual)
{
    ContextLock lock(context);
    return listed_set(place_in_list(context, *lock), size, name, multilingual);
}

ZOVERR HChrSetExport(HCHR context, const char *set)
{
    if (set && std::strstr(set, "WordPerfect"))
        return select_set(context, CODESET_WORDPERFECT, flavour_of(set));
    return select_set(context, find_set(*code_sets(), set), 0);
}

ZOVERR HChrSetExportI(HCHR context, uint32_t set)
{
    return select_set(context, set, set == CODESET_WORDPERFECT ? flavour_of("") : 0);
}

ZOVERR HChrRecommend8bitCodePage(HCHR context, uint32_t kind, uint32_t size, char *name, uint32_t *none)
{
    if (kind && kind != CODEPAGE_DOS && kind != CODEPAGE_WINDOWS)
        return ZOV_CHR_ARGUMENT;
    ContextLock lock(context);
    auto list = code_sets();
    CharacterSet wanted = lock->expected(CHR_UPPER | CHR_LOWER);
    const EXPORTSET &present = *lock->exporter.set;
    size_t fewest = CHR_COUNT + 1;
    if (is_choice(*present.info, present.number, kind))
        fewest = lacking(present, wanted);
    *none = 1;
    for (uint32_t number = 0; number < list->sets.size(); ++number) {
        OwnedSet set;
        if (!is_choice(list->sets[number], number, kind) || make_set(number, set))
            continue;
        size_t lacks = lacking(set, wanted);
        if (lacks >= fewest)
            continue;
        if (fewest <= CHR_COUNT) {
            copy_text(name, size, set.info->name);
            *none = 0;
        }
        fewest = lacks;
    }
    return ZOV_OK;
}

ZOVERR HChrCheckSet(HCHR context, uint32_t size, uint16_t *codes)
{
    return HChrCheckSetFiltered(context, CHR_ALL | CHR_PLUS, size, codes);
}

ZOVERR HChrCheckSetFiltered(HCHR context, uint32_t filter, uint32_t size, uint16_t *codes)
{
    ContextLock lock(context);
    CharacterSet wanted = lock->expected(filter);
    for (size_t i = 0; i < CHR_COUNT; ++i)
        if (lock->exporter.set->codes[i])
            wanted.reset(i);
    write_codes(wanted, size, codes);
    return wanted.any() ? ZOV_CHR_FILTERED : ZOV_OK;
}
