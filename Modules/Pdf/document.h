// An open document: the program qv-pdf reads it, and this side asks.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "Platform/locks.h"
#include "process.h"
#include "scan_on_page.h"
#include "source.h"

struct TextFont {
    char name[124];
    int32_t embedded;
};

// A letter as the program finds it; pixels at 300 dpi.
struct TextLetter {
    uint32_t character; // Unicode
    RECT box;           // around the ink
    RECT cell;          // the room that the font gives it
    float size;         // points
    int32_t font;       // its place among the fonts
    int32_t turn;       // quarter turns of the text
    int32_t end;        // 1 a word's last letter, 2 with a space behind it
};

struct PageText {
    std::vector<TextFont> fonts;
    std::vector<TextLetter> letters;
};

const std::string &program_path();

// Functions throw a tagZOVERR. One call at a time: hold the mutex.
class Document {
public:
    // `stop`, where there is one, is asked every 50 ms.
    using Stop = std::function<bool()>;

    explicit Document(const char *path);
    Document(const Document &) = delete;
    Document &operator=(const Document &) = delete;

    const FileState &state() const { return state_; }

    uint32_t page_count();
    // Begins a page, or goes on with the one that was begun last: all that is done for a page shares its time.
    // asScanned: one that is a black-and-white scan keeps its pixels; others have 300 dpi.
    SIZE start_page(uint32_t page, bool asScanned, bool goesOn, const Stop &stop);
    SIZE resolution() const { return resolution_; } // of that page
    // Draws some lines of that page, in colour with 3 samples a pixel and in grey with 1, and hands them out one by one,
    // until `take` has enough.
    void draw(int32_t top, int32_t lines, int32_t samples, const std::function<bool(const uint8_t *)> &take);
    PageText text(uint32_t page);

    platform::Mutex mutex;
    std::vector<LETTER> letters; // handed out last, and their fonts
    PageText lastText;

private:
    bool has_program() const { return program_ && !program_->ended(); }
    template <class Answer>
    void ask(int32_t what, uint32_t page, int32_t top, int32_t lines, Answer &answer);
    void receive(void *buffer, size_t size);
    child_process::Descriptor open_file() const;
    void start_program();
    void start_clock(const Stop &stop);
    Scan scan_on(uint32_t page, const Stop &stop);
    bool goes_on() const;

    const std::string path_;
    const FileState state_;
    child_process::Descriptor copy_; // of a file that has no name in the system
    child_process::LastingDescriptor pixels_;
    std::unique_ptr<child_process::ChildProcess> program_;
    uint32_t pages_ = 0;
    std::vector<Scan> scans_; // on some pages, the first of which is
    uint32_t firstScan_ = 0;
    Stop stop_;
    std::chrono::milliseconds used_{};
    uint32_t page_ = UINT32_MAX;
    bool asScanned_ = false;
    SIZE size_{}, resolution_{};
};

// Open documents, for the entries. A document is free while nobody holds its mutex.
using DocumentLock = std::unique_lock<platform::Mutex>;
std::shared_ptr<Document> open_document(const char *path);
// One that is open already, when it is free; else a new one that goes with its last user.
std::shared_ptr<Document> borrow_document(const char *path, DocumentLock &lock);
std::shared_ptr<Document> find_document(const void *handle);
bool close_document(const void *handle);
void close_all_documents();
