#include "FileMan/Compound/directory.h"

#include <algorithm>
#include <cstring>

#include "FileMan/Compound/cfb.h"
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

Record record_of(const Node &node, uint32_t left, uint32_t right, uint32_t child, uint32_t first, uint64_t size)
{
    Record record{};
    for (size_t i = 0; i < node.name.size(); ++i)
        put_low16(&record[2 * i], node.name[i]);
    put_low16(&record[64], uint32_t(2 * node.name.size() + 2));
    record[66] = node.type;
    record[67] = 1; // black: every path to a leaf is about as long
    put_low32(&record[68], left);
    put_low32(&record[72], right);
    put_low32(&record[76], child);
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
    node->chainIsKnown = false;
    return node;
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
}

void Directory::load(uint32_t first, uint32_t &smallData, uint64_t &smallBytes)
{
    chain_ = sectors_.chain(first, UINT64_MAX);
    const size_t count = chain_.size() * sectors_.sector_size() / RECORD;
    if (!count)
        throw Error{Failure::DAMAGED};
    written_.resize(count);
    sectors_.read(chain_, 0, written_.data(), count * RECORD);
    slots_.resize(count);

    const bool largeSizes = sectors_.sector_size() > 512;
    slots_[0] = node_of(written_[0], largeSizes);
    if (!slots_[0] || slots_[0]->type != Node::ROOT)
        throw Error{Failure::DAMAGED};
    smallData = slots_[0]->first;
    smallBytes = slots_[0]->size;

    struct Visit {
        uint32_t slot;
        Node *parent;
    };
    std::vector<Visit> open{{low32(&written_[0][76]), slots_[0].get()}};
    while (!open.empty()) {
        const Visit visit = open.back();
        open.pop_back();
        if (visit.slot == FREE_SECTOR)
            continue;
        if (visit.slot >= count || slots_[visit.slot])
            throw Error{Failure::DAMAGED}; // leaves the directory, or comes back
        const Record &record = written_[visit.slot];
        std::shared_ptr<Node> node = node_of(record, largeSizes);
        if (!node || node->type == Node::ROOT)
            throw Error{Failure::DAMAGED};
        slots_[visit.slot] = node;
        node->slot = visit.slot;
        node->parent = visit.parent;
        if (!visit.parent->children.emplace(capitals(node->name), node).second)
            sectors_.forbid_writing(); // two of one name: the second cannot be reached, and must not be lost
        open.push_back({low32(&record[68]), visit.parent});
        open.push_back({low32(&record[72]), visit.parent});
        if (node->is_storage())
            open.push_back({low32(&record[76]), node.get()});
    }
}

void Directory::add(Node &parent, std::shared_ptr<Node> node)
{
    const auto place = std::find(slots_.begin(), slots_.end(), nullptr);
    node->slot = uint32_t(place - slots_.begin());
    node->parent = &parent;
    parent.children.emplace(capitals(node->name), node);
    if (place == slots_.end())
        slots_.push_back(std::move(node));
    else
        *place = std::move(node);
}

void Directory::remove(Node &node)
{
    const std::shared_ptr<Node> kept = slots_[node.slot];
    slots_[node.slot] = nullptr;
    node.parent->children.erase(capitals(node.name));
    node.parent = nullptr;
}

void Directory::move(Node &node, Node &parent, std::u16string name)
{
    const std::shared_ptr<Node> kept = slots_[node.slot];
    node.parent->children.erase(capitals(node.name));
    node.name = std::move(name);
    node.parent = &parent;
    parent.children.emplace(capitals(node.name), kept);
}

// Every storage's elements as a balanced tree.
std::vector<Directory::Links> Directory::link_all() const
{
    std::vector<Links> links(slots_.size());
    std::vector<uint32_t> order;
    const auto tree = [&](auto &self, size_t from, size_t end) -> uint32_t {
        if (from == end)
            return FREE_SECTOR;
        const size_t middle = (from + end) / 2;
        links[order[middle]].left = self(self, from, middle);
        links[order[middle]].right = self(self, middle + 1, end);
        return order[middle];
    };
    for (const auto &node : slots_) {
        if (!node || !node->is_storage())
            continue;
        order.clear();
        for (const auto &child : node->children)
            order.push_back(child.second->slot);
        links[node->slot].child = tree(tree, 0, order.size());
    }
    return links;
}

void Directory::settle(const SmallStreams &small)
{
    const size_t size = sectors_.sector_size(), perSector = size / RECORD;
    const size_t count = (slots_.size() + perSector - 1) / perSector * perSector, before = written_.size();
    sectors_.resize(chain_, count * RECORD);
    const std::vector<Links> links = link_all();
    std::vector<Record> records(count, free_record());
    for (const auto &node : slots_) {
        if (!node)
            continue;
        const Links &to = links[node->slot];
        uint32_t first =
            node->chainIsKnown ? (node->chain.empty() ? uint32_t(END_OF_CHAIN) : node->chain[0]) : node->first;
        if (node->type == Node::STORAGE)
            first = 0;
        const bool isRoot = node->type == Node::ROOT;
        records[node->slot] = record_of(*node, to.left, to.right, to.child, isRoot ? small.data() : first,
                                        isRoot ? small.data_bytes() : node->size);
    }
    for (size_t at = 0; at < count; at += perSector)
        if (at >= before || !std::equal(&records[at], &records[at] + perSector, &written_[at]))
            sectors_.write(chain_, at * RECORD, &records[at], size);
    written_ = std::move(records);
}

} // namespace cfb
