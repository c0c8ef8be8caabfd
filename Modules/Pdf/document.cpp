#include "document.h"

#include <algorithm>
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include "Platform/locks.h"
#include "zovcore.h"
#include "zovfile.h"

namespace {

using std::chrono::milliseconds;

constexpr milliseconds MOST_TIME{50000}; // of the processor's, for one page
constexpr size_t MOST_MEMORY = size_t(4) << 30;
constexpr size_t MOST_LETTERS = 10000000, MOST_FONTS = 100000;

enum What : int32_t { PAGES = 1, SIZE_OF_PAGE = 2, DRAW = 3, TEXT = 4, DRAW_GREY = 5, SIZE_IN_STRIPS = 6 };

struct PagesAnswer {
    int32_t status, pages;
};
struct SizeAnswer {
    int32_t status, width, height, across, down;
};
struct DrawAnswer {
    int32_t status, stride;
};
struct TextAnswer {
    int32_t status, fonts, letters;
};

[[noreturn]] void refuse(int32_t status, tagZOVERR otherwise)
{
    constexpr int32_t LOCKED = 1, DAMAGED = 2;
    throw status == LOCKED ? ZOV_IMF_UNSUPPORTED : status == DAMAGED ? otherwise : ZOV_IMF_PAGE;
}

struct OpenDocuments {
    platform::Mutex mutex;
    std::vector<std::shared_ptr<Document>> list;
};

OpenDocuments &documents()
{
    static OpenDocuments &open = *new OpenDocuments; // threads may still read when the process ends
    return open;
}

std::string name_of(int file) { return "/proc/self/fd/" + std::to_string(file); }

} // namespace

const std::string &program_path()
{
    static const std::string path = [] {
        std::string folder(4096, '\0');
        ZovGetHomePath(folder.data(), folder.size());
        return folder.c_str() + std::string("qv-pdf");
    }();
    return path;
}

Document::Document(const char *path) : path_(path), state_(state_of(path))
{
    ZOVERR code = ZOV_OK;
    child_process::Descriptor source(open_source(path, code));
    if (source < 0)
        throw tagZOVERR(code);
    if (state_of(name_of(source).c_str()) != state_)
        copy_ = std::move(source);
    PagesAnswer answer;
    start_clock({});
    ask(PAGES, 0, 0, 0, answer);
    if (answer.status)
        refuse(answer.status, ZOV_IMF_READ);
    pages_ = uint32_t(std::max(answer.pages, 0));
}

