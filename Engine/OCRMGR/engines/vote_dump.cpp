// What a vote saw and made, in files.
//
// The file "dumpvote.ini" in the library's folder switches it on at once, without a new start. Its section [VoteSave]:
//
//   teeoutpath   folder for the recognition image, its zones (.zon) and the places of the zones as text (.tiz)
//   vorel morv tamber glim pdf !pdf    folders for letters: of the page engine, the omnifont engine, the vote, the third
//                engine, a text layer, and that layer joined with what was read
//   prefix       start of new file names; without it files are named after the page's, and all letters that have no
//                folder of their own go to teeoutpath
//   code page    writes the letters as text too, in this code set; zone break = true: each zone on lines of its own
#include <cstring>
#include <filesystem>
#include <memory>

#include "Base/ini_file.h"
#include "Ground/host_silence.h"
#include "IMG/registry.h"
#include "OCRMGR/engines/vote_routes.h"
#include "Platform/ascii.h"
#include "chr.h"
#include "imf.h"
#include "ocr.h"
#include "zovcore.h"
#include "zovfile.h"

namespace {

constexpr struct {
    const char *key, *extension;
} KINDS[] = {{"", ".tif"},        {"vorel", ".lcsv"}, {"morv", ".lcss"}, {"tamber", ".lcst"},
             {"glim", ".lcsglk"}, {"pdf", ".lcspd0"}, {"!pdf", ".lcspd"}};

class File {
public:
    File(const std::string &name, const char *mode) : file_(std::fopen(name.c_str(), mode)) {}
    ~File()
    {
        if (file_)
            std::fclose(file_);
    }
    File(const File &) = delete;
    File &operator=(const File &) = delete;

    std::FILE *get() const { return file_; }
    void write(std::string_view bytes) { good_ &= std::fwrite(bytes.data(), 1, bytes.size(), file_) == bytes.size(); }
    bool close()
    {
        good_ &= std::fclose(file_) == 0;
        file_ = nullptr;
        return good_;
    }

private:
    std::FILE *file_;
    bool good_ = true;
};

std::string stem_of(std::string path)
{
    path.erase(0, path.find_last_of("/\\") + 1);
    return path.substr(0, path.find_last_of('.'));
}

std::string page_name(HIMG handle)
{
    const CImage *image = handle ? CImage::CheckHandle(handle) : nullptr;
    if (image && image->GetGray()) // the recognition image is named after its page
        image = image->GetGray();
    if (image && image->GetPathName() && *image->GetPathName())
        return stem_of(image->GetPathName());
    return stem_of(ZovGetThreadSettings()->fileName);
}

std::string with_slash(std::string folder)
{
    if (!folder.empty() && folder.back() != '/' && folder.back() != '\\')
        folder += '/';
    return folder;
}

struct Dump {
    IniFile settings;
    std::string value(const char *key) const { return settings.value("VoteSave", key).value_or(""); }

    // Empty when no name can be made.
    std::string file_name(const std::string &folder, HIMG image, const char *extension, const char *newExtension) const
    {
        const std::string prefix = value("prefix"), page = prefix.empty() ? page_name(image) : "";
        if (!page.empty())
            return with_slash(folder) + page + extension;
        char name[512] = "";
        const bool made =
            ZovGetTmpFileName(with_slash(folder).c_str(), prefix.c_str(), newExtension, name, sizeof name) == ZOV_OK;
        return made ? name : "";
    }

    void write_page(HIMG image) const
    {
        const std::string folder = value("teeoutpath");
        const std::string name = folder.empty() ? "" : file_name(folder, image, ".tif", ".tif");
        if (name.empty())
            return;
        ImfSave(name.c_str(), FF_TIFG4, image, 0);
        const std::string stem = name.substr(0, name.size() - std::strlen(".tif"));
        ZoneSaveZones(image, (stem + ".zon").c_str());
        WriteZoneWindows(image, (stem + ".tiz").c_str());
        ZovTrace(TRACE_LINE | TRACE_DETAIL, "Dump image and zones\n");
    }

    void write_letters(int32_t kind, HIMG image, const LETTER *letters, int32_t count) const
    {
        std::string folder = value(KINDS[kind].key);
        if (folder.empty() && !value("prefix").empty())
            folder = value("teeoutpath");
        const std::string name = folder.empty() ? "" : file_name(folder, image, ".lcs", KINDS[kind].extension);
        if (name.empty())
            return;
        OcrWriteLcs2(letters, count, name.c_str());
        const std::string codePage = value("code page"), zoneBreak = value("zone break");
        if (!codePage.empty() && WriteLettersText((name + ".txt").c_str(), letters, count, codePage.c_str(),
                                                  zoneBreak == "1" || ascii::same(zoneBreak, "true")) != 0)
            ZovTrace(TRACE_LINE | TRACE_DETAIL, "(error in txt file create) ");
        ZovTrace(TRACE_LINE | TRACE_DETAIL, "Dump letters %s\n", KINDS[kind].key);
    }
};

} // namespace

