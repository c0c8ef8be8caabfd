#include "FileMan/Compound/directory.h"

#include <algorithm>
#include <cstring>

#include "FileMan/Compound/cfb.h"
#include "FileMan/Compound/search_tree.h"
#include "Ground/byte_order.h"

namespace cfb {

namespace {

constexpr size_t RECORD = 128;

struct CaseRange {
    char16_t first, last;
    uint16_t step;
    int32_t distance;
};
constexpr CaseRange SMALL_LETTERS[] = {
#include "FileMan/Compound/upper_case.inc"
};

using Record = std::array<uint8_t, RECORD>;

uint32_t slot_of(const Node *node) { return node ? node->slot : uint32_t(FREE_SECTOR); }

Record record_of(const Node &node, uint32_t first, uint64_t size)
{
    Record record{};
    for (size_t i = 0; i < node.name.size(); ++i)
        put_low16(&record[2 * i], node.name[i]);
    put_low16(&record[64], uint32_t(2 * node.name.size() + 2));
    record[66] = node.type;
    record[67] = 1; // black, as all are: no reader asks how the tree is kept in shape
    put_low32(&record[68], slot_of(node.left));
    put_low32(&record[72], slot_of(node.right));
    put_low32(&record[76], slot_of(node.top));
    std::copy(node.classId.begin(), node.classId.end(), &record[80]);
    put_low32(&record[96], node.stateBits);
    put_low64(&record[100], node.created);
    put_low64(&record[108], node.modified);
    put_low32(&record[116], first);
    put_low64(&record[120], size);
    return record;
}

Record free_record()
{
    Record record{};
    for (size_t link : {68, 72, 76})
        put_low32(&record[link], FREE_SECTOR);
    return record;
}

std::shared_ptr<Node> node_of(const Record &record, bool largeSizes)
{
    auto node = std::make_shared<Node>();
    node->type = Node::Type(record[66]);
    if (node->type != Node::STORAGE && node->type != Node::STREAM && node->type != Node::ROOT)
        return nullptr;
    const size_t bytes = std::min<size_t>(low16(&record[64]), 64);
    for (size_t i = 0; i + 2 < bytes; i += 2)
        node->name += char16_t(low16(&record[i]));
    std::copy_n(&record[80], 16, node->classId.begin());
    node->stateBits = low32(&record[96]);
    node->created = low64(&record[100]);
    node->modified = low64(&record[108]);
    node->first = low32(&record[116]);
    node->size = largeSizes ? low64(&record[120]) : low32(&record[120]);
    node->chainIsKnown = node->treeIsKnown = false;
    return node;
}

// Evenly spread numbers, also for names that differ in a digit.
uint64_t rank_of(const std::u16string &key)
{
    uint64_t number = 0xCBF29CE484222325;
    for (char16_t letter : key)
        number = (number ^ letter) * 0x100000001B3;
    number = (number ^ number >> 32) * 0xD6E8FEB86659FD93;
    return number ^ number >> 32;
}

int levels_above(const Node *node)
{
    int levels = 0;
    while ((node = node->parent))
        ++levels;
    return levels;
}

int levels_in(const Node &node)
{
    int most = 0;
    for (const auto &child : node.children)
        most = std::max(most, 1 + levels_in(*child.second));
    return most;
}

void check_levels(const Node &parent, const Node &node)
{
    if (levels_above(&parent) + 1 + levels_in(node) > MOST_LEVELS)
        throw Error{Failure::NAME};
}

} // namespace

char16_t upper_case(char16_t letter)
{
    const CaseRange *range = std::lower_bound(std::begin(SMALL_LETTERS), std::end(SMALL_LETTERS), letter,
                                              [](const CaseRange &r, char16_t c) { return r.last < c; });
    const bool small =
        range != std::end(SMALL_LETTERS) && letter >= range->first && (letter - range->first) % range->step == 0;
    return small ? char16_t(letter + range->distance) : letter;
}

std::u16string capitals(std::u16string_view name)
{
    std::u16string text(name);
    std::transform(text.begin(), text.end(), text.begin(), upper_case);
    return text;
}

void Directory::make_new()
{
    auto root = std::make_shared<Node>();
    root->name = u"Root Entry";
    root->type = Node::ROOT;
    slots_ = {root};
    mark(0);
}

void Directory::load(uint32_t first, uint32_t &smallData, uint64_t &smallBytes)
{
    chain_ = sectors_.chain(first, UINT64_MAX);
    const size_t count = chain_.size() * sectors_.sector_size() / RECORD;
    if (!count)
        throw Error{Failure::DAMAGED};
    records_.resize(count);
    sectors_.read(chain_, 0, records_.data(), count * RECORD);
    slots_.resize(count);

    const bool largeSizes = sectors_.sector_size() > 512;
    slots_[0] = node_of(records_[0], largeSizes);
    if (!slots_[0] || slots_[0]->type != Node::ROOT)
        throw Error{Failure::DAMAGED};
    smallData = slots_[0]->first;
    smallBytes = slots_[0]->size;

    struct Visit {
        uint32_t slot;
        Node *parent;
        int level;
    };
    std::vector<Visit> open{{low32(&records_[0][76]), slots_[0].get(), 1}};
    while (!open.empty()) {
        const Visit visit = open.back();
        open.pop_back();
        if (visit.slot == FREE_SECTOR)
            continue;
        if (visit.slot >= count || slots_[visit.slot] || visit.level > MOST_LEVELS)
            throw Error{Failure::DAMAGED}; // leaves the directory, comes back, or goes on for ever
        const Record &record = records_[visit.slot];
        std::shared_ptr<Node> node = node_of(record, largeSizes);
        if (!node || node->type == Node::ROOT)
            throw Error{Failure::DAMAGED};
        slots_[visit.slot] = node;
        node->slot = visit.slot;
        node->parent = visit.parent;
        const auto [place, isNew] = visit.parent->children.emplace(capitals(node->name), node);
        node->key = &place->first;
        if (!isNew)
            sectors_.forbid_writing(); // two of one name: the second cannot be reached, and must not be lost
        open.push_back({low32(&record[68]), visit.parent, visit.level});
        open.push_back({low32(&record[72]), visit.parent, visit.level});
        if (node->is_storage())
            open.push_back({low32(&record[76]), node.get(), visit.level + 1});
    }
    free_ = uint32_t(std::count(slots_.begin(), slots_.end(), nullptr));
    drop_free_end();
}

void Directory::mark(uint32_t slot)
{
    isChanged_.resize(std::max<size_t>(isChanged_.size(), slot + 1));
    if (!isChanged_[slot])
        changed_.push_back(slot);
    isChanged_[slot] = true;
}

void Directory::know_tree(Node &storage)
{
    if (storage.treeIsKnown)
        return;
    std::vector<Node *> changed;
    for (const auto &child : storage.children)
        child.second->rank = rank_of(child.first);
    search_tree::build(storage, changed);
    for (const Node *node : changed) { // in a file of ours they stand as they were read
        const uint8_t *const links = &records_[node->slot][68];
        if (node == &storage ? slot_of(node->top) != low32(links + 8)
                             : slot_of(node->left) != low32(links) || slot_of(node->right) != low32(links + 4))
            mark(node->slot);
    }
    storage.treeIsKnown = true;
}

void Directory::touch(Node &node)
{
    if (node.parent)
        know_tree(*node.parent);
    mark(node.slot);
}

void Directory::attach(Node &parent, std::shared_ptr<Node> added)
{
    Node &node = *added;
    know_tree(parent);
    node.parent = &parent;
    node.key = &parent.children.emplace(capitals(node.name), std::move(added)).first->first;
    node.rank = rank_of(*node.key);
    std::vector<Node *> changed;
    search_tree::insert(parent, node, changed);
    for (const Node *other : changed)
        mark(other->slot);
    touch(node);
}

void Directory::detach(Node &node)
{
    Node &parent = *node.parent;
    know_tree(parent);
    std::vector<Node *> changed;
    search_tree::remove(node, changed);
    for (const Node *other : changed)
        mark(other->slot);
    parent.children.erase(parent.children.find(*node.key));
    node.parent = nullptr;
    node.key = nullptr;
}

void Directory::add(Node &parent, std::shared_ptr<Node> node)
{
    check_levels(parent, *node);
    while (freeHint_ < slots_.size() && slots_[freeHint_])
        ++freeHint_;
    node->slot = freeHint_;
    if (freeHint_ < slots_.size())
        --free_;
    else
        slots_.emplace_back();
    slots_[freeHint_] = node;
    attach(parent, std::move(node));
}

void Directory::remove(Node &node)
{
    const std::shared_ptr<Node> kept = std::move(slots_[node.slot]);
    detach(node);
    slots_[node.slot] = nullptr;
    ++free_;
    mark(node.slot);
    freeHint_ = std::min(freeHint_, node.slot);
}

void Directory::move(Node &node, Node &parent, std::u16string name)
{
    check_levels(parent, node);
    const std::shared_ptr<Node> kept = slots_[node.slot];
    detach(node);
    node.name = std::move(name);
    attach(parent, kept);
}

uint32_t Directory::most_sectors(size_t elements) const
{
    constexpr size_t TAKEN_ALONG = 32; // records of others whose links change with one; mostly two or three
    constexpr size_t TO_FILL_ONE = 3;  // its own, the one that moves there, the one that links to that
    const size_t all = (slots_.size() + elements) * RECORD / sectors_.sector_size() + 1;
    return uint32_t(
        std::min(all, changed_.size() + unwritten_.size() + elements + TAKEN_ALONG + TO_FILL_ONE * (free_ + elements)));
}

// Records of storages that nobody has changed stay: what links to them is not known.
void Directory::fill_free_slots()
{
    size_t end = slots_.size();
    for (;; ++freeHint_) {
        while (freeHint_ < end && slots_[freeHint_])
            ++freeHint_;
        while (end > freeHint_ && !slots_[end - 1])
            --end;
        if (freeHint_ >= end)
            break;
        Node &last = *slots_[end - 1];
        if (!last.parent->treeIsKnown || (last.is_storage() && !last.treeIsKnown))
            break;
        mark(search_tree::above(last).slot);
        mark(last.slot);
        mark(freeHint_);
        std::swap(slots_[freeHint_], slots_[last.slot]);
        last.slot = freeHint_;
    }
}

void Directory::drop_free_end()
{
    for (; !slots_.back(); --free_)
        slots_.pop_back();
}

Directory::Record Directory::record_in(uint32_t slot, const SmallStreams &small) const
{
    const Node *const node = slots_[slot].get();
    if (!node)
        return free_record();
    if (node->type == Node::STREAM) {
        const uint32_t end = END_OF_CHAIN;
        const uint32_t first = !node->chainIsKnown ? node->first : node->chain.empty() ? end : node->chain[0];
        return record_of(*node, first, node->size);
    }
    const bool isRoot = node->type == Node::ROOT;
    Record record = record_of(*node, isRoot ? small.data() : 0, isRoot ? small.data_bytes() : 0);
    if (!node->treeIsKnown) // nothing changed there
        std::copy_n(&records_[slot][76], 4, &record[76]);
    if (!isRoot && !node->parent->treeIsKnown) // nor beside it
        std::copy_n(&records_[slot][68], 8, &record[68]);
    return record;
}

void Directory::settle(const SmallStreams &small)
{
    fill_free_slots();
    const size_t perSector = sectors_.sector_size() / RECORD;
    const size_t count = std::max((slots_.size() + perSector - 1) / perSector, chain_.size());
    for (size_t sector = chain_.size(); sector < count; ++sector)
        unwritten_.insert(uint32_t(sector));
    sectors_.resize(chain_, count * sectors_.sector_size());
    records_.resize(count * perSector, free_record());
    touch(*slots_[0]); // names the small streams' place
    for (const uint32_t slot : changed_) {
        const Record record = record_in(slot, small);
        isChanged_[slot] = false;
        if (record == records_[slot])
            continue;
        records_[slot] = record;
        unwritten_.insert(uint32_t(slot / perSector));
    }
    changed_.clear();
    drop_free_end();
    while (!unwritten_.empty()) {
        const size_t sector = *unwritten_.begin();
        sectors_.write(chain_, sector * sectors_.sector_size(), &records_[sector * perSector], sectors_.sector_size());
        unwritten_.erase(unwritten_.begin());
    }
}

} // namespace cfb
