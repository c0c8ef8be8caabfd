// Elements under integer keys: 256 buckets by the key's low byte, each a sorted array of chains.

#include <exception>

#include "Base/list_reports.h"
#include "lists.h"

KEYLIST::KEYLIST() : m_content(std::make_shared<Content>()) {}

KEYLIST::~KEYLIST() noexcept(false)
{
    const bool last_owner = m_content.use_count() == 1;
    if (last_owner && m_content->present && !std::uncaught_exceptions())
        lists::report(lists::Misuse, "Keylist not empty\n");
}

void KEYLIST::add(int key, KEYLIST_PTR *element)
{
    std::vector<Chain> &bucket = m_content->buckets[key & 255];
    const auto place = std::lower_bound(bucket.begin(), bucket.end(), key,
                                        [](const Chain &chain, int wanted) { return chain.key < wanted; });
    element->next = nullptr;
    if (place != bucket.end() && place->key == key) {
        place->last->next = element;
        place->last = element;
    } else {
        bucket.insert(place, {key, element, element});
    }
    ++m_content->added;
    ++m_content->present;
}

// The first chain at or after the start of a bucket.
void KEYLIST_ITERATOR::enter_from(int bucket)
{
    m_chain = 0;
    m_previous = m_current = nullptr;
    for (m_bucket = bucket; m_bucket < 256; ++m_bucket) {
        const auto &chains = m_list->m_content->buckets[m_bucket];
        if (!chains.empty()) {
            m_current = chains.front().first;
            return;
        }
    }
}

void KEYLIST_ITERATOR::begin() { enter_from(0); }

void KEYLIST_ITERATOR::set_at(int key)
{
    m_previous = m_current = nullptr;
    m_bucket = key & 255;
    const auto &chains = m_list->m_content->buckets[m_bucket];
    for (m_chain = 0; m_chain < int(chains.size()); ++m_chain) {
        if (chains[size_t(m_chain)].key == key) {
            m_current = chains[size_t(m_chain)].first;
            return;
        }
    }
}

void KEYLIST_ITERATOR::smallnext()
{
    m_previous = m_current;
    if (m_current)
        m_current = m_current->next;
}

void KEYLIST_ITERATOR::next()
{
    if (!m_current)
        return;
    smallnext();
    if (m_current)
        return;
    const auto &chains = m_list->m_content->buckets[m_bucket];
    m_previous = nullptr;
    if (++m_chain < int(chains.size()))
        m_current = chains[size_t(m_chain)].first;
    else
        enter_from(m_bucket + 1);
}

KEYLIST_PTR *KEYLIST_ITERATOR::remove()
{
    if (!m_current)
        return lists::nothing_there();
    SLIST_PTR *const removed = m_current, *const previous = m_previous;
    auto &chains = m_list->m_content->buckets[m_bucket];
    const int index = m_chain;
    auto &chain = chains[size_t(index)];
    const auto bucket = m_bucket;

    next();
    if (previous)
        previous->next = removed->next;
    else
        chain.first = removed->next;
    if (chain.last == removed)
        chain.last = previous;
    if (!chain.first) {
        chains.erase(chains.begin() + index);
        if (m_bucket == bucket && m_chain > index)
            --m_chain;
    } else if (m_previous == removed) {
        m_previous = previous;
    }
    removed->next = nullptr;
    --m_list->m_content->present;
    return static_cast<KEYLIST_PTR *>(removed);
}
