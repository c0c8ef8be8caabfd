// bench_votes read FOLDER IMAGE...    three engines read the pages; what each read is kept in FOLDER
// bench_votes vote FOLDER [AGENT...]  votes on what lies there, in seconds; agents that are named stay out
//
// For each page FOLDER then holds NAME.core, .page, .third and .voted: plain text, a line for each text line. votes.py
// counts the words that are wrong.
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "OCRMGR/engines/vote_routes.h"
#include "OCRMGR/manager_state.h"
#include "Vote/voting.h"
#include "chr.h"
#include "imgapi.h"
#include "ocr.h"
#include "qvkit/vote.h"
#include "utf8.h"
#include "zovapi.h"

namespace fs = std::filesystem;

namespace {

using Letters = std::vector<LETTER>;

// The vote itself keeps what it saw while this file exists.
class DumpSwitch {
public:
    // Writes the control file and makes the folders it names. The stream closes at the end of the
    // constructor, so the file is complete before the first page is recognised. Paths are made
    // absolute, so they hold whatever the working directory is.
    explicit DumpSwitch(const fs::path &folder)
    {
        char home[512] = "";
        ZovGetHomePath(home, sizeof home);
        file_ = fs::path(home) / "dumpvote.ini";
        std::ofstream control(file_);
        control << "[VoteSave]\nteeoutpath=" << fs::absolute(folder).string() << "\n";
        for (auto [key, name] : {std::pair("morv", "core"), {"vorel", "page"}, {"glim", "third"}}) {
            fs::create_directories(folder / name);
            control << key << "=" << fs::absolute(folder / name).string() << "\n";
        }
    }
    // Runs on every way out of read_pages, also after an error, so that later recognitions do not
    // go on writing.
    ~DumpSwitch() { fs::remove(file_); }

private:
    fs::path file_;
};

int read_pages(const fs::path &folder, char **images, int count)
{
    // Has to live as long as the loop below, since the control file goes with it.
    const DumpSwitch dump(folder);
    manager().votesByItself = true;
    for (int i = 0; i < count; ++i) {
        HIMG page = nullptr;
        // A picture that cannot be loaded ends the run, while an error code from the recognition
        // is only printed.
        if (ZovLoadImgFilePage(images[i], 0, &page) != ZOV_OK) {
            std::fprintf(stderr, "%s cannot be read\n", images[i]);
            return 1;
        }
        ZovPreprocessImg(page);
        ZovLocateZones(page, nullptr);
        const ZOVERR code = ZovRecognize(page, ".");
        std::printf("%s: %u\n", images[i], unsigned(code));
        ZovFreeImg(page);
    }
    return 0;
}

// A missing or unreadable file gives an empty list, so the vote still goes ahead with the other
// engines. The letters are copied because `holder` is gone on return.
Letters letters_in(const fs::path &file)
{
    CImage holder;
    int32_t count = 0;
    if (!fs::exists(file) || OcrReadLcs(holder.Handle(), file.c_str()) != ZOV_OK)
        return {};
    const LETTER *letters = holder.GetText(&count);
    return Letters(letters, letters + count);
}

void write_text(const fs::path &file, const Letters &letters)
{
    std::string text;
    bool lineStart = true;
    for (const LETTER &letter : letters) {
        if (letter.spaces && !lineStart)
            text += ' ';
        // Starts with the letter's own code, so that it has a value whatever the conversion does.
        // A soft hyphen is written as an ordinary one.
        char16_t code = letter.code;
        ChrConv2Unicode(letter.code == CHR_SOFT_HYPHEN ? uint16_t(CHR_HYPHEN) : uint16_t(letter.code), &code);
        append_utf8(text, code);
        lineStart = letter.ends & LETTER_END_LINE;
        if (lineStart)
            text += '\n';
    }
    std::ofstream(file) << text;
}

// Expects NAME.tif and NAME.zon in the folder and NAME.lcs in each of core, page and third.
int vote(const fs::path &folder)
{
    uint32_t milliseconds = 0;
    // The results are written into the folder being listed; the test for .tif keeps them from
    // being taken for pages.
    for (const auto &entry : fs::directory_iterator(folder)) {
        if (entry.path().extension() != ".tif")
            continue;
        const fs::path stem = entry.path().stem();
        HIMG handle = nullptr;
        if (ZovLoadImgFilePage(entry.path().c_str(), 0, &handle) != ZOV_OK)
            return 1;
        CImage &page = *CImage::CheckHandle(handle);
        page.AttachBin(nullptr, 0, BINMODE_OWN);
        // concat() adds the ending and replaces nothing: a page called "a.1" gives "a.1.zon",
        // where replace_extension() would give "a.zon".
        ZovLoadZones(handle, (folder / stem).concat(".zon").c_str());
        OcrSetUpSpell(handle, nullptr);
        const Letters core = letters_in((folder / "core" / stem).concat(".lcs")),
                      shapes = letters_in((folder / "page" / stem).concat(".lcs")),
                      third = letters_in((folder / "third" / stem).concat(".lcs"));
        // Only the vote lies between the two readings of the clock, not the loading of pages and
        // letters.
        const uint32_t start = ZovGetTimeMSec();
        const Letters voted = vote_on_page(page, {&core, &shapes, &third});
        milliseconds += ZovGetTimeMSec() - start;
        if (page.ZoneCount() == 0 || !(page.Zone(0).reserved & 4))
            std::printf("%s: no vote took place\n", stem.c_str());
        write_text((folder / stem).concat(".core"), core);
        write_text((folder / stem).concat(".page"), shapes);
        write_text((folder / stem).concat(".third"), third);
        write_text((folder / stem).concat(".voted"), voted);
        ZovFreeImg(handle);
    }
    std::printf("the votes took %u ms\n", milliseconds);
    return 0;
}

} // namespace

int main(int count, char **arguments)
{
    // "read" needs at least one picture after the folder; "vote" does with the folder alone.
    const bool reads = count > 3 && !std::strcmp(arguments[1], "read");
    if (!reads && (count < 3 || std::strcmp(arguments[1], "vote") != 0)) {
        std::fputs("bench_votes read FOLDER IMAGE... | vote FOLDER [AGENT...]\n", stderr);
        return 2;
    }
    ZovInit(0);
    ZovSetImgSource(IMG_SOURCE_FILE);
    // From the fourth word on, the arguments are agents only for "vote". For "read" they are
    // pictures, so the loop is skipped.
    for (int i = 3; i < count && !reads; ++i)
        voting::agents()->Remove((std::string(arguments[i]) + ".agent").c_str());
    const int code = reads ? read_pages(arguments[2], arguments + 3, count - 3) : vote(arguments[2]);
    ZovQuit();
    return code;
}