child_process::Descriptor Document::open_file() const
{
    const std::string name = copy_ < 0 ? path_ : name_of(copy_);
    child_process::Descriptor file(open(name.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    if (file < 0 || (copy_ < 0 && state_of(name_of(file).c_str()) != state_))
        throw ZOV_IMF_NO_FILE;
    return file;
}

// With files of its own: a forked process shares the descriptors, and their positions, with its parent. Only the program
// keeps the document's file open, and not for long: a deleted one has its room on the disk until then.
void Document::start_program()
{
    const child_process::Descriptor source = open_file();
    pixels_ = child_process::Descriptor(memfd_create("page", MFD_CLOEXEC));
    if (pixels_ < 0)
        throw ZOV_IMF_NO_FILE;
    // Pages of 25 MB are filled in large steps of memory: that saves up to half of the time.
    const child_process::Program program{program_path(),    {},         {"GLIBC_TUNABLES=glibc.malloc.hugetlb=1"}, "/",
                                         {source, pixels_}, MOST_MEMORY};
    program_ = std::make_unique<child_process::ChildProcess>(program);
    if (program_->start_error())
        throw ZOV_MODULE_LOAD;
}

// A host that wants to stop, and a page that never ends, end the program.
bool Document::goes_on() const { return !(stop_ && stop_()) && program_->processor_time() - used_ < MOST_TIME; }

void Document::start_clock(const Stop &stop)
{
    if (!has_program()) // a page that failed, or somebody from outside, may have ended it
        start_program();
    stop_ = stop;
    used_ = program_->processor_time();
}

void Document::receive(void *buffer, size_t size)
{
    // Silent for so long without any work: the program was halted.
    constexpr milliseconds MOST_SILENCE{20000};
    milliseconds before = program_->processor_time();
    auto since = std::chrono::steady_clock::now();
    const auto alive = [&] {
        const milliseconds now = program_->processor_time();
        if (now != before) {
            before = now;
            since = std::chrono::steady_clock::now();
        }
        return goes_on() && std::chrono::steady_clock::now() - since < MOST_SILENCE;
    };
    if (size && !program_->receive(buffer, size, alive))
        throw ZOV_IMF_LINE;
}

template <class Answer>
void Document::ask(int32_t what, uint32_t page, int32_t top, int32_t lines, Answer &answer)
{
    const int32_t question[4] = {what, int32_t(page), top, lines};
    if (!program_->send(question, sizeof question, [this] { return goes_on(); }))
        throw ZOV_IMF_LINE;
    receive(&answer, sizeof answer);
}

uint32_t Document::page_count() { return pages_; }

// To begin with a list takes longer than most pages. Who has asked for some mostly wants the next ones, so it grows.
Scan Document::scan_on(uint32_t page, const Stop &stop)
{
    constexpr size_t MOST = 64; // pages
    if (page < firstScan_ || page - firstScan_ >= scans_.size()) {
        scans_ = scans_on_pages(open_file(), page, uint32_t(std::min(2 * scans_.size() + 1, MOST)), stop);
        firstScan_ = page;
    }
    return scans_[page - firstScan_];
}

SIZE Document::start_page(uint32_t page, bool asScanned, bool goesOn, const Stop &stop)
{
    if (goesOn && page == page_ && asScanned == asScanned_ && has_program()) {
        stop_ = stop;
        return size_;
    }
    page_ = UINT32_MAX;
    const Scan scan = asScanned ? scan_on(page, stop) : Scan{};
    const What what = scan.inStrips ? SIZE_IN_STRIPS : SIZE_OF_PAGE;
    SizeAnswer answer;
    start_clock(stop);
    try {
        ask(what, page, scan.width, scan.height, answer);
    } catch (tagZOVERR) { // it died while nobody asked
        start_program();
        used_ = {};
        ask(what, page, scan.width, scan.height, answer);
    }
    if (answer.status)
        refuse(answer.status, ZOV_IMF_LINE);
    page_ = page;
    asScanned_ = asScanned;
    size_ = {answer.width, answer.height};
    resolution_ = {answer.across, answer.down};
    return size_;
}

void Document::draw(int32_t top, int32_t lines, int32_t samples, const std::function<bool(const uint8_t *)> &take)
{
    DrawAnswer answer;
    ask(samples == 1 ? DRAW_GREY : DRAW, page_, top, lines, answer);
    if (answer.status)
        refuse(answer.status, ZOV_IMF_LINE);
    if (answer.stride <= 0 || answer.stride / samples < size_.cx)
        throw ZOV_IMF_LINE;
    // Read rather than mapped: the program could cut the file under our hands.
    constexpr int32_t LINES_AT_ONCE = 16;
    const size_t stride = size_t(answer.stride);
    std::vector<uint8_t> block(stride * LINES_AT_ONCE);
    for (int32_t y = 0; y < lines; y += LINES_AT_ONCE) {
        const int32_t count = std::min(LINES_AT_ONCE, lines - y);
        const size_t size = stride * size_t(count);
        if (pread(pixels_, block.data(), size, off_t(stride) * y) != ssize_t(size))
            throw ZOV_IMF_LINE;
        for (int32_t line = 0; line < count; ++line) {
            if (!take(block.data() + stride * size_t(line)))
                return;
        }
    }
}

PageText Document::text(uint32_t page)
{
    TextAnswer answer;
    start_page(page, false, false, {});
    ask(TEXT, page, 0, 0, answer);
    if (answer.status)
        refuse(answer.status, ZOV_IMF_LINE);
    PageText text;
    if (size_t(answer.fonts) > MOST_FONTS || size_t(answer.letters) > MOST_LETTERS)
        throw ZOV_IMF_READ;
    text.fonts.resize(size_t(answer.fonts));
    text.letters.resize(size_t(answer.letters));
    receive(text.fonts.data(), text.fonts.size() * sizeof(TextFont));
    receive(text.letters.data(), text.letters.size() * sizeof(TextLetter));
    for (TextFont &font : text.fonts)
        font.name[sizeof font.name - 1] = 0;
    for (const TextLetter &letter : text.letters) {
        if (letter.font < 0 || letter.font >= answer.fonts)
            throw ZOV_IMF_READ;
    }
    return text;
}

std::shared_ptr<Document> open_document(const char *path)
{
    auto document = std::make_shared<Document>(path);
    const std::lock_guard lock(documents().mutex);
    documents().list.push_back(document);
    return document;
}

std::shared_ptr<Document> borrow_document(const char *path, DocumentLock &lock)
{
    const FileState state = state_of(path);
    {
        const std::lock_guard list(documents().mutex);
        for (auto found = documents().list.rbegin(); found != documents().list.rend(); ++found) {
            if ((*found)->state() == state && (lock = DocumentLock((*found)->mutex, std::try_to_lock)))
                return *found;
        }
    }
    auto document = std::make_shared<Document>(path);
    lock = DocumentLock(document->mutex);
    return document;
}

std::shared_ptr<Document> find_document(const void *handle)
{
    const std::lock_guard lock(documents().mutex);
    for (const auto &document : documents().list) {
        if (document.get() == handle)
            return document;
    }
    return nullptr;
}

bool close_document(const void *handle)
{
    const std::shared_ptr<Document> document = find_document(handle); // ends outside the lock
    const std::lock_guard lock(documents().mutex);
    return std::erase(documents().list, document) > 0;
}

void close_all_documents()
{
    std::vector<std::shared_ptr<Document>> all;
    const std::lock_guard lock(documents().mutex);
    all.swap(documents().list);
}
