// Reports that all lists make, and the sort that they share.
#pragma once

#include <algorithm>
#include <new>
#include <vector>

#include "qvkit/baselib.h"

namespace lists {

enum { NoMemory = 900, Misuse = 901 };

inline void report(int code, const char *text)
{
    global_log.logger("%s", text);
    global_log.log_action(code, LOG_ERROR, nullptr, 0);
}

// A call that has no element to work on is noted and answered with null.
inline std::nullptr_t nothing_there()
{
    global_log.log_action(0, LOG_NOTE, nullptr, 0);
    return nullptr;
}

// An element can be in one list at a time.
template <class Element>
void check_free(const Element *element)
{
    if (element->get_next())
        report(Misuse, "List element next pointer not NULL\n");
}

// Runs work that needs memory for an array of pointers.
template <class Work>
void with_sort_memory(const Work &work)
{
    try {
        work();
    } catch (const std::bad_alloc &) {
        report(NoMemory, "No memory to sort list\n");
    }
}

template <class Element>
void sort_pointers(std::vector<Element *> &elements, int (*compare)(const Element **, const Element **))
{
    std::stable_sort(elements.begin(), elements.end(),
                     [compare](const Element *a, const Element *b) { return compare(&a, &b) < 0; });
}

} // namespace lists
