// Compound files: streams and storages (folders of streams) in one file that other programs read too.
//
//   std::shared_ptr<cfb::File> file = cfb::File::open("job.stg");     // or create(): an empty one takes the name
//   cfb::Stream page = file->root().create_stream(u"page 1");
//   page.write(0, data, size);
//   file->commit();                                                   // all changes since the last commit, or none
//
// Whatever happens to the program or the machine, the file shows the state of a commit: the last one, or the one
// before it when the last had not reached the disk yet. Nothing is written over what such a state needs (sectors.h).
//
// Failures are thrown as cfb::Error. Any thread may call at any time. A file is opened once in a process, and kept from
// other programs while it is open; its elements keep it open. Whoever finds it in use waits a second before he gives up.
// A forked child is another program, too: the objects that it has of its parent may only be destroyed there.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/files.h"
#include "Platform/forks.h"

namespace cfb {

enum class Failure {
    NOT_FOUND,
    EXISTS,
    ACCESS,  // no right to read or write, or a storage that would go into itself
    BUSY,    // another program has the file
    FOREIGN, // no compound file
    DAMAGED,
    NAME,      // of no letter, more than 31, or with one of / \ : !; or too many storages within each other
    DISK_FULL, // also past the 2 GB that the format holds
    READ,
    WRITE,
    DESTROYED, // the element is gone
};

struct Error {
    Failure failure;
};

struct Entry {
    std::u16string name;
    bool isStorage = false;
    uint64_t size = 0;                  // of a stream
    uint64_t created = 0, modified = 0; // of a storage: tenths of a microsecond since 1601, 0 unknown
};

// Names are the same when these are.
std::u16string capitals(std::u16string_view name);

class Content;
class File;
struct Node;

class Stream {
public:
    // Fewer bytes than asked for: the end of the stream.
    size_t read(uint64_t position, void *buffer, size_t count) const;
    // Grows the stream as far as needed; a gap is filled with zeros.
    void write(uint64_t position, const void *data, size_t count);
    uint64_t size() const;
    void resize(uint64_t size);

private:
    friend class Storage;
    Stream(std::shared_ptr<File> file, std::shared_ptr<Node> node) : file_(std::move(file)), node_(std::move(node)) {}
    std::shared_ptr<File> file_;
    std::shared_ptr<Node> node_;
};

class Storage {
public:
    std::optional<Entry> find(std::u16string_view name) const;
    std::vector<Entry> list() const;
    Storage storage(std::u16string_view name) const;
    Stream stream(std::u16string_view name) const;

    Storage create_storage(std::u16string_view name);
    Stream create_stream(std::u16string_view name);
    void destroy(std::u16string_view name);
    void rename(std::u16string_view name, std::u16string_view newName);
    void empty();
    // Storages that the target has already are merged, streams replaced. Class ids go along.
    void copy_to(Storage &target) const;
    // The class id and the state bits, by which programs know their own storages. One that has none leaves what there is.
    void take_class_of(const Storage &other);
    // An element with all that is in it, under a new name, also into another file.
    void copy_element(std::u16string_view name, Storage &target, std::u16string_view newName) const;
    void move_element(std::u16string_view name, Storage &target, std::u16string_view newName);

private:
    friend class File;
    bool lies_in(const Storage &other) const; // or is it
    Storage(std::shared_ptr<File> file, std::shared_ptr<Node> node) : file_(std::move(file)), node_(std::move(node)) {}
    std::shared_ptr<File> file_;
    std::shared_ptr<Node> node_;
};

class File : public std::enable_shared_from_this<File> {
public:
    // An empty compound file; one that has the name already is replaced as a whole.
    static std::shared_ptr<File> create(const std::string &path);
    enum class Use {
        READ,  // other programs wait, so that others here may write
        SHARE, // other programs may read it too, and nobody writes
        WRITE  // BUSY when it is shared, ACCESS when it is protected
    };
    static std::shared_ptr<File> open(const std::string &path, Use use = Use::WRITE, bool waits = true);
    // To ask what it holds at this moment, for which nobody has to wait; it cannot be changed.
    static std::shared_ptr<File> look(const std::string &path);
    static bool is_compound(const std::string &path);

    ~File();
    File(const File &) = delete;
    File &operator=(const File &) = delete;

    Storage root();
    bool writable() const;
    void commit();

private:
    friend class Stream;
    friend class Storage;
    explicit File(std::unique_ptr<Content> content);
    std::unique_ptr<Content> content_;
    const platform::Maker maker_;
    bool isShared_ = false, isProtected_ = false;
    std::optional<platform::FileId> id_; // unless nobody else is to find it
};

} // namespace cfb
