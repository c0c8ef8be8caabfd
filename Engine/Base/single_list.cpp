// The singly linked lists. The end node closes the ring and knows the last element.

#include "Base/list_reports.h"
#include "qvkit/lists.h"

struct SLIST::End : SLIST_PTR {
    SLIST_PTR *last = this;
    int owners = 1;

    End() { next = this; }
    static void *operator new(size_t size)
    {
        try {
            return alloc_small(int(size), "SLIST");
        } catch (char *) {
            lists::report(lists::NoMemory, "No memory for new list\n");
            throw;
        }
    }
    static void operator delete(void *node) { free_small(node, sizeof(End), "SLIST"); }
};

SLIST::SLIST() : end_(new End) {}

SLIST::SLIST(const SLIST &other) : end_(other.end_) { ++end_->owners; }

SLIST &SLIST::operator=(const SLIST &other)
{
    ++other.end_->owners;
    release();
    end_ = other.end_;
    return *this;
}

SLIST::~SLIST() { release(); }

void SLIST::release()
{
    if (--end_->owners == 0)
        delete end_;
}

bool SLIST::empty() const { return end_->next == end_; }
SLIST_PTR *SLIST::front() const { return empty() ? nullptr : end_->next; }
SLIST_PTR *SLIST::back() const { return empty() ? nullptr : end_->last; }

int SLIST::size() const
{
    int count = 0;
    for (const SLIST_PTR *element = end_->next; element != end_; element = element->next)
        ++count;
    return count;
}

void SLIST::sort(Compare compare)
{
    lists::with_sort_memory([&] {
        std::vector<SLIST_PTR *> elements;
        for (SLIST_PTR *element = end_->next; element != end_; element = element->next)
            elements.push_back(element);
        lists::sort_pointers(elements, compare);
        SLIST_PTR *previous = end_;
        for (SLIST_PTR *element : elements) {
            previous->next = element;
            previous = element;
        }
        previous->next = end_;
        end_->last = previous;
    });
}

SLIST_ITERATOR &SLIST_ITERATOR::operator=(SLIST *list)
{
    list_ = list;
    begin();
    return *this;
}

void SLIST_ITERATOR::begin()
{
    previous_ = list_->end_;
    current_ = previous_->next;
}

void SLIST_ITERATOR::end()
{
    previous_ = list_->end_->last;
    current_ = list_->end_;
}

void SLIST_ITERATOR::next()
{
    previous_ = current_;
    current_ = current_->next;
}

bool SLIST_ITERATOR::at_end() const { return current_ == list_->end_; }
bool SLIST_ITERATOR::at_first() const { return current_ == list_->end_->next; }
bool SLIST_ITERATOR::at_last() const { return current_ == list_->end_->last; }

SLIST_PTR *SLIST_ITERATOR::operator*() const { return at_end() ? lists::nothing_there() : current_; }

SLIST_PTR *SLIST_ITERATOR::operator[](int steps) const
{
    if (steps < -1)
        return lists::nothing_there();
    SLIST_PTR *element = steps < 0 ? previous_ : current_;
    for (; steps > 0; --steps)
        element = element->next;
    return element == list_->end_ ? nullptr : element;
}

// Links the chain from `first` to `last` behind `after` and keeps the last element and the iterator right.
void SLIST_ITERATOR::splice(SLIST_PTR *after, SLIST_PTR *first, SLIST_PTR *last)
{
    SLIST::End *const end = list_->end_;
    last->next = after->next;
    after->next = first;
    if (last->next == end)
        end->last = last;
    if (last->next == current_)
        previous_ = last;
}

void SLIST_ITERATOR::insert_before(SLIST_PTR *element)
{
    lists::check_free(element);
    splice(previous_, element, element);
}

void SLIST_ITERATOR::insert(SLIST_PTR *element)
{
    SLIST_PTR *const previous = previous_;
    insert_before(element);
    previous_ = previous;
    current_ = element;
}

void SLIST_ITERATOR::append_after(SLIST_PTR *element)
{
    lists::check_free(element);
    splice(current_, element, element);
}

void SLIST_ITERATOR::append(SLIST_PTR *element)
{
    append_after(element);
    previous_ = current_;
    current_ = element;
}

void SLIST_ITERATOR::append_at_end(SLIST_PTR *element)
{
    lists::check_free(element);
    splice(list_->end_->last, element, element);
}

void SLIST_ITERATOR::insert_list(SLIST *list)
{
    if (list->empty())
        return;
    SLIST_PTR *const first = list->end_->next, *const last = list->end_->last;
    list->end_->next = list->end_->last = list->end_;
    splice(previous_, first, last);
}

void SLIST_ITERATOR::append_list(SLIST *list)
{
    if (list->empty())
        return;
    SLIST_PTR *const first = list->end_->next, *const last = list->end_->last;
    list->end_->next = list->end_->last = list->end_;
    splice(current_, first, last);
}

SLIST_PTR *SLIST_ITERATOR::remove()
{
    if (at_end())
        return lists::nothing_there();
    SLIST_PTR *const removed = current_;
    previous_->next = current_ = removed->next;
    if (at_end())
        list_->end_->last = previous_;
    removed->next = nullptr;
    return removed;
}

namespace {

struct Node : SLIST_PTR {
    void *data;

    explicit Node(void *pointer) : data(pointer) {}
    static void *operator new(size_t size)
    {
        try {
            return alloc_small(int(size), "ISLIST");
        } catch (char *) {
            lists::report(lists::NoMemory, "No memory for new list element\n");
            throw;
        }
    }
    static void operator delete(void *node) { free_small(node, sizeof(Node), "ISLIST"); }
};

void *data_of(SLIST_PTR *node) { return node ? static_cast<Node *>(node)->data : nullptr; }

} // namespace

void ISLIST::shallow_clear()
{
    for (ISLIST_ITERATOR each(this); !each.at_end();)
        each.remove();
}

void ISLIST::sort(Compare compare)
{
    lists::with_sort_memory([&] {
        std::vector<void *> pointers;
        SLIST_ITERATOR each(this);
        for (; !each.at_end(); each.next())
            pointers.push_back(data_of(*each));
        lists::sort_pointers(pointers, compare);
        each.begin();
        for (void *pointer : pointers) {
            static_cast<Node *>(*each)->data = pointer;
            each.next();
        }
    });
}

ISLIST_ITERATOR &ISLIST_ITERATOR::operator=(ISLIST *list)
{
    SLIST_ITERATOR::operator=(list);
    return *this;
}

void *ISLIST_ITERATOR::operator*() const { return data_of(SLIST_ITERATOR::operator*()); }
void *ISLIST_ITERATOR::operator[](int steps) const { return data_of(SLIST_ITERATOR::operator[](steps)); }
void ISLIST_ITERATOR::insert_before(void *data) { SLIST_ITERATOR::insert_before(new Node(data)); }
void ISLIST_ITERATOR::insert(void *data) { SLIST_ITERATOR::insert(new Node(data)); }
void ISLIST_ITERATOR::append_after(void *data) { SLIST_ITERATOR::append_after(new Node(data)); }
void ISLIST_ITERATOR::append(void *data) { SLIST_ITERATOR::append(new Node(data)); }
void ISLIST_ITERATOR::append_at_end(void *data) { SLIST_ITERATOR::append_at_end(new Node(data)); }

void *ISLIST_ITERATOR::remove()
{
    SLIST_PTR *const node = SLIST_ITERATOR::remove();
    void *const data = data_of(node);
    delete static_cast<Node *>(node);
    return data;
}
