// Decides, fragment by fragment, which of two engines put a piece of text in the wrong place, and moves it there.
//
// Each pass takes a fragment of A that is out of order, with everything that it is linked to on both sides, and settles
// this group: it finds the one pair of fragments that the question is about, asks which of the two does not fit its
// neighbours and lines, and moves that one to where the other side has it. Drop capitals and accents that were read apart
// have rules of their own.
#pragma once

#include <optional>

#include "Vote/Link/side.h"

namespace voting::link {

// Two fragments, one of each side, by their places.
struct Pair {
    uint32_t at[2] = {VOTE_NONE, VOTE_NONE};
};

class Ordering {
public:
    Ordering(Side &a, Side &b) : sides_{&a, &b} {}
    void run();

private:
    Side &side(int s) { return *sides_[s]; }
    const Side &side(int s) const { return *sides_[s]; }
    CFragment &chosen(int s) { return side(s).fragments[pair_.at[s]]; }
    const CFragment &chosen(int s) const { return sides_[s]->fragments[pair_.at[s]]; }

    // ---- a pass: ordering.cpp ----
    bool next(uint32_t &fragment);
    void pass(uint32_t fragment);
    void close_groups();
    void settle();
    void finish();

    // ---- who is out of place: places.cpp ----
    struct Neighbours;
    Neighbours neighbours(int s) const;
    void decide();
    std::optional<bool> misfits(int s) const; // among the fragments of its line

    // ---- the pair of a larger group: partners.cpp ----
    bool choose();
    bool searchPartnerFragment(int s, uint32_t fragment, uint32_t &partner);
    bool same_anchors(int s, const CFragment &fragment, const CFragment &partner) const;
    void replace_partner(int s, const CFragment &fragment, uint32_t deleted);
    void concentrateFragments(int s, const CFragment &over, uint32_t &partner);
    void deleteBigOverlappingFragments(int s);

    // ---- moving: moves.cpp ----
    void move(int s);
    bool needs_copy(int s, bool &moves);
    CFragment copy_of_reference(int s) const;
    void gather_reference(int s);
    int64_t searchFragmentPlace(int s, const CFragment &fragment) const;
    void moveFragment(int s, uint32_t &first, uint32_t &last, int64_t place);
    void set_border(int s, uint32_t behind, uint8_t ends); // between a fragment and the one before it

    // ---- drop capitals and accents: initials.cpp ----
    void puzzleInitials();
    bool puzzleSimpleLinkInitials(const Group &candidatesA, size_t from, const Group &candidatesB);
    Group initial_candidates(const Side &side) const;
    bool find_initial();
    bool candidate_by_lines(int s, Pair &pair) const;
    bool sureInitial(int s, const Pair &pair) const;
    bool find_accent();
    bool isAccentOmission(int s, uint32_t &kept);

    Side *sides_[2];
    // Of the present pass:
    Group groups_[2];
    Pair pair_;
    bool outOfPlace_[2] = {};
    bool byInitial_ = false;
};

// The run of consecutive numbers in a sorted list that holds a value.
struct Run {
    size_t first, end; // places in the list
};
Run run_of(const Group &sorted, uint32_t value);

} // namespace voting::link
