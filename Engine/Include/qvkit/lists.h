/* Intrusive lists: the elements belong to the caller and derive from the element classes; a list only links
 * them. All changes go through iterators.
 *
 *   SLIST    singly linked          ISLIST   singly linked list of untyped pointers
 *   DLIST    doubly linked          KEYLIST  elements under integer keys
 *
 * Each list is a ring through an end node, and an iterator that has passed the last element stands on it. A copy
 * of a list shares the elements. Misuse ends in the error exception of global_log (baselib.h). A list and its
 * iterators belong to one thread at a time.
 */
#ifndef LISTS_H
#define LISTS_H

#include "zovtypes.h"

#ifdef __cplusplus

#include <memory>
#include <vector>

class QV_EXPORT SLIST_PTR {
public:
    SLIST_PTR *get_next() const { return next; }

protected:
    SLIST_PTR *next = nullptr; /* null while the element is in no list */
    friend class SLIST;
    friend class SLIST_ITERATOR;
    friend class KEYLIST;
    friend class KEYLIST_ITERATOR;
};

class QV_EXPORT SLIST {
public:
    using Compare = int (*)(const SLIST_PTR **, const SLIST_PTR **);

    SLIST();
    SLIST(const SLIST &other);
    SLIST &operator=(const SLIST &other);
    ~SLIST();

    bool empty() const;
    int size() const;
    SLIST_PTR *front() const;
    SLIST_PTR *back() const;
    void sort(Compare compare);

private:
    void release();

    struct End; /* the end node, its next is the first element */
    End *end_;
    friend class SLIST_ITERATOR;
};

class QV_EXPORT SLIST_ITERATOR {
public:
    SLIST_ITERATOR() = default;
    SLIST_ITERATOR(SLIST *list) { *this = list; }
    SLIST_ITERATOR &operator=(SLIST *list);

    void begin();
    void end();
    void next();
    SLIST_PTR *operator*() const;          /* null at the end */
    SLIST_PTR *operator[](int steps) const; /* from -1 up */
    bool at_first() const;
    bool at_last() const;
    bool at_end() const;
    bool empty() const { return list_->empty(); }

    void insert_before(SLIST_PTR *element); /* the current element stays */
    void insert(SLIST_PTR *element);        /* the new one becomes current */
    void insert_list(SLIST *list);
    void append_after(SLIST_PTR *element);
    void append(SLIST_PTR *element);
    void append_at_end(SLIST_PTR *element);
    void append_list(SLIST *list);
    SLIST_PTR *remove();

private:
    void splice(SLIST_PTR *after, SLIST_PTR *first, SLIST_PTR *last);

    SLIST *list_ = nullptr;
    SLIST_PTR *previous_ = nullptr, *current_ = nullptr;
};

class QV_EXPORT ISLIST : public SLIST {
public:
    using Compare = int (*)(const void **, const void **);
    void shallow_clear(); /* removes every node and leaves the data alone */
    void sort(Compare compare);
};

class QV_EXPORT ISLIST_ITERATOR : public SLIST_ITERATOR {
public:
    ISLIST_ITERATOR() = default;
    ISLIST_ITERATOR(ISLIST *list) : SLIST_ITERATOR(list) {}
    ISLIST_ITERATOR &operator=(ISLIST *list);

    void *operator*() const;
    void *operator[](int steps) const;
    void insert_before(void *data);
    void insert(void *data);
    void append_after(void *data);
    void append(void *data);
    void append_at_end(void *data);
    void *remove();
};

class QV_EXPORT DLIST_PTR {
public:
    DLIST_PTR *get_next() const { return next; }
    DLIST_PTR *get_prev() const { return previous; }

protected:
    DLIST_PTR *next = nullptr, *previous = nullptr;
    friend class DLIST;
    friend class DLIST_ITERATOR;
};

class QV_EXPORT DLIST_END : public DLIST_PTR {
public:
    void *operator new(size_t size);
    void operator delete(void *node);

private:
    int owners_ = 1;
    friend class DLIST;
};

class QV_EXPORT DLIST {
public:
    using Compare = int (*)(const DLIST_PTR **, const DLIST_PTR **);

    DLIST();
    DLIST(const DLIST &other);
    DLIST &operator=(const DLIST &other);
    ~DLIST();

    bool empty() const { return end_->next == end_; }
    int size() const;
    DLIST_PTR *front() const { return empty() ? nullptr : end_->next; }
    DLIST_PTR *back() const { return empty() ? nullptr : end_->previous; }
    void sort(Compare compare);
    void sort(Compare compare, Compare first); /* by `first`, equal elements by `compare` */

private:
    void release();

    DLIST_END *end_;
    friend class DLIST_ITERATOR;
};

class QV_EXPORT DLIST_ITERATOR {
public:
    DLIST_ITERATOR() = default;
    DLIST_ITERATOR(DLIST *list) { *this = list; }
    DLIST_ITERATOR &operator=(DLIST *list);
    void set_at(DLIST *list, DLIST_PTR *element);
    void set_at(DLIST_PTR *element) { current_ = element; }

    void begin() { current_ = list_->end_->next; }
    void end() { current_ = list_->end_; }
    void next() { current_ = current_->next; }
    void prev() { current_ = current_->previous; }
    DLIST_PTR *operator*() const;
    DLIST_PTR *operator[](int steps) const;
    bool at_first() const { return current_ == list_->end_->next; }
    bool at_last() const { return current_ == list_->end_->previous; }
    bool at_end() const { return current_ == list_->end_; }
    bool empty() const { return list_->empty(); }

    void insert_before(DLIST_PTR *element);
    void insert(DLIST_PTR *element);
    void insert_list(DLIST *list);
    void append_after(DLIST_PTR *element);
    void append(DLIST_PTR *element);
    void append_at_end(DLIST_PTR *element);
    void append_list(DLIST *list);
    DLIST_PTR *remove();

private:
    static void link(DLIST_PTR *after, DLIST_PTR *first, DLIST_PTR *last);
    void take_all(DLIST_PTR *after, DLIST *list);

    DLIST *list_ = nullptr;
    DLIST_PTR *current_ = nullptr;
};

class QV_EXPORT KEYLIST_PTR : public SLIST_PTR {};

/* Visits keys by their low byte, then ascending, elements of one key in the order of addition. */
class QV_EXPORT KEYLIST {
public:
    KEYLIST();
    KEYLIST(const KEYLIST &) = default;
    KEYLIST &operator=(const KEYLIST &) = default;
    ~KEYLIST() noexcept(false);

    void add(int key, KEYLIST_PTR *element);
    int size() const { return content_->added; } /* elements ever added */

private:
    struct Chain {
        int key;
        SLIST_PTR *first, *last;
    };
    struct Content {
        std::vector<Chain> buckets[256];
        int added = 0;
        int present = 0;
    };
    std::shared_ptr<Content> content_;
    friend class KEYLIST_ITERATOR;
};

class QV_EXPORT KEYLIST_ITERATOR {
public:
    KEYLIST_ITERATOR(KEYLIST *list) : list_(list) { begin(); }

    void begin();
    void set_at(int key); /* the first element of the key; at the end when it is absent */
    void next();
    void smallnext(); /* stays within the key */
    KEYLIST_PTR *operator*() const { return static_cast<KEYLIST_PTR *>(current_); }
    bool at_end() const { return !current_; }
    KEYLIST_PTR *remove();

private:
    void enter_from(int bucket);

    KEYLIST *list_;
    int bucket_ = 0, chain_ = 0;
    SLIST_PTR *previous_ = nullptr, *current_ = nullptr;
};

#endif
#endif
