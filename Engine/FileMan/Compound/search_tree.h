// The search trees of the directory: in a storage's record begins the tree of its elements.
//
// Which element stands above another follows from their names alone, through a number that is made from each. So the
// tree has one shape in whichever order elements came, its paths are short (about twice the shortest), and an element
// that comes or goes changes the records of two or three others, however many there are.
#pragma once

#include <vector>

namespace cfb {

struct Node;

namespace search_tree {

// Elements whose links have changed are added to `changed`.
void insert(Node &storage, Node &element, std::vector<Node *> &changed);
void remove(Node &element, std::vector<Node *> &changed);
// The record that links to the element's.
Node &above(Node &element);
// Of all the storage's children.
void build(Node &storage, std::vector<Node *> &changed);

} // namespace search_tree
} // namespace cfb
