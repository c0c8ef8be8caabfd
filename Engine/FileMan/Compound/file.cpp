// Compound files: their elements, and what happens at a commit.
#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <map>
#include <mutex>
#include <thread>
#include <utility>

#include "FileMan/Compound/cfb.h"
#include "FileMan/Compound/directory.h"
#include "Platform/files.h"
#include "Platform/forks.h"
#include "Platform/locks.h"
#include "Platform/successor.h"

namespace cfb {

namespace {

constexpr uint64_t SMALL_LIMIT = 4096; // shorter streams share sectors
constexpr size_t LONGEST_NAME = 31;

[[noreturn]] void fail(Failure failure) { throw Error{failure}; }

std::u16string checked_name(std::u16string_view name)
{
    if (name.empty() || name.size() > LONGEST_NAME || name.find_first_of(u"/\\:!") != name.npos ||
        name.find(u'\0') != name.npos)
        fail(Failure::NAME);
    return std::u16string(name);
}

uint64_t time_now()
{
    constexpr uint64_t FROM_1601_TO_1970 = 11644473600; // seconds
    using Ticks = std::chrono::duration<uint64_t, std::ratio<1, 10000000>>;
    return std::chrono::duration_cast<Ticks>(std::chrono::system_clock::now().time_since_epoch()).count() +
           FROM_1601_TO_1970 * 10000000;
}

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
    fail(reason == EWOULDBLOCK                                     ? Failure::BUSY
         : reason == ENOSPC || reason == EDQUOT || reason == EFBIG ? Failure::DISK_FULL
                                                                   : Failure::ACCESS);
}

} // namespace

struct File::State {
    State(int file, bool writable) : sectors(file, writable), small(sectors), directory(sectors) {}

    void make_new()
    {
        sectors.make_new();
        directory.make_new();
        changed = chainsAreChecked = true;
    }

    void load()
    {
        const Roots roots = sectors.load();
        uint32_t smallData = 0;
        uint64_t smallBytes = 0;
        directory.load(roots.directory, smallData, smallBytes);
        small.load(roots.smallTable, roots.smallTableSectors, smallData, smallBytes);
    }

    bool chains_are_apart()
    {
        try {
            std::vector<bool> used, usedPieces;
            const auto take = [](std::vector<bool> &marks, const Chain &chain) {
                for (uint32_t at : chain) {
                    if (marks.size() <= at)
                        marks.resize(at + 1);
                    if (marks[at])
                        return false;
                    marks[at] = true;
                }
                return true;
            };
            if (!take(used, directory.chain()) || !take(used, small.table_chain()) || !take(used, small.data_chain()))
                return false;
            for (const auto &node : directory.nodes())
                if (node && node->type == Node::STREAM && !take(is_small(*node) ? usedPieces : used, chain_of(*node)))
                    return false;
            return true;
        } catch (const Error &) {
            return false;
        }
    }

    static bool is_small(const Node &stream) { return stream.size < SMALL_LIMIT; }

    Chain &chain_of(Node &stream)
    {
        if (!stream.chainIsKnown) {
            if (stream.size > sectors.bytes())
                fail(Failure::DAMAGED);
            const uint64_t sector = sectors.sector_size(), wanted = (stream.size + sector - 1) / sector;
            stream.chain =
                is_small(stream) ? small.chain(stream.first, stream.size) : sectors.chain(stream.first, wanted);
            if (!is_small(stream) && stream.chain.size() < wanted)
                fail(Failure::DAMAGED);
            stream.chainIsKnown = true;
        }
        return stream.chain;
    }

    // With how many elements in it, when it goes.
    void start_change(Node &element, size_t elements = 1)
    {
        if (!chainsAreChecked && !chains_are_apart())
            sectors.forbid_writing(); // a change to one stream would spoil another
        chainsAreChecked = true;
        if (!sectors.writable())
            fail(Failure::ACCESS);
        directory.touch(element);
        sectors.set_aside(directory.most_sectors(elements) + small.most_table_sectors());
        changed = true;
    }

