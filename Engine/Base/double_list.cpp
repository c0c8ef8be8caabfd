// The doubly linked list.

#include "Base/list_reports.h"
#include "qvkit/lists.h"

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

DLIST::DLIST() : end_(new DLIST_END) { end_->next = end_->previous = end_; }

DLIST::DLIST(const DLIST &other) : end_(other.end_) { ++end_->owners_; }

DLIST &DLIST::operator=(const DLIST &other)
{
    ++other.end_->owners_;
    release();
    end_ = other.end_;
    return *this;
}

DLIST::~DLIST() { release(); }

void DLIST::release()
{
    if (--end_->owners_ == 0)
        delete end_;
}

int DLIST::size() const
{
    int count = 0;
    for (const DLIST_PTR *element = end_->next; element != end_; element = element->next)
        ++count;
    return count;
}

void DLIST::sort(Compare compare) { sort(compare, nullptr); }

void DLIST::sort(Compare compare, Compare first)
{
    lists::with_sort_memory([&] {
        std::vector<DLIST_PTR *> elements;
        for (DLIST_PTR *element = end_->next; element != end_; element = element->next)
            elements.push_back(element);
        lists::sort_pointers(elements, compare);
        if (first)
            lists::sort_pointers(elements, first);
        DLIST_PTR *previous = end_;
        for (DLIST_PTR *element : elements) {
            previous->next = element;
            element->previous = previous;
            previous = element;
        }
        previous->next = end_;
        end_->previous = previous;
    });
}

DLIST_ITERATOR &DLIST_ITERATOR::operator=(DLIST *list)
{
    set_at(list, list->end_->next);
    return *this;
}

void DLIST_ITERATOR::set_at(DLIST *list, DLIST_PTR *element)
{
    list_ = list;
    current_ = element;
}

DLIST_PTR *DLIST_ITERATOR::operator*() const { return at_end() ? lists::nothing_there() : current_; }

DLIST_PTR *DLIST_ITERATOR::operator[](int steps) const
{
    DLIST_PTR *element = current_;
    for (; steps > 0; --steps)
        element = element->next;
    for (; steps < 0; ++steps)
        element = element->previous;
    return element == list_->end_ ? nullptr : element;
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
    link(current_->previous, element, element);
}

void DLIST_ITERATOR::insert(DLIST_PTR *element)
{
    insert_before(element);
    current_ = element;
}

void DLIST_ITERATOR::append_after(DLIST_PTR *element)
{
    lists::check_free(element);
    link(current_, element, element);
}

void DLIST_ITERATOR::append(DLIST_PTR *element)
{
    append_after(element);
    current_ = element;
}

void DLIST_ITERATOR::append_at_end(DLIST_PTR *element)
{
    lists::check_free(element);
    link(list_->end_->previous, element, element);
}

void DLIST_ITERATOR::take_all(DLIST_PTR *after, DLIST *list)
{
    if (list->empty())
        return;
    DLIST_END *const end = list->end_;
    DLIST_PTR *const first = end->next, *const last = end->previous;
    end->next = end->previous = end;
    link(after, first, last);
}

void DLIST_ITERATOR::insert_list(DLIST *list) { take_all(current_->previous, list); }
void DLIST_ITERATOR::append_list(DLIST *list) { take_all(current_, list); }

DLIST_PTR *DLIST_ITERATOR::remove()
{
    if (at_end())
        return lists::nothing_there();
    DLIST_PTR *const removed = current_;
    current_ = removed->next;
    removed->previous->next = current_;
    current_->previous = removed->previous;
    removed->next = removed->previous = nullptr;
    return removed;
}