ZOVERR DumpCucc(int32_t kind, HIMG image, const LETTER *letters, int32_t count)
{
    if (kind < 0 || size_t(kind) >= std::size(KINDS))
        return ZOV_OK;
    char home[512] = "";
    ZovGetHomePath(home, sizeof home);
    const std::string control = std::string(home) + "dumpvote.ini";
    std::error_code failure;
    if (!std::filesystem::exists(control, failure))
        return ZOV_OK;
    const HostSilence silence;
    Dump dump;
    if (dump.settings.load(control) != ZOV_OK)
        return ZOV_OK;
    if (kind == DUMP_PAGE && image)
        dump.write_page(image);
    else
        dump.write_letters(kind, image, letters, count);
    return ZOV_OK;
}

int32_t WriteLettersText(const char *name, const LETTER *letters, int32_t count, const char *codePage,
                         int32_t zoneBreak)
{
    enum { NOT_OPENED = -1, NO_CODE_PAGE = -2, NOT_WRITTEN = -3 };
    if (!name)
        return NOT_OPENED;
    File file(name, "wb");
    if (!file.get())
        return NOT_OPENED;
    const std::unique_ptr<std::remove_pointer_t<HCHR>, void (*)(HCHR)> context(HChrCloneDefault(), HChrFree);
    if (!context || HChrSetExport(context.get(), codePage) != ZOV_OK)
        return NO_CODE_PAGE;
    using namespace std::string_view_literals;
    const bool unicode = ascii::same(codePage, "unicode");
    const std::string_view blank = unicode ? " \0"sv : " "sv, lineEnd = unicode ? "\r\0\n\0"sv : "\r\n"sv;
    if (unicode)
        file.write("\xFF\xFE");
    for (int32_t i = 0; i < count; ++i) {
        const LETTER &letter = letters[i];
        if (i > 0 && zoneBreak && letter.zone != letters[i - 1].zone)
            file.write(lineEnd);
        if (i > 0 && letter.spaces && !(letters[i - 1].ends & LETTER_END_LINE))
            file.write(blank);
        uint8_t bytes[16];
        uint32_t size = 0;
        const uint16_t code = letter.code == CHR_SOFT_HYPHEN ? uint16_t(CHR_HYPHEN) : uint16_t(letter.code);
        const ZOVERR converted = HChrConv2Export(context.get(), code, sizeof bytes, bytes, &size);
        if (converted != ZOV_OK && converted != ZOV_CHR_NO_EQUIVALENT)
            HChrConv2Export(context.get(), CHR_REJECTED, sizeof bytes, bytes, &size);
        file.write({reinterpret_cast<char *>(bytes), size});
        if (letter.ends & LETTER_END_LINE) {
            if (letter.code != CHR_SOFT_HYPHEN)
                file.write(blank);
            file.write(lineEnd);
        }
    }
    return file.close() ? 0 : NOT_WRITTEN;
}

void WriteZoneWindows(HIMG handle, const char *name)
{
    const CImage *image = CImage::CheckHandle(handle);
    if (!image || image->ZoneCount() == 0)
        return;
    File file(name, "wt");
    if (!file.get())
        return;
    std::fputs("; Morvandel \n; Window ..\n", file.get());
    for (int32_t i = 0; i < image->ZoneCount(); ++i) {
        const CZone &zone = image->Zone(i);
        const bool picture = is_picture(zone);
        std::fprintf(file.get(), "Window = (%u,%u)-(%u,%u) '%c' %d\n", unsigned(zone.rect.left),
                     unsigned(zone.rect.top), unsigned(zone.rect.right - 1), unsigned(zone.rect.bottom - 1),
                     picture ? uint8_t(zone.type) | 0x80 : zone.type, zone.seq);
    }
    std::fputs("; Language :\n", file.get());
    LANG_ENA languages{};
    OcrGetLanguages(languages);
    for (int32_t i = 0; i < ZOV_LANGUAGES; ++i) {
        LANGINFO language{};
        const bool known = ChrGetLanguageInfo(i, &language) == ZOV_OK;
        std::fprintf(file.get(), "%s = %s\n", known ? language.name : "<NA>", languages[i] ? "Yes" : "No");
    }
}