    void read(Node &stream, uint64_t position, void *buffer, size_t count)
    {
        if (is_small(stream))
            small.read(chain_of(stream), position, buffer, count);
        else
            sectors.read(chain_of(stream), position, buffer, count);
    }

    void write(Node &stream, uint64_t position, const void *data, size_t count)
    {
        write(chain_of(stream), is_small(stream), position, data, count);
    }

    void resize(Chain &chain, bool isSmall, uint64_t size)
    {
        if (isSmall)
            small.resize(chain, size);
        else
            sectors.resize(chain, size);
    }

    void write(Chain &chain, bool isSmall, uint64_t position, const void *data, size_t count)
    {
        if (isSmall)
            small.write(chain, position, data, count);
        else
            sectors.write(chain, position, data, count);
    }

    // What a full disk does not take is given back, so that it stops nobody else.
    template <class Work>
    void change(Node &stream, const Work &work)
    {
        chain_of(stream);
        start_change(stream);
        const uint64_t before = stream.size;
        try {
            work();
        } catch (...) {
            if (stream.size > before)
                try {
                    resize(stream, before);
                } catch (const Error &) { // the first failure is told
                }
            throw;
        }
    }

    // New bytes are zeros, but for those from `written` on, which the caller is about to write. The chain stays as it is
    // when they do not fit on the disk.
    void resize(Chain &chain, bool isSmall, uint64_t before, uint64_t size, uint64_t written)
    {
        static constexpr char ZEROS[65536] = {};
        try {
            resize(chain, isSmall, size);
            for (uint64_t at = before, end = std::min(size, written); at < end;) {
                const size_t part = size_t(std::min<uint64_t>(sizeof ZEROS, end - at));
                write(chain, isSmall, at, ZEROS, part);
                at += part;
            }
        } catch (...) {
            resize(chain, isSmall, before);
            throw;
        }
    }

    void resize(Node &stream, uint64_t size, uint64_t written = UINT64_MAX)
    {
        Chain &chain = chain_of(stream);
        const bool wasSmall = is_small(stream), becomesSmall = size < SMALL_LIMIT;
        if (wasSmall == becomesSmall) {
            resize(chain, wasSmall, stream.size, size, written);
        } else { // between the common stream and sectors of its own, with what stays
            std::vector<char> content(size_t(std::min(stream.size, size)));
            read(stream, 0, content.data(), content.size());
            Chain moved;
            try {
                resize(moved, becomesSmall, content.size());
                write(moved, becomesSmall, 0, content.data(), content.size());
                resize(moved, becomesSmall, content.size(), size, written);
            } catch (...) {
                resize(moved, becomesSmall, 0);
                throw;
            }
            resize(chain, wasSmall, 0);
            chain = std::move(moved);
        }
        stream.size = size;
    }

    void destroy(Node &node)
    {
        while (!node.children.empty())
            destroy(*node.children.begin()->second);
        if (node.type == Node::STREAM) {
            if (is_small(node))
                small.resize(chain_of(node), 0);
            else
                sectors.resize(chain_of(node), 0);
            node.size = 0;
        }
        node.parent->modified = time_now();
        directory.touch(*node.parent);
        directory.remove(node);
    }

    std::shared_ptr<Node> create(Node &parent, std::u16string name, Node::Type type)
    {
        start_change(parent);
        if (parent.children.count(capitals(name)))
            fail(Failure::EXISTS);
        auto node = std::make_shared<Node>();
        node->name = std::move(name);
        node->type = type;
        const uint64_t now = time_now();
        if (type == Node::STORAGE)
            node->created = node->modified = now;
        directory.add(parent, node);
        parent.modified = now;
        directory.touch(parent);
        return node;
    }

