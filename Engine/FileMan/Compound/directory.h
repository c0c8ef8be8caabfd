// The directory: one record of 128 bytes for each storage and stream. The elements of a storage are a search tree in
// their order: shorter names first, equal lengths by their capital letters.
//
// Trees of others are read without trust in their order; a storage gets one of ours (search_tree.h) with its first
// change. Only records that changed are written. Free ones are filled from the end, as some readers stop at the first.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>

#include "FileMan/Compound/small_streams.h"

namespace cfb {

// As the format compares names, whatever the host's locale.
char16_t upper_case(char16_t letter);

struct ShorterFirst {
    bool operator()(const std::u16string &a, const std::u16string &b) const
    {
        return a.size() != b.size() ? a.size() < b.size() : a < b;
    }
};

constexpr int MOST_LEVELS = 128; // of elements in storages; whatever is deeper was not made by people

struct Node {
    enum Type : uint8_t { UNUSED = 0, STORAGE = 1, STREAM = 2, ROOT = 5 };

    std::u16string name;
    Type type = UNUSED;
    uint32_t slot = 0;
    Node *parent = nullptr;                                                 // null for the root, and for what is gone
    std::map<std::u16string, std::shared_ptr<Node>, ShorterFirst> children; // by capitals

    // Its place in the search tree of its storage's elements, and the top of its own elements' tree.
    Node *left = nullptr, *right = nullptr, *top = nullptr;
    const std::u16string *key = nullptr; // of the parent's children
    uint64_t rank = 0;                   // made from it
    bool treeIsKnown = true;             // that of others is not

    uint64_t size = 0; // of a stream
    Chain chain;       // sectors, or pieces of a small stream
    uint32_t first = END_OF_CHAIN;
    bool chainIsKnown = true; // the chain of a stream that was read is followed when it is first asked for

    std::array<uint8_t, 16> classId{};
    uint32_t stateBits = 0;
    uint64_t created = 0, modified = 0;

    bool is_storage() const { return type != STREAM; }
};

class Directory {
public:
    explicit Directory(Sectors &sectors) : sectors_(sectors) {}

    // Answers the small streams' place, which the root's record holds.
    void load(uint32_t first, uint32_t &smallData, uint64_t &smallBytes);
    void make_new();

    const std::shared_ptr<Node> &root() const { return slots_[0]; }
    const std::vector<std::shared_ptr<Node>> &nodes() const { return slots_; }
    void add(Node &parent, std::shared_ptr<Node> node);
    void remove(Node &node); // the node alone; whoever holds it sees a null parent
    void move(Node &node, Node &parent, std::u16string name);
    void touch(Node &node); // something of its record has changed

    // All changed records into their sectors, before a commit.
    void settle(const SmallStreams &small);
    uint32_t first() const { return chain_.empty() ? uint32_t(END_OF_CHAIN) : chain_[0]; }
    uint32_t sector_count() const { return uint32_t(chain_.size()); }
    // As many as settle() may write when so many elements more have come, gone or changed.
    uint32_t most_sectors(size_t elements) const;
    const Chain &chain() const { return chain_; }
    bool is_same(const Directory &other) const { return records_ == other.records_; } // as they were read

private:
    using Record = std::array<uint8_t, 128>;
    void attach(Node &parent, std::shared_ptr<Node> node);
    void detach(Node &node);
    void know_tree(Node &storage);
    void mark(uint32_t slot);
    void fill_free_slots();
    void drop_free_end();
    Record record_in(uint32_t slot, const SmallStreams &small) const;

    Sectors &sectors_;
    Chain chain_;
    std::vector<std::shared_ptr<Node>> slots_; // null where a record is free
    uint32_t freeHint_ = 0;                    // none is free before it
    uint32_t free_ = 0;                        // null slots
    std::vector<Record> records_;              // as they are to be in the sectors
    std::vector<uint32_t> changed_;            // slots whose record is to be made anew
    std::vector<bool> isChanged_;
    std::set<uint32_t> unwritten_; // sectors of the chain
};

} // namespace cfb
