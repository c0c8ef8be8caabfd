// The doubly linked list.

#include "Base/list_reports.h"
#include "lists.h"

void *DLIST_END::operator new(size_t size)
{
    try {
        return alloc_small(int(size), "DLIST");
    } catch (char *) {
        lists::report(lists::NoMemory, "No memory for new list\n");
        throw;
    }
}

void DLIST_END::operator delete(void *node) { free_small(node, sizeof(DLIST_END), "DLIST"); }

DLIST::DLIST() : m_end(new DLIST_END) { m_end->next = m_end->previous = m_end; }

DLIST::DLIST(const DLIST &other) : m_end(other.m_end) { ++m_end->m_owners; }

DLIST &DLIST::operator=(const DLIST &other)
{
    ++other.m_end->m_owners;
    release();
    m_end = other.m_end;
    return *this;
}

DLIST::~DLIST() { release(); }

void DLIST::release()
{
    if (--m_end->m_owners == 0)
        delete m_end;
}

int DLIST::size() const
{
    int count = 0;
    for (const DLIST_PTR *element = m_end->next; element != m_end; element = element->next)
        ++count;
    return count;
}

void DLIST::sort(Compare compare) { sort(compare, nullptr); }

void DLIST::sort(Compare compare, Compare first)
{
    lists::with_sort_memory([&] {
        std::vector<DLIST_PTR *> elements;
        for (DLIST_PTR *element = m_end->next; element != m_end; element = element->next)
            elements.push_back(element);
        lists::sort_pointers(elements, compare);
        if (first)
            lists::sort_pointers(elements, first);
        DLIST_PTR *previous = m_end;
        for (DLIST_PTR *element : elements) {
            previous->next = element;
            element->previous = previous;
            previous = element;
        }
        previous->next = m_end;
        m_end->previous = previous;
    });
}

DLIST_ITERATOR &DLIST_ITERATOR::operator=(DLIST *list)
{
    set_at(list, list->m_end->next);
    return *this;
}

void DLIST_ITERATOR::set_at(DLIST *list, DLIST_PTR *element)
{
    m_list = list;
    m_current = element;
}

DLIST_PTR *DLIST_ITERATOR::operator*() const { return at_end() ? lists::nothing_there() : m_current; }

DLIST_PTR *DLIST_ITERATOR::operator[](int steps) const
{
    DLIST_PTR *element = m_current;
    for (; steps > 0; --steps)
        element = element->next;
    for (; steps < 0; ++steps)
        element = element->previous;
    return element == m_list->m_end ? nullptr : element;
}

void DLIST_ITERATOR::link(DLIST_PTR *after, DLIST_PTR *first, DLIST_PTR *last)
{
    last->next = after->next;
    last->next->previous = last;
    after->next = first;
    first->previous = after;
}

void DLIST_ITERATOR::insert_before(DLIST_PTR *element)
{
    lists::check_free(element);
    link(m_current->previous, element, element);
}

void DLIST_ITERATOR::insert(DLIST_PTR *element)
{
    insert_before(element);
    m_current = element;
}

void DLIST_ITERATOR::append_after(DLIST_PTR *element)
{
    lists::check_free(element);
    link(m_current, element, element);
}

void DLIST_ITERATOR::append(DLIST_PTR *element)
{
    append_after(element);
    m_current = element;
}

void DLIST_ITERATOR::append_at_end(DLIST_PTR *element)
{
    lists::check_free(element);
    link(m_list->m_end->previous, element, element);
}

void DLIST_ITERATOR::take_all(DLIST_PTR *after, DLIST *list)
{
    if (list->empty())
        return;
    DLIST_END *const end = list->m_end;
    DLIST_PTR *const first = end->next, *const last = end->previous;
    end->next = end->previous = end;
    link(after, first, last);
}

void DLIST_ITERATOR::insert_list(DLIST *list) { take_all(m_current->previous, list); }
void DLIST_ITERATOR::append_list(DLIST *list) { take_all(m_current, list); }

DLIST_PTR *DLIST_ITERATOR::remove()
{
    if (at_end())
        return lists::nothing_there();
    DLIST_PTR *const removed = m_current;
    m_current = removed->next;
    removed->previous->next = m_current;
    m_current->previous = removed->previous;
    removed->next = removed->previous = nullptr;
    return removed;
}