    void commit()
    {
        if (!changed)
            return;
        sectors.begin_commit();
        small.settle();
        directory.settle(small);
        sectors.commit({directory.first(), directory.sector_count(), small.table(), small.table_sectors()});
        changed = false;
    }

    platform::RecursiveMutex mutex;
    Sectors sectors;
    SmallStreams small;
    Directory directory;
    bool changed = false;
    bool chainsAreChecked = false;
};

namespace {

bool is_alive(const Node &node) { return node.type == Node::ROOT || node.parent; }

Node &alive(const std::shared_ptr<Node> &node)
{
    if (!is_alive(*node))
        fail(Failure::DESTROYED);
    return *node;
}

std::shared_ptr<Node> child_of(const Node &storage, std::u16string_view name)
{
    const auto found = storage.children.find(capitals(name));
    return found == storage.children.end() ? nullptr : found->second;
}

Entry entry_of(const Node &node) { return {node.name, node.is_storage(), node.size, node.created, node.modified}; }

size_t elements_in(const Node &node)
{
    size_t count = 1;
    for (const auto &child : node.children)
        count += elements_in(*child.second);
    return count;
}

bool lies_in(const Node *node, const Node *storage)
{
    while (node && node != storage)
        node = node->parent;
    return node;
}

} // namespace

// ---- files ----

File::File(std::unique_ptr<State> state) : state_(std::move(state)) {}

// Whoever opens the file next waits until it is closed. In a forked child it lies as another thread may have left it, half
// changed.
File::~File()
{
    if (!maker_.is_here()) {
        static_cast<void>(state_.release());
        return;
    }
    state_.reset();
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
        fail(Failure::ACCESS);
    const platform::FileId id = platform::file_id(opened.file);
    OpenFiles::all().enter(id);
    Turn turn{id};
    auto state = std::make_unique<State>(opened.take(), true);
    state->make_new();
    state->commit();
    if (!next.take_place())
        fail_to_replace();
    if (platform::file_id(path) != id) { // the old file had to stay, with a new content
        state.reset();
        return open(path);
    }
    std::shared_ptr<File> file(new File(std::move(state)));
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
            fail(platform::can_access(path, platform::EXISTS) ? Failure::ACCESS : Failure::NOT_FOUND);
        const platform::FileId id = platform::file_id(opened.file);
        if (std::shared_ptr<File> file = OpenFiles::all().enter(id)) {
            if (use == Use::WRITE && file->isProtected_)
                fail(Failure::ACCESS);
            if (use != Use::WRITE || !file->isShared_)
                return file;
            file.reset();
            if (!waits || waited > LONGEST_WAIT)
                fail(Failure::BUSY);
            std::this_thread::sleep_for(PAUSE); // until those here who share it have read
            waited += PAUSE;
            continue;
        }
        Turn turn{id};
        if (!begins_as_compound(opened.file))
            fail(Failure::FOREIGN);
        if (use == Use::WRITE && isProtected)
            fail(Failure::ACCESS);
        const bool isShared = use == Use::SHARE;
        const auto lock = isShared ? waits ? platform::share_file_soon : platform::try_share_file
                          : waits  ? platform::lock_file_soon
                                   : platform::try_lock_file;
        if (!lock(opened.file))
            fail(Failure::BUSY);
        if (platform::file_id(path) != id) // another file came in its place meanwhile
            continue;
        auto state = std::make_unique<State>(opened.take(), writable);
        state->load();
        std::shared_ptr<File> file(new File(std::move(state)));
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
    std::unique_ptr<State> last;
    for (int looks = 1;; ++looks) {
        OpenedFile opened{platform::open_file(path, platform::Open::READ, false)};
        if (opened.file < 0)
            fail(platform::can_access(path, platform::EXISTS) ? Failure::ACCESS : Failure::NOT_FOUND);
        if (std::shared_ptr<File> file = OpenFiles::all().find(platform::file_id(opened.file)))
            return file;
        const bool isQuiet = platform::try_share_file(opened.file);
        auto state = std::make_unique<State>(opened.take(), false);
        try {
            state->load();
            if (isQuiet || (last && last->directory.is_same(state->directory)))
                return std::shared_ptr<File>(new File(std::move(state)));
            last = std::move(state);
        } catch (const Error &) {
            if (isQuiet || looks >= MOST_LOOKS)
                throw;
        }
        if (looks >= MOST_LOOKS)
            fail(Failure::BUSY);
    }
}

