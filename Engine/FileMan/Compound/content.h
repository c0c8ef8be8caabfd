// All that a compound file holds: the directory, its streams in sectors of their own or in the common one, and the changes
// that the next commit writes.
//
// A change that finds no room, or a file that cannot be changed, throws before anything of it is done. One thread may call
// at a time: those who share it go through a ContentTurn.
#pragma once

#include <mutex>

#include "FileMan/Compound/directory.h"
#include "Platform/locks.h"

namespace cfb {

class Content {
public:
    // Takes the file over; then make_new() or load().
    Content(int file, bool writable) : sectors_(file, writable), small_(sectors_), directory_(sectors_) {}

    void make_new();
    void load();
    void commit(); // all changes since the last one
    bool writable() const { return sectors_.writable(); }
    bool is_same(const Content &other) const { return directory_.is_same(other.directory_); } // as they were loaded

    const std::shared_ptr<Node> &root() const { return directory_.root(); }
    std::shared_ptr<Node> create(Node &storage, std::u16string name, Node::Type type);
    void move(Node &element, Node &storage, std::u16string name);
    void destroy(Node &element); // with all that is in it
    void empty(Node &storage);
    void set_class(Node &storage, const std::array<uint8_t, 16> &classId, uint32_t stateBits);

    uint64_t size(Node &stream); // throws DAMAGED for one that the file cannot hold
    // The bytes must lie within the stream.
    void read(Node &stream, uint64_t position, void *buffer, size_t count);
    void write(Node &stream, uint64_t position, const void *data, size_t count); // grows it; a gap is filled with zeros
    void resize(Node &stream, uint64_t size);

private:
    friend class ContentTurn;
    bool chains_are_apart();
    Chain &chain_of(Node &stream);
    void start_change(Node &element, size_t elements = 1);
    template <class Work>
    void change(Node &stream, const Work &work);
    void set_size(Node &stream, uint64_t size, uint64_t written = UINT64_MAX);
    void remove(Node &element);

    void set_length(Chain &chain, bool isSmall, uint64_t bytes);
    void put(Chain &chain, bool isSmall, uint64_t position, const void *data, size_t count);
    void lengthen(Chain &chain, bool isSmall, uint64_t before, uint64_t bytes, uint64_t written);

    platform::RecursiveMutex mutex_;
    Sectors sectors_;
    SmallStreams small_;
    Directory directory_;
    bool changed_ = false;
    bool chainsAreChecked_ = false;
};

class ContentTurn {
public:
    explicit ContentTurn(Content &content) : lock_(content.mutex_), content_(content) {}
    Content *operator->() const { return &content_; }

private:
    std::lock_guard<platform::RecursiveMutex> lock_;
    Content &content_;
};

} // namespace cfb
