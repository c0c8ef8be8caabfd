// recognize [-l LANGUAGES] IMAGE DOCUMENT: reads every page of an image file and writes one document.
//
// This is all that a host program has to do: start the library, load a page, prepare it, find its zones, recognise
// it into a result file, and at the end make the document of that file.

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <filesystem>
#include <fstream>
#include <future>
#include <mutex>
#include <string>
#include <system_error>
#include <thread>
#include <unistd.h>
#include <utility>

#include "document_format.h"
#include "helping_process.h"
#include "imf.h"
#include "languages.h"
#include "on_disk.h"
#include "own_heap.h"
#include "pages_in_turn.h"
#include "photograph.h"
#include "reading_pace.h"
#include "resolution.h"
#include "work_folder.h"
#include "zovapi.h"

namespace {

namespace fs = std::filesystem;

const char USAGE[] = "Usage: recognize [-l LANGUAGES] IMAGE DOCUMENT\n"
                     "Reads every page of an image or PDF file and writes one document.\n"
                     "Pages are in English unless other languages are named: -l german,english\n"
                     "The document's ending tells its format:\n"
                     ".txt .html .pdf .rtf .doc .xls .csv .xml .opf\n";

std::string reason(ZOVERR code)
{
    char text[512] = "";
    if (code != ZOV_MODULE_NOT_FOUND || ZovGetLastError(nullptr, text, sizeof(text)) != code || !text[0]) // names it
        ZovGetErrorText(code, text, sizeof(text));
    return text;
}

// What the user can do when a page cannot be read.
const char *advice(ZOVERR code)
{
    switch (code) {
    case ZOV_IMF_UNSUPPORTED: return " Save it as PNG, a PDF file without its password, and try again.";
    case ZOV_FILE_READ:
    case ZOV_IMF_READ:
    case ZOV_IMF_LINE:
    case ZOV_IMF_TAG:
    case ZOV_IMF_FORMAT: return " The file is damaged or incomplete; get it anew.";
    case ZOV_TXT_ENTRIES: return " Word documents need the package libreoffice-writer-nogui, Excel tables gnumeric.";
    case ZOV_IMF_TYPE: return " PDF, TIFF, PNG, JPEG, BMP, GIF and PCX files are read.";
    default: return "";
    }
}

// ---- before anything is read ----

// A document is written beside its place and then put there, so the folder has to take a new file.
bool can_write(const std::string &document)
{
    std::error_code missing;
    const fs::path target = fs::exists(document, missing) ? fs::canonical(document, missing) : fs::path(document);
    const fs::path folder = target.has_parent_path() ? target.parent_path() : fs::path(".");
    if (fs::is_directory(target, missing))
        errno = EISDIR;
    else if (access(folder.c_str(), W_OK | X_OK) == 0 &&
             (!fs::exists(target, missing) || access(target.c_str(), W_OK) == 0))
        return true;
    std::fprintf(stderr, "%s cannot be written: %s\n", document.c_str(), std::strerror(errno));
    return false;
}

bool check_files(const char *image, const char *document)
{
    std::error_code missing;
    const bool folder = fs::is_directory(image, missing);
    if (folder || access(image, R_OK) != 0) {
        std::fprintf(stderr, "%s: %s\n", image, std::strerror(folder ? EISDIR : errno));
        return false;
    }
    if (fs::is_regular_file(image, missing) && fs::file_size(image, missing) == 0) {
        std::fprintf(stderr, "%s is empty.\n", image);
        return false;
    }
    if (fs::equivalent(image, document, missing)) {
        std::fprintf(stderr, "%s is the image itself; name another document.\n", document);
        return false;
    }
    return can_write(document);
}

// ---- while the library works ----

volatile std::sig_atomic_t stopSignal = 0;
bool onTerminal = false;
const PagesInTurn *allPages = nullptr;
thread_local bool worksAhead = false; // on the next page, whose progress is not shown

// The library takes its files away when it is stopped; a second signal ends the program at once. What is ignored stays so:
// nohup has a program outlive its terminal.
void stop_on_signals()
{
    struct sigaction action = {}, before = {};
    action.sa_handler = [](int signal) { stopSignal = signal; };
    action.sa_flags = int(SA_RESETHAND) | SA_RESTART;
    for (const int signal : {SIGINT, SIGTERM, SIGHUP})
        if (sigaction(signal, nullptr, &before) == 0 && before.sa_handler != SIG_IGN)
            sigaction(signal, &action, nullptr);
    std::signal(SIGPIPE, SIG_IGN); // whoever reads the messages may leave before the document is written
}

// In the background, progress would write over what the user types.
bool is_watched() { return onTerminal && tcgetpgrp(STDERR_FILENO) == getpgrp(); }

void clear_progress()
{
    if (is_watched())
        std::fprintf(stderr, "\r%60s\r", "");
}

// An answer other than 0 stops the work.
ZOVERR show_progress(PROGRESSMONITOR *progress)
{
    static const char *const steps[] = {"loading", "", "straightening", "finding text", "reading", "reading"};
    if (!worksAhead && allPages && is_watched()) {
        const int page = allPages->read() + 1, last = allPages->last();
        if (page > last)
            std::fprintf(stderr, "\rWriting the document   ");
        else if (progress->process < 6 && steps[progress->process][0])
            std::fprintf(stderr, "\rPage %d of %d: %s %u%%   ", page, last, steps[progress->process],
                         progress->percent);
    }
    return stopSignal ? ZOV_STOPPED : ZOV_OK;
}

// Starts the library; it runs without modules that this program does not need.
bool start_library()
{
    const ZOVERR code = ZovInit(0);
    if (code != ZOV_OK && code != ZOV_INIT_WARNING) {
        std::fprintf(stderr, "The library does not start: %s\n", reason(code).c_str());
        return false;
    }
    const struct {
        int module;
        const char *name;
    } needed[] = {{MODULE_CORE, "recognition engine"}, {MODULE_SPELL, "word check"}, {MODULE_TXT, "document output"}};
    ModuleInfoRecord *modules = nullptr;
    int32_t count = 0;
    ZovGetModulesInfo(&modules, &count);
    bool complete = true;
    for (const auto &part : needed) {
        if (part.module >= count || modules[part.module].version < 1) {
            std::fprintf(stderr, "The %s is missing or does not start.\n", part.name);
            complete = false;
        }
    }
    ImfEL(1); // GIF and LZW pages are read only when the host asks for it
    ZovSetImgSource(IMG_SOURCE_FILE);
    ZovSetCBProgMon(show_progress);
    return complete;
}

// ---- pages ----

// A page without a zone cannot be written; an empty one keeps its place in the document.
void add_empty_zone(HIMG image)
{
    IMG_INFO page{};
    ZovGetImgInfo(image, &page);
    ZONE whole{};
    whole.rect = {0, 0, page.width, page.height};
    whole.type = '1';
    ZovInsertZone(image, &whole, 0);
}

// Adds the page's text to the result file. Letters of which none is sure were seen in a picture.
ZOVERR read_text(HIMG image, ZOVERR located, const char *resultFile)
{
    ZOVERR code = located == ZOV_OK ? ZovRecognize(image, ".") : located;
    STATISTIC found{};
    ZovGetStatistics(&found);
    if (code == ZOV_OK && found.suspects == found.letters) {
        ZovFreeRecognitionData(image);
        code = ZOV_OCR_NO_TEXT;
    }
    if (code != ZOV_OK && code != ZOV_OCR_NO_TEXT && code != ZOV_OCR_NO_ZONES)
        return code;
    if (code == ZOV_OCR_NO_ZONES)
        add_empty_zone(image);
    const ZOVERR written = ZovWriteRDFile(image, resultFile);
    return written != ZOV_OK ? written : code;
}

// Loading answers success though lines are lost within a page, as every fax loses some. Letters can still be read where no
// more are missing than a fiftieth of an inch.
bool lost_text(HIMG image)
{
    int32_t lostLines = 0;
    IMG_INFO page{};
    ZovGetImgInfo(image, &page);
    return ZovGetLastError(&lostLines, nullptr, 0) == ZOV_IMF_LINE && lostLines > page.yres / 50;
}

// What is kept until the document is written.
struct Work {
    const std::string folder;
    std::string result() const { return folder + "/result"; }
    std::string result(int page) const { return result() + std::to_string(page); }
    std::string photograph() const { return folder + "/page" + std::to_string(getpid()) + ".jpg"; }
};

struct Page {
    HIMG image = nullptr;
    ZOVERR damage = ZOV_OK;  // a page that is damaged in parts is read as far as it goes
    ZOVERR code = ZOV_OK;    // why it cannot be read
    ZOVERR located = ZOV_OK; // whether there are zones
};

Page load_page(const char *file, int number, const Work &work)
{
    static std::mutex loading; // one page at a time
    const std::lock_guard turn(loading);
    Page page;
    if (stopSignal) { // while others were loaded
        page.code = ZOV_STOPPED;
        return page;
    }
    ZovSetError(ZOV_OK, 0, "");
    ZovSetImgConvMode(IMG_CONV_GRAY); // of this thread: text needs no colours, and they take three times the memory
    page.damage = ZovLoadImgFilePage(file, number, &page.image);
    if (!page.image) {
        page.code = page.damage;
        return page;
    }
    if (page.damage == ZOV_OK && lost_text(page.image))
        page.damage = ZOV_IMF_LINE;
    if (straighten_photograph(page.image, file, work.photograph())) {
        ZovFreeImg(page.image);
        page.code = ZovLoadImgFilePage(work.photograph().c_str(), 0, &page.image);
        if (!page.image)
            return page;
    }
    page.code = correct_resolution(&page.image);
    return page;
}

// All that comes before its letters are read.
Page prepare_page(const char *file, int number, const Work &work)
{
    Page page = load_page(file, number, work);
    if (!page.image || page.code != ZOV_OK)
        return page;
    page.code = ZovPreprocessImg(page.image);
    if (page.code == ZOV_OK)
        page.located = ZovLocateZones(page.image, nullptr);
    return page;
}

std::future<Page> prepare_ahead(const char *file, int number, const Work &work)
{
    const auto prepare = [=, &work] { return prepare_page(file, number, work); };
    try {
        return std::async(std::launch::async, [=] {
            worksAhead = true;
            return prepare();
        });
    } catch (const std::system_error &) { // no thread is left: it is prepared when its turn comes
        return std::async(std::launch::deferred, prepare);
    }
}

// Failures that every further page would meet as well: they concern files of ours, or the engine.
bool ends_all(ZOVERR code)
{
    return code < ZOV_NO_MEMORY || (code >= ZOV_MODULE_NOT_FOUND && code <= ZOV_NOT_LOADED) ||
           code == ZOV_TXT_RESULT_FILE;
}

// The next pages are prepared side by side while this one is recognised, and the library begins with their letters.
class PagesAhead {
public:
    PagesAhead(const char *file, const Work &work, PagesInTurn &pages, size_t most)
        : file_(file), work_(work), turns_(pages), most_(most)
    {
    }
    ~PagesAhead()
    {
        for (auto &[number, page] : pages_)
            if (const HIMG image = page.get().image)
                ZovFreeImg(image);
    }