bool File::is_compound(const std::string &path)
{
    const OpenedFile opened{platform::open_file(path, platform::Open::READ, false)};
    return opened.file >= 0 && begins_as_compound(opened.file);
}

Storage File::root()
{
    std::lock_guard lock(state_->mutex);
    return {shared_from_this(), state_->directory.root()};
}

bool File::writable() const { return state_->sectors.writable(); }

void File::commit()
{
    std::lock_guard lock(state_->mutex);
    state_->commit();
}

// ---- streams ----

size_t Stream::read(uint64_t position, void *buffer, size_t count) const
{
    std::lock_guard lock(file_->state_->mutex);
    Node &node = alive(node_);
    if (position >= node.size)
        return 0;
    count = size_t(std::min<uint64_t>(count, node.size - position));
    file_->state_->read(node, position, buffer, count);
    return count;
}

void Stream::write(uint64_t position, const void *data, size_t count)
{
    std::lock_guard lock(file_->state_->mutex);
    File::State &state = *file_->state_;
    Node &node = alive(node_);
    state.change(node, [&] {
        if (count && position + count > node.size)
            state.resize(node, position + count, position);
        if (count)
            state.write(node, position, data, count);
    });
}

uint64_t Stream::size() const
{
    std::lock_guard lock(file_->state_->mutex);
    Node &node = alive(node_);
    file_->state_->chain_of(node); // no size is told that the file cannot hold
    return node.size;
}

void Stream::resize(uint64_t size)
{
    std::lock_guard lock(file_->state_->mutex);
    Node &node = alive(node_);
    file_->state_->change(node, [&] { file_->state_->resize(node, size); });
}

// ---- storages ----

std::optional<Entry> Storage::find(std::u16string_view name) const
{
    std::lock_guard lock(file_->state_->mutex);
    const std::shared_ptr<Node> child = child_of(alive(node_), name);
    return child ? std::optional(entry_of(*child)) : std::nullopt;
}

std::vector<Entry> Storage::list() const
{
    std::lock_guard lock(file_->state_->mutex);
    std::vector<Entry> entries;
    for (const auto &child : alive(node_).children)
        entries.push_back(entry_of(*child.second));
    return entries;
}

Storage Storage::storage(std::u16string_view name) const
{
    std::lock_guard lock(file_->state_->mutex);
    std::shared_ptr<Node> child = child_of(alive(node_), name);
    if (!child || !child->is_storage())
        fail(Failure::NOT_FOUND);
    return {file_, std::move(child)};
}

Stream Storage::stream(std::u16string_view name) const
{
    std::lock_guard lock(file_->state_->mutex);
    std::shared_ptr<Node> child = child_of(alive(node_), name);
    if (!child || child->is_storage())
        fail(Failure::NOT_FOUND);
    return {file_, std::move(child)};
}

Storage Storage::create_storage(std::u16string_view name)
{
    std::lock_guard lock(file_->state_->mutex);
    return {file_, file_->state_->create(alive(node_), checked_name(name), Node::STORAGE)};
}

Stream Storage::create_stream(std::u16string_view name)
{
    std::lock_guard lock(file_->state_->mutex);
    return {file_, file_->state_->create(alive(node_), checked_name(name), Node::STREAM)};
}

void Storage::destroy(std::u16string_view name)
{
    std::lock_guard lock(file_->state_->mutex);
    const std::shared_ptr<Node> child = child_of(alive(node_), name);
    if (!child)
        fail(Failure::NOT_FOUND);
    file_->state_->start_change(*child, elements_in(*child));
    file_->state_->destroy(*child);
}

