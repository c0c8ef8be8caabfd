#include "FileMan/Compound/search_tree.h"

#include "FileMan/Compound/directory.h"

namespace cfb::search_tree {

namespace {

bool comes_before(const Node &a, const Node &b) { return ShorterFirst()(*a.key, *b.key); }
bool stands_above(const Node &a, const Node &b) { return a.rank != b.rank ? a.rank > b.rank : comes_before(a, b); }

// One of an element's links, or the storage's to the top.
struct Link {
    Node *holder;
    Node *Node::*place;

    Node *to() const { return holder->*place; }
    void set(Node *element, std::vector<Node *> &changed) const
    {
        if (to() == element)
            return;
        holder->*place = element;
        changed.push_back(holder);
    }
};

Link link_to(Node &element)
{
    Link link{element.parent, &Node::top};
    while (link.to() != &element)
        link = {link.to(), comes_before(element, *link.to()) ? &Node::left : &Node::right};
    return link;
}

} // namespace

Node &above(Node &element) { return *link_to(element).holder; }

void insert(Node &storage, Node &element, std::vector<Node *> &changed)
{
    Link link{&storage, &Node::top};
    while (link.to() && stands_above(*link.to(), element))
        link = {link.to(), comes_before(element, *link.to()) ? &Node::left : &Node::right};
    Node *rest = link.to();
    link.set(&element, changed);
    Link before{&element, &Node::left}, behind{&element, &Node::right}; // what stood there is parted
    while (rest) {
        Link &side = comes_before(*rest, element) ? before : behind;
        side.set(rest, changed);
        side = {rest, &side == &before ? &Node::right : &Node::left};
        rest = side.to();
    }
    before.set(nullptr, changed);
    behind.set(nullptr, changed);
}

void remove(Node &element, std::vector<Node *> &changed)
{
    Link link = link_to(element);
    Node *before = element.left, *behind = element.right;
    while (before && behind) {
        const bool isBefore = stands_above(*before, *behind);
        Node *&upper = isBefore ? before : behind;
        link.set(upper, changed);
        link = {upper, isBefore ? &Node::right : &Node::left};
        upper = link.to();
    }
    link.set(before ? before : behind, changed);
    element.left = element.right = nullptr;
}

// In their order, each comes at the lower right end of those before it.
void build(Node &storage, std::vector<Node *> &changed)
{
    std::vector<Node *> rightEdge;
    for (const auto &child : storage.children) {
        Node *const element = child.second.get();
        element->left = element->right = nullptr;
        while (!rightEdge.empty() && stands_above(*element, *rightEdge.back())) {
            element->left = rightEdge.back();
            rightEdge.pop_back();
        }
        if (!rightEdge.empty())
            rightEdge.back()->right = element;
        rightEdge.push_back(element);
        changed.push_back(element);
    }
    storage.top = rightEdge.empty() ? nullptr : rightEdge[0];
    changed.push_back(&storage);
}

} // namespace cfb::search_tree
