// Creating, opening and closing compound files: one is open once in a process, and other programs stay out meanwhile.
#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <map>
#include <mutex>
#include <thread>
#include <utility>

#include "FileMan/Compound/cfb.h"
#include "FileMan/Compound/content.h"
#include "Platform/files.h"
#include "Platform/forks.h"
#include "Platform/locks.h"
#include "Platform/successor.h"

namespace cfb {

namespace {

// Files that are open in this process, so that nobody changes one behind another's back. An entry without its file means
// that somebody is just opening or closing it.
class OpenFiles {
public:
    static OpenFiles &all()
    {
        static OpenFiles &files = *new OpenFiles;
        return files;
    }

    // Null: it is the caller's now, until he calls leave().
    std::shared_ptr<File> enter(platform::FileId id)
    {
        std::unique_lock<platform::Mutex> lock(mutex_);
        std::shared_ptr<File> file;
        changed_.wait(lock, [&] {
            const auto [entry, isNew] = files_.try_emplace(id);
            file = entry->second.lock();
            return isNew || file;
        });
        return file;
    }
    std::shared_ptr<File> find(platform::FileId id)
    {
        const std::lock_guard lock(mutex_);
        const auto entry = files_.find(id);
        return entry == files_.end() ? nullptr : entry->second.lock();
    }
    void show(platform::FileId id, const std::shared_ptr<File> &file)
    {
        const std::lock_guard lock(mutex_);
        files_[id] = file;
        changed_.notify_all();
    }
    void leave(platform::FileId id)
    {
        const std::lock_guard lock(mutex_);
        files_.erase(id);
        changed_.notify_all();
    }

private:
    // A child has none of them open; other programs do.
    OpenFiles()
    {
        platform::in_every_child([] { all().files_.clear(); });
    }

