// Storages and streams as callers see them: each holds its file and its entry in the directory, and finds out when another
// has destroyed it.
#include <algorithm>
#include <utility>

#include "FileMan/Compound/cfb.h"
#include "FileMan/Compound/content.h"

namespace cfb {

namespace {

std::u16string checked_name(std::u16string_view name)
{
    constexpr size_t LONGEST = 31;
    if (name.empty() || name.size() > LONGEST || name.find_first_of(u"/\\:!") != name.npos ||
        name.find(u'\0') != name.npos)
        throw Error{Failure::NAME};
    return std::u16string(name);
}

Node &alive(const std::shared_ptr<Node> &node)
{
    if (node->type != Node::ROOT && !node->parent)
        throw Error{Failure::DESTROYED};
    return *node;
}

std::shared_ptr<Node> child_of(const Node &storage, std::u16string_view name)
{
    const auto found = storage.children.find(capitals(name));
    return found == storage.children.end() ? nullptr : found->second;
}

Entry entry_of(const Node &node) { return {node.name, node.is_storage(), node.size, node.created, node.modified}; }

bool is_within(const Node *node, const Node *storage)
{
    while (node && node != storage)
        node = node->parent;
    return node;
}

} // namespace

// ---- streams ----

size_t Stream::read(uint64_t position, void *buffer, size_t count) const
{
    const ContentTurn content(*file_->content_);
    Node &node = alive(node_);
    if (position >= node.size)
        return 0;
    count = size_t(std::min<uint64_t>(count, node.size - position));
    content->read(node, position, buffer, count);
    return count;
}

void Stream::write(uint64_t position, const void *data, size_t count)
{
    const ContentTurn content(*file_->content_);
    content->write(alive(node_), position, data, count);
}

uint64_t Stream::size() const
{
    const ContentTurn content(*file_->content_);
    return content->size(alive(node_));
}

void Stream::resize(uint64_t size)
{
    const ContentTurn content(*file_->content_);
    content->resize(alive(node_), size);
}

// ---- storages ----

std::optional<Entry> Storage::find(std::u16string_view name) const
{
    const ContentTurn content(*file_->content_);
    const std::shared_ptr<Node> child = child_of(alive(node_), name);
    return child ? std::optional(entry_of(*child)) : std::nullopt;
}

std::vector<Entry> Storage::list() const
{
    const ContentTurn content(*file_->content_);
    std::vector<Entry> entries;
    for (const auto &child : alive(node_).children)
        entries.push_back(entry_of(*child.second));
    return entries;
}

Storage Storage::storage(std::u16string_view name) const
{
    const ContentTurn content(*file_->content_);
    std::shared_ptr<Node> child = child_of(alive(node_), name);
    if (!child || !child->is_storage())
        throw Error{Failure::NOT_FOUND};
    return {file_, std::move(child)};
}

Stream Storage::stream(std::u16string_view name) const
{
    const ContentTurn content(*file_->content_);
    std::shared_ptr<Node> child = child_of(alive(node_), name);
    if (!child || child->is_storage())
        throw Error{Failure::NOT_FOUND};
    return {file_, std::move(child)};
}

Storage Storage::create_storage(std::u16string_view name)
{
    const ContentTurn content(*file_->content_);
    return {file_, content->create(alive(node_), checked_name(name), Node::STORAGE)};
}

Stream Storage::create_stream(std::u16string_view name)
{
    const ContentTurn content(*file_->content_);
    return {file_, content->create(alive(node_), checked_name(name), Node::STREAM)};
}

void Storage::destroy(std::u16string_view name)
{
    const ContentTurn content(*file_->content_);
    const std::shared_ptr<Node> child = child_of(alive(node_), name);
    if (!child)
        throw Error{Failure::NOT_FOUND};
    content->destroy(*child);
}

void Storage::rename(std::u16string_view name, std::u16string_view newName) { move_element(name, *this, newName); }

void Storage::empty()
{
    const ContentTurn content(*file_->content_);
    content->empty(alive(node_));
}

bool Storage::lies_in(const Storage &other) const
{
    const ContentTurn content(*file_->content_);
    return is_within(node_.get(), other.node_.get());
}

void Storage::copy_element(std::u16string_view name, Storage &target, std::u16string_view newName) const
{
    const std::optional<Entry> entry = find(name);
    if (!entry)
        throw Error{Failure::NOT_FOUND};
    if (entry->isStorage) {
        const Storage from = storage(name);
        if (target.lies_in(from))
            throw Error{Failure::ACCESS};
        const std::optional<Entry> there = target.find(newName);
        if (there && !there->isStorage)
            throw Error{Failure::EXISTS};
        Storage to = there ? target.storage(newName) : target.create_storage(newName);
        from.copy_to(to);
        return;
    }
    const Stream from = stream(name);
    if (const std::optional<Entry> there = target.find(newName)) {
        if (there->isStorage)
            throw Error{Failure::EXISTS};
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
    if (target.lies_in(*this))
        throw Error{Failure::ACCESS};
    for (const Entry &entry : list())
        copy_element(entry.name, target, entry.name);
    target.take_class_of(*this);
}

void Storage::take_class_of(const Storage &other)
{
    std::array<uint8_t, 16> classId;
    uint32_t stateBits;
    {
        const ContentTurn content(*other.file_->content_);
        const Node &from = alive(other.node_);
        classId = from.classId;
        stateBits = from.stateBits;
    }
    if (!stateBits && classId == std::array<uint8_t, 16>{})
        return;
    const ContentTurn content(*file_->content_);
    content->set_class(alive(node_), classId, stateBits);
}

void Storage::move_element(std::u16string_view name, Storage &target, std::u16string_view newName)
{
    if (target.file_ == file_) {
        const ContentTurn content(*file_->content_);
        Node &to = alive(target.node_);
        const std::shared_ptr<Node> child = child_of(alive(node_), name), other = child_of(to, newName);
        if (!child)
            throw Error{Failure::NOT_FOUND};
        if (is_within(&to, child.get()))
            throw Error{Failure::ACCESS};
        if (other && other != child)
            throw Error{Failure::EXISTS};
        content->move(*child, to, checked_name(newName));
        return;
    }
    if (target.find(newName))
        throw Error{Failure::EXISTS};
    copy_element(name, target, newName);
    target.file_->commit(); // before the source goes
    destroy(name);
}

} // namespace cfb