void Storage::rename(std::u16string_view name, std::u16string_view newName)
{
    std::lock_guard lock(file_->state_->mutex);
    Node &node = alive(node_);
    const std::shared_ptr<Node> child = child_of(node, name), other = child_of(node, newName);
    if (!child)
        fail(Failure::NOT_FOUND);
    if (other && other != child)
        fail(Failure::EXISTS);
    std::u16string checked = checked_name(newName);
    file_->state_->start_change(*child);
    file_->state_->directory.move(*child, node, std::move(checked));
}

void Storage::empty()
{
    std::lock_guard lock(file_->state_->mutex);
    Node &node = alive(node_);
    file_->state_->start_change(node, elements_in(node));
    while (!node.children.empty())
        file_->state_->destroy(*node.children.begin()->second);
}

void Storage::copy_element(std::u16string_view name, Storage &target, std::u16string_view newName) const
{
    const std::optional<Entry> entry = find(name);
    if (!entry)
        fail(Failure::NOT_FOUND);
    if (entry->isStorage) {
        const Storage from = storage(name);
        if (lies_in(target.node_.get(), from.node_.get()))
            fail(Failure::ACCESS);
        const std::optional<Entry> there = target.find(newName);
        if (there && !there->isStorage)
            fail(Failure::EXISTS);
        Storage to = there ? target.storage(newName) : target.create_storage(newName);
        from.copy_to(to);
        return;
    }
    const Stream from = stream(name);
    if (const std::optional<Entry> there = target.find(newName)) {
        if (there->isStorage)
            fail(Failure::EXISTS);
        if (target.stream(newName).node_ == from.node_)
            return;
        target.destroy(newName);
    }
    Stream to = target.create_stream(newName);
    std::vector<char> part(size_t(std::min<uint64_t>(from.size(), 1 << 20)));
    for (uint64_t at = 0; const size_t count = from.read(at, part.data(), part.size()); at += count)
        to.write(at, part.data(), count);
}

void Storage::copy_to(Storage &target) const
{
    if (lies_in(target.node_.get(), node_.get()))
        fail(Failure::ACCESS);
    for (const Entry &entry : list())
        copy_element(entry.name, target, entry.name);
    target.take_class_of(*this);
}

void Storage::take_class_of(const Storage &other)
{
    std::unique_lock lock(other.file_->state_->mutex);
    const Node &from = alive(other.node_);
    const std::array<uint8_t, 16> classId = from.classId;
    const uint32_t stateBits = from.stateBits;
    lock.unlock();
    if (!stateBits && classId == std::array<uint8_t, 16>{})
        return;
    const std::lock_guard ours(file_->state_->mutex);
    Node &to = alive(node_);
    if (to.classId == classId && to.stateBits == stateBits)
        return;
    file_->state_->start_change(to);
    to.classId = classId;
    to.stateBits = stateBits;
}

void Storage::move_element(std::u16string_view name, Storage &target, std::u16string_view newName)
{
    if (target.file_ == file_) {
        std::lock_guard lock(file_->state_->mutex);
        Node &to = alive(target.node_);
        const std::shared_ptr<Node> child = child_of(alive(node_), name), other = child_of(to, newName);
        if (!child)
            fail(Failure::NOT_FOUND);
        if (lies_in(&to, child.get()))
            fail(Failure::ACCESS);
        if (other && other != child)
            fail(Failure::EXISTS);
        std::u16string checked = checked_name(newName);
        file_->state_->start_change(to);
        file_->state_->start_change(*child);
        file_->state_->directory.move(*child, to, std::move(checked));
        return;
    }
    if (target.find(newName))
        fail(Failure::EXISTS);
    copy_element(name, target, newName);
    target.file_->commit(); // before the source goes
    destroy(name);
}

} // namespace cfb
