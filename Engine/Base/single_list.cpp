// The singly linked lists. The end node closes the ring and knows the last element.

#include "Base/list_reports.h"
#include "lists.h"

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

SLIST::SLIST() : m_end(new End) {}

SLIST::SLIST(const SLIST &other) : m_end(other.m_end) { ++m_end->owners; }

SLIST &SLIST::operator=(const SLIST &other)
{
    ++other.m_end->owners;
    release();
    m_end = other.m_end;
    return *this;
}

SLIST::~SLIST() { release(); }

void SLIST::release()
{
    if (--m_end->owners == 0)
        delete m_end;
}

bool SLIST::empty() const { return m_end->next == m_end; }
SLIST_PTR *SLIST::front() const { return empty() ? nullptr : m_end->next; }
SLIST_PTR *SLIST::back() const { return empty() ? nullptr : m_end->last; }

int SLIST::size() const
{
    int count = 0;
    for (const SLIST_PTR *element = m_end->next; element != m_end; element = element->next)
        ++count;
    return count;
}

void SLIST::sort(Compare compare)
{
    lists::with_sort_memory([&] {
        std::vector<SLIST_PTR *> elements;
        for (SLIST_PTR *element = m_end->next; element != m_end; element = element->next)
            elements.push_back(element);
        lists::sort_pointers(elements, compare);
        SLIST_PTR *previous = m_end;
        for (SLIST_PTR *element : elements) {
            previous->next = element;
            previous = element;
        }
        previous->next = m_end;
        m_end->last = previous;
    });
}

SLIST_ITERATOR &SLIST_ITERATOR::operator=(SLIST *list)
{
    m_list = list;
    begin();
    return *this;
}

void SLIST_ITERATOR::begin()
{
    m_previous = m_list->m_end;
    m_current = m_previous->next;
}

void SLIST_ITERATOR::end()
{
    m_previous = m_list->m_end->last;
    m_current = m_list->m_end;
}

void SLIST_ITERATOR::next()
{
    m_previous = m_current;
    m_current = m_current->next;
}

bool SLIST_ITERATOR::at_end() const { return m_current == m_list->m_end; }
bool SLIST_ITERATOR::at_first() const { return m_current == m_list->m_end->next; }
bool SLIST_ITERATOR::at_last() const { return m_current == m_list->m_end->last; }

SLIST_PTR *SLIST_ITERATOR::operator*() const { return at_end() ? lists::nothing_there() : m_current; }

SLIST_PTR *SLIST_ITERATOR::operator[](int steps) const
{
    if (steps < -1)
        return lists::nothing_there();
    SLIST_PTR *element = steps < 0 ? m_previous : m_current;
    for (; steps > 0; --steps)
        element = element->next;
    return element == m_list->m_end ? nullptr : element;
}

// Links the chain from `first` to `last` behind `after` and keeps the last element and the iterator right.
void SLIST_ITERATOR::splice(SLIST_PTR *after, SLIST_PTR *first, SLIST_PTR *last)
{
    SLIST::End *const end = m_list->m_end;
    last->next = after->next;
    after->next = first;
    if (last->next == end)
        end->last = last;
    if (last->next == m_current)
        m_previous = last;
}

void SLIST_ITERATOR::insert_before(SLIST_PTR *element)
{
    lists::check_free(element);
    splice(m_previous, element, element);
}

void SLIST_ITERATOR::insert(SLIST_PTR *element)
{
    SLIST_PTR *const previous = m_previous;
    insert_before(element);
    m_previous = previous;
    m_current = element;
}

void SLIST_ITERATOR::append_after(SLIST_PTR *element)
{
    lists::check_free(element);
    splice(m_current, element, element);
}

void SLIST_ITERATOR::append(SLIST_PTR *element)
{
    append_after(element);
    m_previous = m_current;
    m_current = element;
}

void SLIST_ITERATOR::append_at_end(SLIST_PTR *element)
{
    lists::check_free(element);
    splice(m_list->m_end->last, element, element);
}

void SLIST_ITERATOR::insert_list(SLIST *list)
{
    if (list->empty())
        return;
    SLIST_PTR *const first = list->m_end->next, *const last = list->m_end->last;
    list->m_end->next = list->m_end->last = list->m_end;
    splice(m_previous, first, last);
}

void SLIST_ITERATOR::append_list(SLIST *list)
{
    if (list->empty())
        return;
    SLIST_PTR *const first = list->m_end->next, *const last = list->m_end->last;
    list->m_end->next = list->m_end->last = list->m_end;
    splice(m_current, first, last);
}

SLIST_PTR *SLIST_ITERATOR::remove()
{
    if (at_end())
        return lists::nothing_there();
    SLIST_PTR *const removed = m_current;
    m_previous->next = m_current = removed->next;
    if (at_end())
        m_list->m_end->last = m_previous;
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