    // The number of the next page, or 0 when none is left.
    int take(Page &page)
    {
        int number;
        if (pages_.empty()) {
            number = turns_.take();
            if (!number)
                return 0;
            page = prepare_page(file_, number - 1, work_);
        } else {
            number = pages_.front().first;
            page = pages_.front().second.get();
            pages_.pop_front();
        }
        IMG_INFO info{};
        lastIsSmall_ = page.image && ZovGetImgInfo(page.image, &info) == ZOV_OK && info.bitsPerPixel == 1;
        go_on();
        return number;
    }

private:
    void go_on()
    {
        while (pages_.size() < (lastIsSmall_ ? 2 * most_ : most_) && !stopSignal) {
            const int number = turns_.take();
            if (!number)
                return;
            pages_.emplace_back(number, prepare_ahead(file_, number - 1, work_));
            lastIsSmall_ = lastIsSmall_ && (pages_.size() <= most_ || is_small(number)); // to ask the file takes time
        }
    }
    bool is_small(int number) const
    {
        IMG_INFO page{};
        int32_t format = 0, paletted = 0;
        return ZovGetImgFilePageInfo(file_, number - 1, &page, &format, &paletted) == ZOV_OK && page.bitsPerPixel == 1;
    }

    const char *const file_;
    const Work &work_;
    PagesInTurn &turns_;
    const size_t most_; // grey pages take some 20 MB each; of black-and-white ones, with 5, it may be twice as many
    std::deque<std::pair<int, std::future<Page>>> pages_;
    bool lastIsSmall_ = false;
};

PageOutcome read_page(const Page &page, const std::string &result)
{
    std::error_code ignored;
    fs::remove(result, ignored); // of a process that died while it wrote
    PageOutcome outcome;
    ZOVERR code = page.code;
    if (code == ZOV_OK)
        code = read_text(page.image, page.located, result.c_str());
    outcome.withText = code == ZOV_OK;
    if (code == ZOV_OK || code == ZOV_OCR_NO_TEXT || code == ZOV_OCR_NO_ZONES)
        code = page.damage;
    outcome.damaged = code != ZOV_OK;
    outcome.lacksMemory = code == ZOV_NO_MEMORY;
    outcome.endsAll = code != page.damage && ends_all(code);
    if (outcome.damaged)
        std::snprintf(outcome.reason, sizeof outcome.reason, "%s.%s", reason(code).c_str(), advice(code));
    return outcome;
}

// The document as far as it is read.
class Document {
public:
    Document(const char *file, const Work &work, PagesInTurn &pages) : file_(file), work_(work), pages_(pages) {}

