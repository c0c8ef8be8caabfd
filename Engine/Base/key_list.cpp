// Elements under integer keys: 256 buckets by the key's low byte, each a sorted array of chains.

#include <exception>

#include "Base/list_reports.h"
#include "qvkit/lists.h"

KEYLIST::KEYLIST() : content_(std::make_shared<Content>()) {}

KEYLIST::~KEYLIST() noexcept(false)
{
    const bool lastOwner = content_.use_count() == 1;
    if (lastOwner && content_->present && !std::uncaught_exceptions())
        lists::report(lists::Misuse, "Keylist not empty\n");
}

void KEYLIST::add(int key, KEYLIST_PTR *element)
{
    std::vector<Chain> &bucket = content_->buckets[key & 255];
    const auto place = std::lower_bound(bucket.begin(), bucket.end(), key,
                                        [](const Chain &chain, int wanted) { return chain.key < wanted; });
    element->next = nullptr;
    if (place != bucket.end() && place->key == key) {
        place->last->next = element;
        place->last = element;
    } else {
        bucket.insert(place, {key, element, element});
    }
    ++content_->added;
    ++content_->present;
}

// The first chain at or after the start of a bucket.
void KEYLIST_ITERATOR::enter_from(int bucket)
{
    chain_ = 0;
    previous_ = current_ = nullptr;
    for (bucket_ = bucket; bucket_ < 256; ++bucket_) {
        const auto &chains = list_->content_->buckets[bucket_];
        if (!chains.empty()) {
            current_ = chains.front().first;
            return;
        }
    }
}

void KEYLIST_ITERATOR::begin() { enter_from(0); }

void KEYLIST_ITERATOR::set_at(int key)
{
    previous_ = current_ = nullptr;
    bucket_ = key & 255;
    const auto &chains = list_->content_->buckets[bucket_];
    for (chain_ = 0; chain_ < int(chains.size()); ++chain_) {
        if (chains[size_t(chain_)].key == key) {
            current_ = chains[size_t(chain_)].first;
            return;
        }
    }
}

void KEYLIST_ITERATOR::smallnext()
{
    previous_ = current_;
    if (current_)
        current_ = current_->next;
}

void KEYLIST_ITERATOR::next()
{
    if (!current_)
        return;
    smallnext();
    if (current_)
        return;
    const auto &chains = list_->content_->buckets[bucket_];
    previous_ = nullptr;
    if (++chain_ < int(chains.size()))
        current_ = chains[size_t(chain_)].first;
    else
        enter_from(bucket_ + 1);
}

KEYLIST_PTR *KEYLIST_ITERATOR::remove()
{
    if (!current_)
        return lists::nothing_there();
    SLIST_PTR *const removed = current_, *const previous = previous_;
    auto &chains = list_->content_->buckets[bucket_];
    const int index = chain_;
    auto &chain = chains[size_t(index)];
    const auto bucket = bucket_;

    next();
    if (previous)
        previous->next = removed->next;
    else
        chain.first = removed->next;
    if (chain.last == removed)
        chain.last = previous;
    if (!chain.first) {
        chains.erase(chains.begin() + index);
        if (bucket_ == bucket && chain_ > index)
            --chain_;
    } else if (previous_ == removed) {
        previous_ = previous;
    }
    removed->next = nullptr;
    --list_->content_->present;
    return static_cast<KEYLIST_PTR *>(removed);
}