    platform::WholeMutex mutex_;
    platform::Condition changed_;
    std::map<platform::FileId, std::weak_ptr<File>> files_;
};

// The caller's turn with a file that nobody has open.
struct Turn {
    std::optional<platform::FileId> id;
    ~Turn()
    {
        if (id)
            OpenFiles::all().leave(*id);
    }
};

bool begins_as_compound(int file)
{
    uint8_t start[8];
    size_t done = 0;
    return platform::read_file(file, start, sizeof start, 0, done) && done == sizeof start &&
           !std::memcmp(start, "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1", sizeof start);
}

// Closed unless it is taken.
struct OpenedFile {
    int file;
    ~OpenedFile()
    {
        if (file < 0)
            return;
        platform::unlock_file(file); // a program that is being started may have a copy
        platform::close_file(file);
    }
    int take() { return std::exchange(file, -1); }
};

[[noreturn]] void fail_to_replace()
{
    const int reason = errno;
    throw Error{reason == EWOULDBLOCK                                     ? Failure::BUSY
                : reason == ENOENT || reason == ENOTDIR                   ? Failure::NOT_FOUND
                : reason == ENOSPC || reason == EDQUOT || reason == EFBIG ? Failure::DISK_FULL
                                                                          : Failure::ACCESS};
}

} // namespace

File::File(std::unique_ptr<Content> content) : content_(std::move(content)) {}

// Whoever opens the file next waits until it is closed. In a forked child it lies as another thread may have left it, half
// changed.
File::~File()
{
    if (!maker_.is_here()) {
        static_cast<void>(content_.release());
        return;
    }
    content_.reset();
    if (id_)
        OpenFiles::all().leave(*id_);
}

std::shared_ptr<File> File::create(const std::string &path)
{
    platform::Successor next(path);
    if (!next.begin())
        fail_to_replace();
    OpenedFile opened{platform::open_file(next.name(), platform::Open::READ_WRITE, false)};
    if (opened.file < 0 || !platform::try_lock_file(opened.file))
        throw Error{Failure::ACCESS};
    const platform::FileId id = platform::file_id(opened.file);
    OpenFiles::all().enter(id);
    Turn turn{id};
    auto content = std::make_unique<Content>(opened.take(), true);
    content->make_new();
    content->commit();
    if (!next.take_place())
        fail_to_replace();
    if (platform::file_id(path) != id) { // the old file had to stay, with a new content
        content.reset();
        return open(path);
    }
    std::shared_ptr<File> file(new File(std::move(content)));
    file->id_ = std::exchange(turn.id, std::nullopt);
    OpenFiles::all().show(id, file);
    return file;
}

std::shared_ptr<File> File::open(const std::string &path, Use use, bool waits)
{
    constexpr std::chrono::milliseconds PAUSE(10), LONGEST_WAIT(1000);
    for (auto waited = PAUSE * 0;;) {
        bool writable = use != Use::SHARE;
        OpenedFile opened{writable ? platform::open_file(path, platform::Open::READ_WRITE, false) : -1};
        const bool isProtected = writable && opened.file < 0;
        if (opened.file < 0) {
            writable = false;
            opened.file = platform::open_file(path, platform::Open::READ, false);
        }
        if (opened.file < 0)
            throw Error{platform::can_access(path, platform::EXISTS) ? Failure::ACCESS : Failure::NOT_FOUND};
        const platform::FileId id = platform::file_id(opened.file);
        if (std::shared_ptr<File> file = OpenFiles::all().enter(id)) {
            if (use == Use::WRITE && file->isProtected_)
                throw Error{Failure::ACCESS};
            if (use != Use::WRITE || !file->isShared_)
                return file;
            file.reset();
            if (!waits || waited > LONGEST_WAIT)
                throw Error{Failure::BUSY};
            std::this_thread::sleep_for(PAUSE); // until those here who share it have read
            waited += PAUSE;
            continue;
        }
        Turn turn{id};
        if (!begins_as_compound(opened.file))
            throw Error{Failure::FOREIGN};
        if (use == Use::WRITE && isProtected)
            throw Error{Failure::ACCESS};
        const bool isShared = use == Use::SHARE;
        const auto lock = isShared ? waits ? platform::share_file_soon : platform::try_share_file
                          : waits  ? platform::lock_file_soon
                                   : platform::try_lock_file;
        if (!lock(opened.file))
            throw Error{Failure::BUSY};
        if (platform::file_id(path) != id) // another file came in its place meanwhile
            continue;
        auto content = std::make_unique<Content>(opened.take(), writable);
        content->load();
        std::shared_ptr<File> file(new File(std::move(content)));
        file->isShared_ = isShared;
        file->isProtected_ = isProtected;
        file->id_ = std::exchange(turn.id, std::nullopt);
        OpenFiles::all().show(id, file);
        return file;
    }
}

// Another program may write meanwhile. It leaves the last state and the one before it alone, so that two looks which
// show the same have seen one of them.
std::shared_ptr<File> File::look(const std::string &path)
{
    constexpr int MOST_LOOKS = 100;
    std::unique_ptr<Content> last;
    for (int looks = 1;; ++looks) {
        OpenedFile opened{platform::open_file(path, platform::Open::READ, false)};
        if (opened.file < 0)
            throw Error{platform::can_access(path, platform::EXISTS) ? Failure::ACCESS : Failure::NOT_FOUND};
        if (std::shared_ptr<File> file = OpenFiles::all().find(platform::file_id(opened.file)))
            return file;
        const bool isQuiet = platform::try_share_file(opened.file);
        auto content = std::make_unique<Content>(opened.take(), false);
        try {
            content->load();
            if (isQuiet || (last && last->is_same(*content)))
                return std::shared_ptr<File>(new File(std::move(content)));
            last = std::move(content);
        } catch (const Error &) {
            if (isQuiet || looks >= MOST_LOOKS)
                throw;
        }
        if (looks >= MOST_LOOKS)
            throw Error{Failure::BUSY};
    }
}

bool File::is_compound(const std::string &path)
{
    const OpenedFile opened{platform::open_file(path, platform::Open::READ, false)};
    return opened.file >= 0 && begins_as_compound(opened.file);
}

Storage File::root()
{
    const ContentTurn content(*content_);
    return {shared_from_this(), content->root()};
}

bool File::writable() const { return ContentTurn(*content_)->writable(); }

void File::commit() { ContentTurn(*content_)->commit(); }

} // namespace cfb