    // Adds the pages that are read to the result file, and tells their damages, in their order.
    void go_on()
    {
        clear_progress();
        for (; !ended && next_ <= pages_.last() && pages_.is_read(next_); ++next_) {
            const PageOutcome &page = pages_.outcome(next_);
            withText += page.withText;
            damaged += page.damaged;
            if (page.damaged)
                std::fprintf(stderr, "Page %d of %s: %s\n", next_, file_, page.reason);
            ended = page.endsAll || !add_result();
            if (ended)
                pages_.end_at(next_);
        }
    }
    bool is_complete() const { return next_ > pages_.last(); }

    int withText = 0, damaged = 0;
    bool ended = false; // before the last page

private:
    bool add_result()
    {
        const std::string result = work_.result(next_);
        std::ifstream from(result, std::ios::binary);
        std::ofstream all(work_.result(), std::ios::binary | std::ios::app);
        std::array<char, 1 << 16> part; // a whole file at once would not tell that the disk was full half way
        while (all && (from.read(part.data(), part.size()) || from.gcount() > 0))
            all.write(part.data(), from.gcount());
        if (!all.flush()) {
            std::fprintf(stderr, "%s: %s\n", work_.result().c_str(), std::strerror(errno));
            return false;
        }
        std::error_code ignored;
        fs::remove(result, ignored);
        return true;
    }

