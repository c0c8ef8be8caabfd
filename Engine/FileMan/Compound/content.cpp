#include "FileMan/Compound/content.h"

#include <algorithm>
#include <chrono>

#include "FileMan/Compound/cfb.h"

namespace cfb {

namespace {

constexpr uint64_t SMALL_LIMIT = 4096; // shorter streams share sectors

bool is_small(const Node &stream) { return stream.size < SMALL_LIMIT; }

uint64_t time_now()
{
    constexpr uint64_t FROM_1601_TO_1970 = 11644473600; // seconds
    using Ticks = std::chrono::duration<uint64_t, std::ratio<1, 10000000>>;
    return std::chrono::duration_cast<Ticks>(std::chrono::system_clock::now().time_since_epoch()).count() +
           FROM_1601_TO_1970 * 10000000;
}

size_t elements_in(const Node &node)
{
    size_t count = 1;
    for (const auto &child : node.children)
        count += elements_in(*child.second);
    return count;
}

// False when one of them is in the chain twice, or in another that was taken before.
bool take(std::vector<bool> &taken, const Chain &chain)
{
    for (uint32_t at : chain) {
        if (taken.size() <= at)
            taken.resize(at + 1);
        if (taken[at])
            return false;
        taken[at] = true;
    }
    return true;
}

} // namespace

void Content::make_new()
{
    sectors_.make_new();
    directory_.make_new();
    changed_ = chainsAreChecked_ = true;
}

void Content::load()
{
    const Roots roots = sectors_.load();
    uint32_t smallData = 0;
    uint64_t smallBytes = 0;
    directory_.load(roots.directory, smallData, smallBytes);
    small_.load(roots.smallTable, roots.smallTableSectors, smallData, smallBytes);
}

void Content::commit()
{
    if (!changed_)
        return;
    sectors_.begin_commit();
    small_.settle();
    directory_.settle(small_);
    sectors_.commit({directory_.first(), directory_.sector_count(), small_.table(), small_.table_sectors()});
    changed_ = false;
}

// ---- changes ----

bool Content::chains_are_apart()
{
    try {
        std::vector<bool> sectors, pieces;
        if (!take(sectors, directory_.chain()) || !take(sectors, small_.table_chain()) ||
            !take(sectors, small_.data_chain()))
            return false;
        for (const auto &node : directory_.nodes())
            if (node && node->type == Node::STREAM && !take(is_small(*node) ? pieces : sectors, chain_of(*node)))
                return false;
        return true;
    } catch (const Error &) {
        return false;
    }
}

// With how many elements in it, when it goes.
void Content::start_change(Node &element, size_t elements)
{
    if (!chainsAreChecked_ && !chains_are_apart())
        sectors_.forbid_writing(); // a change to one stream would spoil another
    chainsAreChecked_ = true;
    if (!sectors_.writable())
        throw Error{Failure::ACCESS};
    directory_.touch(element);
    sectors_.set_aside(directory_.most_sectors(elements) + small_.most_table_sectors());
    changed_ = true;
}

std::shared_ptr<Node> Content::create(Node &storage, std::u16string name, Node::Type type)
{
    start_change(storage);
    if (storage.children.count(capitals(name)))
        throw Error{Failure::EXISTS};
    auto node = std::make_shared<Node>();
    node->name = std::move(name);
    node->type = type;
    const uint64_t now = time_now();
    if (type == Node::STORAGE)
        node->created = node->modified = now;
    directory_.add(storage, node);
    storage.modified = now;
    directory_.touch(storage);
    return node;
}

void Content::move(Node &element, Node &storage, std::u16string name)
{
    if (&storage != element.parent)
        start_change(storage);
    start_change(element);
    directory_.move(element, storage, std::move(name));
}

void Content::destroy(Node &element)
{
    start_change(element, elements_in(element));
    remove(element);
}

void Content::empty(Node &storage)
{
    start_change(storage, elements_in(storage));
    while (!storage.children.empty())
        remove(*storage.children.begin()->second);
}

void Content::remove(Node &element)
{
    while (!element.children.empty())
        remove(*element.children.begin()->second);
    if (element.type == Node::STREAM) {
        set_length(chain_of(element), is_small(element), 0);
        element.size = 0;
    }
    element.parent->modified = time_now();
    directory_.touch(*element.parent);
    directory_.remove(element);
}

void Content::set_class(Node &storage, const std::array<uint8_t, 16> &classId, uint32_t stateBits)
{
    if (storage.classId == classId && storage.stateBits == stateBits)
        return;
    start_change(storage);
    storage.classId = classId;
    storage.stateBits = stateBits;
}

// ---- streams ----

Chain &Content::chain_of(Node &stream)
{
    if (!stream.chainIsKnown) {
        if (stream.size > sectors_.bytes())
            throw Error{Failure::DAMAGED};
        const uint64_t sector = sectors_.sector_size(), wanted = (stream.size + sector - 1) / sector;
        stream.chain =
            is_small(stream) ? small_.chain(stream.first, stream.size) : sectors_.chain(stream.first, wanted);
        if (!is_small(stream) && stream.chain.size() < wanted)
            throw Error{Failure::DAMAGED};
        stream.chainIsKnown = true;
    }
    return stream.chain;
}

uint64_t Content::size(Node &stream)
{
    chain_of(stream);
    return stream.size;
}

void Content::read(Node &stream, uint64_t position, void *buffer, size_t count)
{
    if (is_small(stream))
        small_.read(chain_of(stream), position, buffer, count);
    else
        sectors_.read(chain_of(stream), position, buffer, count);
}

// What a full disk does not take is given back, so that it stops nobody else.
template <class Work>
void Content::change(Node &stream, const Work &work)
{
    chain_of(stream);
    start_change(stream);
    const uint64_t before = stream.size;
    try {
        work();
    } catch (...) {
        if (stream.size > before)
            try {
                set_size(stream, before);
            } catch (const Error &) { // the first failure is told
            }
        throw;
    }
}

void Content::write(Node &stream, uint64_t position, const void *data, size_t count)
{
    change(stream, [&] {
        if (!count)
            return;
        if (position + count > stream.size)
            set_size(stream, position + count, position);
        put(chain_of(stream), is_small(stream), position, data, count);
    });
}

void Content::resize(Node &stream, uint64_t size)
{
    change(stream, [&] { set_size(stream, size); });
}

// New bytes are zeros, but for those from `written` on, which the caller is about to write.
void Content::set_size(Node &stream, uint64_t size, uint64_t written)
{
    Chain &chain = chain_of(stream);
    const bool wasSmall = is_small(stream), becomesSmall = size < SMALL_LIMIT;
    if (wasSmall == becomesSmall) {
        lengthen(chain, wasSmall, stream.size, size, written);
    } else { // between the common stream and sectors of its own, with what stays
        std::vector<char> content(size_t(std::min(stream.size, size)));
        read(stream, 0, content.data(), content.size());
        Chain moved;
        try {
            set_length(moved, becomesSmall, content.size());
            put(moved, becomesSmall, 0, content.data(), content.size());
            lengthen(moved, becomesSmall, content.size(), size, written);
        } catch (...) {
            set_length(moved, becomesSmall, 0);
            throw;
        }
        set_length(chain, wasSmall, 0);
        chain = std::move(moved);
    }
    stream.size = size;
}

// The chain stays as it is when the new bytes do not fit on the disk.
void Content::lengthen(Chain &chain, bool isSmall, uint64_t before, uint64_t bytes, uint64_t written)
{
    static constexpr char ZEROS[65536] = {};
    try {
        set_length(chain, isSmall, bytes);
        for (uint64_t at = before, end = std::min(bytes, written); at < end;) {
            const size_t part = size_t(std::min<uint64_t>(sizeof ZEROS, end - at));
            put(chain, isSmall, at, ZEROS, part);
            at += part;
        }
    } catch (...) {
        set_length(chain, isSmall, before);
        throw;
    }
}

void Content::set_length(Chain &chain, bool isSmall, uint64_t bytes)
{
    if (isSmall)
        small_.resize(chain, bytes);
    else
        sectors_.resize(chain, bytes);
}

void Content::put(Chain &chain, bool isSmall, uint64_t position, const void *data, size_t count)
{
    if (isSmall)
        small_.write(chain, position, data, count);
    else
        sectors_.write(chain, position, data, count);
}

} // namespace cfb