    const char *const file_;
    const Work &work_;
    PagesInTurn &pages_;
    int next_ = 1;
};

// `later`: who lacks memory for a page leaves it to be read once more, when nobody else works.
template <class AfterEach>
void read_pages(const char *file, const Work &work, PagesInTurn &pages, size_t most_ahead, bool later,
                const AfterEach &after_each)
{
    PagesAhead ahead(file, work, pages, most_ahead);
    Page page;
    while (const int number = ahead.take(page)) {
        const PageOutcome outcome = read_page(page, work.result(number));
        if (page.image)
            ZovFreeImg(page.image);
        if (stopSignal)
            return;
        if (later && outcome.lacksMemory)
            continue;
        pages.set_read(number, outcome);
        after_each();
    }
}

// Those of a program that is told to stop meanwhile stop with it.
void wait_for(std::deque<HelpingProcess> &helpers)
{
    constexpr std::chrono::milliseconds STEP(5);
    const auto is_at_work = [](HelpingProcess &helper) { return !helper.has_ended(); };
    for (bool told = false; std::any_of(helpers.begin(), helpers.end(), is_at_work); std::this_thread::sleep_for(STEP))
        if (stopSignal && !std::exchange(told, true))
            for (const HelpingProcess &helper : helpers)
                helper.stop();
}

Document read_document(const char *file, const Work &work, PagesInTurn &pages)
{
    const auto [processes, most_ahead] = pace_for(file, pages.last());
    std::deque<HelpingProcess> helpers;
    while (helpers.size() + 1 < processes)
        helpers.emplace_back([&] {
            onTerminal = false;
            read_pages(file, work, pages, most_ahead, true, [] {});
        });

    Document document(file, work, pages);
    const auto go_on = [&document] { document.go_on(); };
    read_pages(file, work, pages, most_ahead, true, go_on);
    wait_for(helpers);
    document.go_on();
    if (!document.is_complete() && !document.ended) { // a process died, or lacked memory
        pages.take_again();
        read_pages(file, work, pages, 0, false, go_on);
    }
    return document;
}

int cannot_write(const char *document, ZOVERR code)
{
    if (!stopSignal)
        std::fprintf(stderr, "%s cannot be written: %s.%s\n", document, reason(code).c_str(), advice(code));
    return 1;
}

int make_document(const char *file, const char *document, const char *format, const Work &work)
{
    ZOVERR code = ZovSetTextFormat(format);
    if (code != ZOV_OK) // before minutes are spent on the pages
        return cannot_write(document, code);
    int count = 0;
    code = ZovGetImgFilePageCount(file, &count);
    if (code != ZOV_OK) {
        std::fprintf(stderr, "%s cannot be read as an image: %s.%s\n", file, reason(code).c_str(), advice(code));
        return 1;
    }
    PagesInTurn &turns = *new PagesInTurn(count); // the library asks for progress until the program ends
    allPages = &turns;
    const Document pages = read_document(file, work, turns);
    if (pages.ended || stopSignal)
        return 1;
    if (pages.withText == 0) {
        std::fprintf(stderr, "%s in %s; no document was written.\n",
                     pages.damaged ? "No text could be read" : "There is no text", file);
        return 1;
    }
    code = ZovConvert2Doc(work.result().c_str(), document);
    clear_progress();
    if (code == ZOV_TXT_PICTURE) {
        std::fprintf(stderr, "%s lacks pictures that could not be loaded again.\n", document);
        return 1;
    }
    if (code != ZOV_OK)
        return cannot_write(document, code);
    if (pages.damaged)
        std::fprintf(stderr, "%s holds what could be read.\n", document);
    return pages.damaged != 0;
}

int run(const char *image, const char *document, const char *format, const char *languages)
{
    const WorkFolder folder;
    if (folder.path().empty()) {
        std::perror("There is no place for temporary files");
        return 1;
    }
    if (!start_library() || !choose_languages(languages))
        return 1;
    return make_document(image, document, format, {folder.path()});
}

} // namespace

int main(int argc, char **argv)
{
    if (argc == 2 && (std::strcmp(argv[1], "--help") == 0 || std::strcmp(argv[1], "-h") == 0)) {
        std::fputs(USAGE, stdout);
        return 0;
    }
    const char *languages = "english";
    if (argc > 2 && std::strcmp(argv[1], "-l") == 0) {
        languages = argv[2];
        argc -= 2;
        argv += 2;
    }
    const char *format = argc == 3 ? format_for(argv[2]) : nullptr;
    if (argc == 3 && !format)
        std::fprintf(stderr, "%s: unknown kind of document.\n", argv[2]);
    if (!format) {
        std::fputs(USAGE, stderr);
        return 2;
    }
    const std::string image = on_disk(argv[1]), document = on_disk(argv[2]);
    if (!check_files(image.c_str(), document.c_str()))
        return 1;
    keep_heaps();
    onTerminal = isatty(STDERR_FILENO);
    stop_on_signals();
    const int status = run(image.c_str(), document.c_str(), format, languages);
    ZovQuit();
    if (stopSignal) {
        std::signal(stopSignal, SIG_DFL);
        std::raise(stopSignal); // whoever waits for this program sees what ended it
    }
    return status;
}
